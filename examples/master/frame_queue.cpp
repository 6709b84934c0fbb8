#include "examples/master/frame_queue.h"

FrameQueue::FrameQueue(const std::vector<Frame>& frames) {
  for (const Frame& frame : frames) waiting.push_back(&frame);
}

const Frame* FrameQueue::Take() {
  std::unique_lock lock(mutex);
  changed.wait(lock, [this] { return isStopped || !waiting.empty() || taken == 0; });
  if (isStopped || waiting.empty()) return nullptr;
  const Frame* frame = waiting.front();
  waiting.erase(waiting.begin());
  ++taken;
  return frame;
}

void FrameQueue::PutBack(const Frame* frame) {
  const std::lock_guard lock(mutex);
  waiting.insert(waiting.begin(), frame);
  --taken;
  changed.notify_all();
}

void FrameQueue::Settle(bool hasCome) {
  const std::lock_guard lock(mutex);
  --taken;
  haveAllCome &= hasCome;
  changed.notify_all();
}

void FrameQueue::Stop() {
  const std::lock_guard lock(mutex);
  isStopped = true;
  changed.notify_all();
}

bool FrameQueue::IsStopped() const {
  const std::lock_guard lock(mutex);
  return isStopped;
}

bool FrameQueue::IsOver() const {
  const std::lock_guard lock(mutex);
  return isStopped || (waiting.empty() && taken == 0);
}
