#pragma once

#include <deque>

#include "framework/application/events/timers.h"
#include "pellix/link/slave_link_block.h"
#include "zavuv/path.h"

// The control files that wait. Each time it fires it renders the first one, and tells how that ended. It
// fires at once while there is one.
class Pel_RenderTimer : public FWIdleTimer {
 public:
  explicit Pel_RenderTimer(SlaveLinkBlock& link) : link(link) {}
  ~Pel_RenderTimer() override;  // a job of the slave that still waits counts as aborted

  void QueueFile(const Zavuv::FS_Path& path);
  void Start();
  void Fire() override;

  // An error is shown in a message box, and the files behind it wait until another one is queued. Where
  // nobody would close the box, it goes to standard error instead and the next file follows.
  void SetShowErrors(bool flag) { showErrors = flag; }

  bool IsBusy() const { return isBusy; }  // with a render, or the message about it
  bool HasRenderedAll() const { return queue.empty() && !hasMissedOne; }

 private:
  void Render(const Zavuv::FS_Path& path);

  std::deque<Zavuv::FS_Path> queue;
  SlaveLinkBlock& link;
  bool showErrors = true;
  bool isBusy = false;
  bool isHalted = false;  // by an error
  bool hasMissedOne = false;
};

// Queues the jobs that the network slave asks for.
class Pel_TarvonaTimer : public FWIdleTimer {
 public:
  Pel_TarvonaTimer(SlaveLinkBlock& link, Pel_RenderTimer& renderTimer)
      : link(link), renderTimer(renderTimer) {}
  void Fire() override;

 private:
  SlaveLinkBlock& link;
  Pel_RenderTimer& renderTimer;
};
