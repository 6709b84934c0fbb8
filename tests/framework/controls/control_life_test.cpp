#include <gtest/gtest.h>

#include "colorpicker/registered_views.h"
#include "framework/application/events/idle.h"
#include "framework/application/events/timers.h"
#include "framework/controls/command_view.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/registered_views.h"
#include "framework/controls/user_control.h"
#include "framework/foundation/text/text.h"
#include "tests/support/scripted_application.h"

// Whoever is told something by a control may delete it, or close its window. So may timers and idle
// processes. Memory checks find who uses it afterwards.

using desktop::Point;
namespace keys = desktop::keys;

namespace {

enum class End { deletesControl, closesWindow, hidesWindow };

// One of each control, of which one is used. It ends with one of the things that the window is told.
class Gallery : public FWWindow {
 public:
  explicit Gallery(End end) : FWWindow(kOrdinary), end(end) {
    Create(nullptr, 2000);
    MoveTo(0, 0);
    auto& list = dynamic_cast<ListBox&>(*ViewMngr().FindViewByID(20));
    auto& transcript = dynamic_cast<FWCmdView&>(*ViewMngr().FindViewByID(27));
    for (const char* each : {"Sun", "Sky", "Lamp", "Candle", "Moon", "Firefly", "Torch"}) {
      list.AddLast(each);
      transcript.AddEntry(0, each);
    }
    transcript.SetPaneText("", 0);
    dynamic_cast<FWUserControl&>(*ViewMngr().FindViewByID(19)).SetClickFunction([](auto...) { return 1; });
  }

  bool ControlHit(FWView* /*view*/) override { return TakeNote(); }
  bool ControlChanged(FWView* /*view*/, int32_t /*phase*/) override { return TakeNote(); }
  bool TakeNote() {
    if (notesLeft-- == 0) Stop();
    return true;
  }
  void Stop() {
    switch (end) {
      case End::deletesControl:
        if (used) std::exchange(used, nullptr)->DeleteTree();
        break;
      case End::closesWindow:
        return FWDeleteWindow(this);
      case End::hidesWindow:
        return Hide();
    }
  }

  FWView* used = nullptr;
  int32_t notesLeft = -1;

 private:
  const End end;
};

class ControlLifeTest : public testing::TestWithParam<End> {
 protected:
  ControlLifeTest() {
    FWInstallControls();
    FWInstallColorControls();
  }

  // Presses it, moves about and away, chooses from what has opened, and closes that.
  void Use(Gallery& gallery, int32_t id) {
    gallery.Show();
    if (id == 19) side.Click({380, 40});  // its tab
    application.Run();
    gallery.used = gallery.ViewMngr().FindViewByID(id);
    const FWRect bounds = gallery.used->GetWindowBounds();
    const Point corner{bounds.left + 3, bounds.top + 25};
    const auto pause = [&] { side.PassTime(40); };
    for (const Point& way : {Point{5, 5}, Point{bounds.Width() - 12, 6}}) {
      side.Press(corner + way);
      pause();
      side.Move(corner + way + Point{4, 8});
      pause();
      side.Move(corner + way + Point{-3, 30});
      pause();
      side.Release();
      pause();
      side.Click(corner + way).Stroke(keys::kRight, "\x1d").Type("a");
      pause();
      side.Click({400, 300});
      pause();
      side.Stroke(keys::kReturn, "\r").Stroke(keys::kEscape, "\x1B");
    }
    application.Run();
  }

  static constexpr int32_t kControls[] = {10, 12, 13, 14, 15, 16, 17, 19, 20, 22, 23, 27};
  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
};

}  // namespace

TEST_P(ControlLifeTest, EndsWhenTheTargetIsTold) {
  for (const int32_t id : kControls) {
    bool hasEnded = true;
    int32_t notes = 0;
    for (; hasEnded; ++notes) {
      auto* const gallery = new Gallery(GetParam());
      gallery->notesLeft = notes;
      Use(*gallery, id);
      hasEnded = !FWWindow::IsLiveWindow(gallery) || gallery->notesLeft < 0;
      if (FWWindow::IsLiveWindow(gallery)) FWDeleteWindow(gallery);
    }
    EXPECT_GT(notes, 1) << id;
  }
}

TEST_P(ControlLifeTest, EndsAtAnyTime) {
  struct Clock : FWIdleTimer, FWIdleProcess {
    Clock(Gallery* gallery, int32_t delay) : gallery(gallery), end(FWTickCount() + FWTicksOf(delay)) {
      StartOneShot(delay);
      StartIdling();
    }
    void Fire() override {
      StopIdling();
      if (FWWindow::IsLiveWindow(gallery)) gallery->Stop();
    }
    void DoIdle() override {
      if (FWTickCount() >= end) Fire();
    }
    Gallery* const gallery;
    const int64_t end;
  };
  for (const int32_t id : kControls) {
    for (int32_t delay = 20; delay < 500; delay += 40) {
      auto* const gallery = new Gallery(GetParam());
      const Clock clock(gallery, delay);
      Use(*gallery, id);
      if (FWWindow::IsLiveWindow(gallery)) FWDeleteWindow(gallery);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(All, ControlLifeTest,
                         testing::Values(End::deletesControl, End::closesWindow, End::hidesWindow));
