#include "zavuv/threads.h"

#include <chrono>
#include <system_error>

#include "platform/system.h"
#include "zavuv/exceptions.h"

namespace Zavuv {

// ---- Threads ----

Thds_Thread::~Thds_Thread() {
  terminate = true;
  WaitForExit();
}

bool Thds_Thread::Start() {
  const std::lock_guard lock(mutex);
  if (isStarted) return false;
  try {
    thread = std::thread([this] {
      try {
        result = Run();
      } catch (...) {  // as a rule the request to terminate
      }
    });
  } catch (const std::system_error&) {
    return false;
  }
  return isStarted = true;
}

// Who comes second waits for the mutex, so for the thread as well.
uint32_t Thds_Thread::WaitForExit() {
  const std::lock_guard lock(mutex);
  if (thread.joinable()) thread.join();
  return result;
}

void Thds_Thread::CheckTerminate() const {
  if (terminate) throw Thds_TerminateThreadX();
}

// ---- Time ----

void Thds_Sleep(uint32_t milliseconds) {
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

int32_t Thds_GetMilliseconds() { return int32_t(uint32_t(int64_t(platform::RunningSeconds() * 1000))); }

// ---- Semaphores ----

void Thds_Semaphore::Wait() {
  std::unique_lock lock(mutex);
  signalled.wait(lock, [this] { return count > 0; });
  --count;
}

bool Thds_Semaphore::TryWait() {
  const std::lock_guard lock(mutex);
  if (count == 0) return false;
  --count;
  return true;
}

bool Thds_Semaphore::Signal() {
  constexpr int32_t kMostSignals = 10000;
  const std::lock_guard lock(mutex);
  if (count == kMostSignals) return false;
  ++count;
  signalled.notify_one();
  return true;
}

}  // namespace Zavuv
