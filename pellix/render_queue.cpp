#include "pellix/render_queue.h"

#include <iostream>

#include "framework/controls/user_message.h"
#include "pellix/file_menu.h"
#include "pellix/link/job_file.h"
#include "pellix/main_window.h"
#include "pellix/quit_timer.h"
#include "pellix/render_call.h"
#include "pellix/render_record.h"

void Pel_RenderTimer::QueueFile(const Zavuv::FS_Path& path) {
  CancelQuitTimer();
  queue.push_back(path);
  isHalted = false;
  if (!isBusy) Start();
}

void Pel_RenderTimer::Start() { StartOneShot(0); }

static const char* StatusAfter(RenderOutcome outcome) {
  switch (outcome) {
    case RenderOutcome::done:
      return "Status: Done";
    case RenderOutcome::aborted:
      return "Status: Aborted";
    case RenderOutcome::notOpened:
      return "Status: File Not Found";
    default:
      return "Status: Failed";
  }
}

void Pel_RenderTimer::Render(const Zavuv::FS_Path& path) {
  ForgetLastJob();
  SetInfoText(kFileSlot, path.GetLastName());  // until the engine names its output
  std::string message;
  const bool isOfFolder = path == GetControlFilePath();
  const RenderOutcome outcome = RenderControlFile(path, isOfFolder ? &job : nullptr, message);
  hasMissedOne |= outcome != RenderOutcome::done;
  SetInfoText(kStatusSlot, StatusAfter(outcome));
  RefreshStatistics();

  const bool isFromSlave = isOfFolder && job.IsFromSlave();
  if (showErrors && !isFromSlave && outcome == RenderOutcome::failed) {
    isHalted = true;
    FWShowMessage("%s", message.c_str());
  } else if (!message.empty()) {
    std::cerr << message + '\n';
  }
}

void Pel_RenderTimer::RenderNow(const Zavuv::FS_Path& path) {
  CancelQuitTimer();
  isBusy = true;
  Render(path);
  isBusy = false;

  if (!isHalted) Start();
  if (queue.empty()) ArmQuitTimer();
}

// Timers fire in the loop of a dialog too, and the dialog could not close before the end of a render in
// there.
void Pel_RenderTimer::Fire() {
  constexpr int32_t kPatience = 100;  // milliseconds
  if (queue.empty() || IsQuitRequested()) return;
  if (IsModalDialogRunning()) return StartOneShot(kPatience);
  const Zavuv::FS_Path path = queue.front();
  queue.pop_front();
  RenderNow(path);
}

bool Pel_RenderTimer::IsFree() const {
  return !isBusy && (queue.empty() || isHalted) && !IsModalDialogRunning() && !IsQuitRequested();
}

void Pel_TarvonaTimer::Fire() {
  if (renderTimer.IsFree() && job.TakeFromSlave()) renderTimer.RenderNow(GetControlFilePath());
}
