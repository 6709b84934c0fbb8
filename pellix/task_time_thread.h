#pragma once

#include <condition_variable>
#include <mutex>

#include "pellix/link/slave_link_block.h"
#include "zavuv/threads.h"

// Tells the engine once a second that it is time to show its progress and to call back, which it also does
// when the slave wants a render to stop.
class Pel_TaskTimeThread : public Zavuv::Thds_Thread {
 public:
  explicit Pel_TaskTimeThread(const SlaveLinkBlock& link) : link(link) {}
  ~Pel_TaskTimeThread() override;
  uint32_t Run() override;
  void RequestTerminate() override;  // ends its sleep too

 private:
  const SlaveLinkBlock& link;
  std::mutex sleeping;
  std::condition_variable alarm;
};
