#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "platform/shared_memory.h"

// Memory that the programs of one folder find by a number, with a mutex that guards it. Both are files there,
// "Mem" and "Mutex" with the number. A word with the size of the data comes first. Locks nest.
class Comm_SharedMem {
 public:
  Comm_SharedMem(uint32_t size, int32_t key);  // zeros when nobody else has it open; throws Comm_SharedMemX

  void Lock() { mutex.lock(); }
  bool TryLock() { return mutex.try_lock(); }
  void Unlock() { mutex.unlock(); }
  void* GetData() const;
  uint32_t GetSize() const;

 private:
  platform::NamedMutex mutex;
  std::optional<platform::NamedMemory> memory;
};

// The same for who can do without: when the memory cannot be had, there are no data and every lock succeeds.
class Comm_SharedMemAccess {
 public:
  Comm_SharedMemAccess(uint32_t size, int32_t key);

  void Lock() const;
  bool TryLock() const { return !memory || memory->TryLock(); }
  void Unlock() const;
  void* GetData() const { return memory ? memory->GetData() : nullptr; }
  uint32_t GetSize() const { return memory ? memory->GetSize() : 0; }

  class Locker {
   public:
    explicit Locker(const Comm_SharedMemAccess& access) : access(access) { access.Lock(); }
    ~Locker() { access.Unlock(); }
    Locker(const Locker&) = delete;

   private:
    const Comm_SharedMemAccess& access;
  };

 private:
  std::unique_ptr<Comm_SharedMem> memory;
};
