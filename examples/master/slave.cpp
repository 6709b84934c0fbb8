#include "examples/master/slave.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "platform/system.h"
#include "slave/folders/folder_tools.h"
#include "slave/master/job_names.h"
#include "zavuv/threads.h"

using namespace Zavuv;

// A failure of the slave leaves the frame to others.
void Slave::Work() {
  try {
    try {
      Acquire(job.GetName(), job.GetBaseName());
    } catch (const RCP_SlaveIsBusyX&) {
      Release();  // refused, unless the master that holds it has vanished
      Acquire(job.GetName(), job.GetBaseName());
    }
    while (const Frame* frame = frames.Take()) {
      try {
        Render(*frame);
      } catch (...) {
        frames.PutBack(frame);
        throw;
      }
    }
  } catch (const RCP_SlaveIsBusyX& busy) {
    const std::string holder = Net_FormatAddress(busy.GetAddress());
    std::fprintf(stderr, "%s is left out: %s holds it\n", name.c_str(), holder.c_str());
    return;
  } catch (const Env_ExceptionX& failure) {
    if (!frames.IsStopped()) {
      std::fprintf(stderr, "%s is left out: %s\n", name.c_str(), failure.GetClassName());
    }
  }
  try {
    Release();
  } catch (const Env_ExceptionX&) {  // it is gone
  }
}

// Whether other slaves would fare no better.
static bool IsOfFrame(const Env_ExceptionX& failure) {
  return dynamic_cast<const FS_Exception*>(&failure) || dynamic_cast<const RCP_PellixErrorX*>(&failure) ||
         dynamic_cast<const RCP_PellixWasAbortedX*>(&failure) ||
         failure.GetClassName() == std::string_view("RCP_ExceptionX");
}

void Slave::Render(const Frame& frame) {
  for (const SharedFile& input : frame.inputs) SendFile(input.here, input.there);
  SendFile(Jf_GetControlPath(job.GetName(), frame.number), "Pellix_temp");
  try {
    CommenceWhenFree();
    AwaitPicture();
    Fetch(frame);
    std::printf("%s was rendered by %s\n", frame.controlFile.c_str(), name.c_str());
    frames.Settle(true);
  } catch (const Env_ExceptionX& failure) {
    if (!IsOfFrame(failure)) throw;
    std::fprintf(stderr, "%s was not rendered: %s\n", frame.controlFile.c_str(), failure.GetClassName());
    frames.Settle(false);
  }
}

// ---- The render ----

// It may still render for a master that has left, since nobody can stop that.
void Slave::CommenceWhenFree() {
  begin = lastSign = platform::SteadySeconds();
  for (;;) {
    try {
      return Commence();
    } catch (const FS_InvalidPrivilegeX&) {
    }
    bool isRendering = false;
    try {
      isRendering = GetStatus().isRunning;
    } catch (const RCP_ExceptionX&) {  // that render has failed
    }
    Wait(isRendering);
  }
}

void Slave::AwaitPicture() {
  begin = lastSign = platform::SteadySeconds();
  for (;;) {
    const RCP_RenderState state = GetStatus();
    if (state.progress == 1000) return;
    Wait(state.isRunning);
  }
}

// Between two questions. The end of a short render is seen at once, a long one is hardly disturbed.
void Slave::Wait(bool isRendering) {
  constexpr double kPatience = 30;  // with a slave that does nothing: it may have started anew
  const double now = platform::SteadySeconds();
  if (isRendering) lastSign = now;
  if (now - lastSign > kPatience) throw RTP_TimeOutX();
  CheckStop();
  Thds_Sleep(uint32_t(std::clamp((now - begin) * 1000 / 20, 5.0, 250.0)));
}

// ---- The picture ----

// Other frames may have extra outputs of the same name, and another slave may have left half of this one.
void Slave::Fetch(const Frame& frame) {
  const std::string frameName = Jf_MakeFrameName(frame.number);
  const FS_Path folder = Jf_GetOutputFolder(job.GetName()) / frameName;
  FS_DeleteSubFolders(folder);
  EnsureEmptyFolder(folder);
  GetFile(folder / frameName, frame.output.there);
  job.Deliver(frame, folder / frameName);
}

void Slave::ReportProgress(const std::string&, bool, uint64_t, uint64_t) { CheckStop(); }

void Slave::CheckStop() const {
  if (frames.IsStopped()) throw Net_AbortedX();
}
