#pragma once

#include <condition_variable>
#include <mutex>

#include "zavuv/threads.h"

// Tells the engine once a second that it is time to show its progress and to call back, which it also does
// when the slave wants its job to stop.
class Pel_TaskTimeThread : public Zavuv::Thds_Thread {
 public:
  ~Pel_TaskTimeThread() override;
  uint32_t Run() override;
  void RequestTerminate() override;  // ends its sleep too

 private:
  std::mutex sleeping;
  std::condition_variable alarm;
};
