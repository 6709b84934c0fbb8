#pragma once

#include <condition_variable>
#include <mutex>
#include <vector>

#include "examples/master/frame.h"

// Frames on their way to the slaves, each of which has a thread that takes one after the other.
class FrameQueue {
 public:
  explicit FrameQueue(const std::vector<Frame>& frames);

  // Null when there is nothing more to do. Until then it waits: another slave may lose its frame.
  const Frame* Take();
  void PutBack(const Frame* frame);
  void Settle(bool hasCome);  // one that was taken

  void Stop();  // hands out no more
  bool IsStopped() const;
  bool IsOver() const;  // every frame is settled, or it was stopped
  const std::vector<const Frame*>& GetRest() const { return waiting; }  // when all threads have ended
  bool HaveAllCome() const { return haveAllCome && waiting.empty(); }

 private:
  mutable std::mutex mutex;
  std::condition_variable changed;
  std::vector<const Frame*> waiting;
  size_t taken = 0;
  bool isStopped = false, haveAllCome = true;
};
