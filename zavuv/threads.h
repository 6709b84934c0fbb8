#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace Zavuv {

// A thread that ends when it is asked to. Its `Run` calls `CheckTerminate` after each sleep or piece of work.
class Thds_Thread {
 public:
  Thds_Thread() = default;
  // Ends the thread and waits for it. By then the fields of a subclass are gone: where `Run` uses them, the
  // subclass or the owner asks and waits before.
  virtual ~Thds_Thread();
  Thds_Thread(const Thds_Thread&) = delete;

  virtual uint32_t Run() = 0;
  virtual void RequestTerminate() { terminate = true; }

  bool Start();                 // once only
  uint32_t WaitForExit();       // the result of `Run`; 0 when there was none
  void CheckTerminate() const;  // throws what ends the thread

 private:
  std::atomic<bool> terminate = false;
  std::mutex mutex;  // of the fields below
  std::thread thread;
  bool isStarted = false;
  uint32_t result = 0;
};

void Thds_Sleep(uint32_t milliseconds);
int32_t Thds_GetMilliseconds();  // since the process started; wraps after 24 days

// The thread that holds it can lock it again, and unlocks it as often.
class Thds_Mutex {
 public:
  void Lock() { mutex.lock(); }
  bool TryLock() { return mutex.try_lock(); }
  void Unlock() { mutex.unlock(); }

 private:
  std::recursive_mutex mutex;
};

class Thds_Lock {
 public:
  explicit Thds_Lock(Thds_Mutex& mutex) : mutex(mutex) { mutex.Lock(); }
  ~Thds_Lock() { mutex.Unlock(); }
  Thds_Lock(const Thds_Lock&) = delete;

 private:
  Thds_Mutex& mutex;
};

class Thds_Semaphore {
 public:
  void Wait();
  bool TryWait();
  bool Signal();  // false when 10000 signals wait already

 private:
  std::mutex mutex;
  std::condition_variable signalled;
  int32_t count = 0;
};

}  // namespace Zavuv
