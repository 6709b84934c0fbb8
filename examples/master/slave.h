#pragma once

#include <string>

#include "examples/master/frame_queue.h"
#include "examples/master/job.h"
#include "slave/master/render_control.h"

// One slave, which renders the frames that it takes.
class Slave : public RCP_RenderControl {
 public:
  Slave(std::string name, const Net_Address& address, Job& job, FrameQueue& frames)
      : RCP_RenderControl(address), name(std::move(name)), job(job), frames(frames) {}

  void Work();  // in a thread of its own; ends when there is nothing more to do, or the slave is of no use

 private:
  void ReportProgress(const std::string& fileName, bool isSending, uint64_t done, uint64_t all) override;

  void Render(const Frame& frame);
  void CommenceWhenFree();
  void AwaitPicture();
  void Fetch(const Frame& frame);
  void Wait(bool isRendering);
  void CheckStop() const;

  const std::string name;  // as the person says it
  Job& job;
  FrameQueue& frames;
  double begin = 0, lastSign = 0;  // of the current render, in platform::SteadySeconds()
};
