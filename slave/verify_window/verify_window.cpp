#include "slave/verify_window/verify_window.h"

#include <memory>
#include <optional>
#include <utility>

#include "framework/controls/status_dialog.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/text.h"
#include "slave/master/job_frames.h"
#include "slave/master/job_names.h"

namespace {

struct VerifyWindow {
  explicit VerifyWindow(std::string_view job) : bar(dialog.get(), Jf_GetJobBaseName(job), 0, 0, "") {
    dialog->AddProcess(&bar);
  }
  ~VerifyWindow() { dialog->RemoveProcess(&bar); }

  const int64_t opened = FWTickCount();
  int64_t drawn = 0;
  int32_t done = 0;  // pictures
  const std::unique_ptr<FWStatusDialog, void (*)(FWWindow*)> dialog{
      new FWStatusDialog("Verifying Output Files"), FWDeleteWindow};
  Process bar;
};

std::optional<VerifyWindow> window;

}  // namespace

void Jf_UseVerifyWindow() { Jf_SetVerifyHooks({Jf_BeginVerify, Jf_VerifyTick, Jf_VerifyStep, Jf_EndVerify}); }

void Jf_BeginVerify(std::string_view job) {
  if (window) return;
  window.emplace(job);
  window->bar.SetCount(int32_t(Jf_CountFiles(Jf_GetOutputFolder(job))));
}

void Jf_VerifyTick() {
  constexpr int64_t kPatience = 30;  // half a second
  if (window && !window->dialog->IsVisible() && FWTickCount() - window->opened > kPatience)
    window->dialog->Relayout(true);
}

// Looking at a picture takes less time than drawing the bar.
void Jf_VerifyStep() {
  Jf_VerifyTick();
  if (!window) return;
  ++window->done;
  const int64_t now = FWTickCount();
  if (std::exchange(window->drawn, now) == now) return;
  window->bar.SetValue(window->done);
  desktop::Get().messages.WaitForInput(0);  // a toolkit paints only while it looks for input
}

void Jf_EndVerify() { window.reset(); }
