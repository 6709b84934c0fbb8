#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>

// What programs share by its path. Both are files with locks on them, which the system takes back from a
// program that crashes. Whoever may write into their folder may use them.
namespace platform {

// The thread that holds it can lock it again, and unlocks it as often. Guards of the standard library take
// it.
class NamedMutex {
 public:
  explicit NamedMutex(const std::string& path);
  ~NamedMutex();
  NamedMutex(const NamedMutex&) = delete;

  bool IsOpen() const;
  void lock();
  bool try_lock();
  void unlock();

 private:
  const int file;
  std::recursive_mutex inThisProcess;  // its threads have the file's lock in common
  int32_t depth = 0;
};

// The first one to open it finds zeros, and it goes with the last one. All who use the path use the same
// mutex.
class NamedMemory {
 public:
  NamedMemory(const std::string& path, size_t sizeIfNew, NamedMutex& mutex);
  ~NamedMemory();
  NamedMemory(const NamedMemory&) = delete;

  std::span<uint8_t> Bytes() const { return bytes; }  // none when it could not be opened
  bool IsNew() const { return isNew; }

 private:
  const std::string path;
  NamedMutex& mutex;
  int file;
  bool isNew = false;
  std::span<uint8_t> bytes;
};

}  // namespace platform
