#include "pellix/task_time_thread.h"

#include <chrono>

#include "pellix/render_call.h"
#include "pellix/render_record.h"

Pel_TaskTimeThread::~Pel_TaskTimeThread() {
  Pel_TaskTimeThread::RequestTerminate();
  WaitForExit();
}

uint32_t Pel_TaskTimeThread::Run() {
  InterfaceRec& record = *GetInterfaceRec();
  constexpr int kTicksPerSecond = 20;
  std::unique_lock lock(sleeping);
  for (int tick = 0;; tick = (tick + 1) % kTicksPerSecond) {
    CheckTerminate();
    if (tick == 0) record.redrawTick.store(1, std::memory_order_relaxed);
    if (tick == 0 || IsSlaveStoppingJob()) record.callbackDue.store(1, std::memory_order_relaxed);
    alarm.wait_for(lock, std::chrono::milliseconds(1000 / kTicksPerSecond));
  }
}

void Pel_TaskTimeThread::RequestTerminate() {
  const std::lock_guard lock(sleeping);
  Thds_Thread::RequestTerminate();
  alarm.notify_one();
}
