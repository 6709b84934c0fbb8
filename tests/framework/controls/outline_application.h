#pragma once

#include "framework/controls/outline/outline_view.h"
#include "tests/framework/controls/control_application.h"

namespace test_support {

// Remembers what it was told, and may do something about it.
struct OutlineWindow : FWWindow {
  OutlineWindow() : FWWindow(kOrdinary) {}
  bool ControlHit(FWView* view) override {
    notes += char('0' + static_cast<FWOutlineView*>(view)->GetHitPart());
    if (react) react();
    return true;
  }
  std::string TakeNotes() { return std::exchange(notes, {}); }
  std::string notes;
  std::function<void()> react;
};

using OutlineApplication = ControlApplication<OutlineWindow>;

}  // namespace test_support
