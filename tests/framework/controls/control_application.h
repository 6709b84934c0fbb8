#pragma once

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "framework/application/views/view_manager.h"
#include "tests/support/pixels.h"
#include "tests/support/scripted_application.h"

namespace test_support {

// A window for controls, in an application.
template <class Window>
struct ControlApplication {
  template <class Control, class... Settings>
  Control& Add(const Settings&... settings) {
    auto* const control = new Control;
    control->Init(&window, settings...);
    window.ViewMngr().GetViewTree()->AddLastChild(control);
    return *control;
  }

  // To draw everything again changes no pixel.
  void Play() {
    application.Run();
    const std::vector<uint32_t> before = TakePicture();
    window.InvalRect(nullptr);
    application.Run();
    EXPECT_TRUE(before == TakePicture()) << "something was not drawn";
  }

  std::vector<uint32_t> TakePicture() const {
    return CopyPixels(desktop::Get().windows.Pixels(window.GetHWND()));
  }

  ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  Window& window = OpenWindow<Window>(FWRect(0, 0, 400, 400));
  const desktop::Point content{3, 25};
};

// Remembers what it was told: "0", "1" and "2" for the phases of a change, "!" for a hit.
struct TargetWindow : FWWindow {
  TargetWindow() : FWWindow(kOrdinary) {}
  bool ControlChanged(FWView* /*view*/, int32_t phase) override {
    notes += char('0' + phase);
    return true;
  }
  bool ControlHit(FWView* /*view*/) override {
    notes += '!';
    return true;
  }
  std::string TakeNotes() { return std::exchange(notes, {}); }
  std::string notes;
};

}  // namespace test_support
