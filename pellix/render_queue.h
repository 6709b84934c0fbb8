#pragma once

#include <deque>

#include "framework/application/events/timers.h"
#include "pellix/link/folder_job.h"
#include "zavuv/path.h"

// The control files that wait. Each time it fires it renders the first one, and tells how that ended. It
// fires at once while there is one.
class Pel_RenderTimer : public FWIdleTimer {
 public:
  explicit Pel_RenderTimer(FolderJob& job) : job(job) {}

  void QueueFile(const Zavuv::FS_Path& path);
  void Start();
  void Fire() override;

  // An error is shown in a message box, and the files behind it wait until another one is queued. Where
  // nobody would close the box, it goes to standard error instead and the next file follows; so do those of
  // the slave's jobs.
  void SetShowErrors(bool flag) { showErrors = flag; }

  // A job of the slave has no place in the queue: it begins now or, where other work comes first, in another
  // Pellix.
  bool IsFree() const;
  void RenderNow(const Zavuv::FS_Path& path);

  bool HasRenderedAll() const { return queue.empty() && !hasMissedOne; }

 private:
  void Render(const Zavuv::FS_Path& path);

  std::deque<Zavuv::FS_Path> queue;
  FolderJob& job;
  bool showErrors = true;
  bool isBusy = false;    // with a render, or the message about it
  bool isHalted = false;  // by an error
  bool hasMissedOne = false;
};

// Looks for the jobs of the network slave.
class Pel_TarvonaTimer : public FWIdleTimer {
 public:
  Pel_TarvonaTimer(FolderJob& job, Pel_RenderTimer& renderTimer) : job(job), renderTimer(renderTimer) {}
  void Fire() override;

 private:
  FolderJob& job;
  Pel_RenderTimer& renderTimer;
};
