#include "framework/application/documents/dialogs.h"

#include <gtest/gtest.h>

#include "framework/application/documents/questions.h"
#include "framework/application/events/timers.h"
#include "framework/application/windows/info_popup.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

// A button that is all of its place.
struct Button : FWView, FWDialogButton {
  explicit Button(bool accepts) : accepts(accepts) {}
  bool Accepts() const override { return accepts; }
  bool DoMouseDown(FWEvent& /*event*/) override { return NotifyControlHit(this); }
  const bool accepts;
};

template <class Dialog>
void AddButtons(Dialog& dialog, const FWRect& place) {
  dialog.CreateInRect(nullptr, place);
  for (const bool accepts : {true, false}) {
    auto* const button = new Button(accepts);
    button->SetWindow(&dialog);
    button->SetBounds(accepts ? FWRect(0, 0, 40, 20) : FWRect(50, 0, 90, 20));
    dialog.ViewMngr().GetViewTree()->AddLastChild(button);
    if (accepts) {
      button->SetDefaultButton();
    } else {
      button->SetCancelButton();
    }
  }
}

struct Question : FWModalDialog {
  explicit Question(const FWRect& place) : place(place) {}
  ~Question() override { Dependable::SendMessage(this, IsBeingDeleted); }
  void PrepareModal() override { AddButtons(*this, place); }
  bool ValidateOK(FWView* /*button*/) override { return validate ? validate() : true; }

  const FWRect place;
  std::function<bool()> validate;
};

struct Alarm : FWIdleTimer {
  explicit Alarm(std::function<void()> ring) : ring(std::move(ring)) { StartOneShot(100); }
  void Fire() override { ring(); }
  const std::function<void()> ring;
};

struct DialogsTest : testing::Test {
  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
};

// Where the content of a window begins.
constexpr Point Inside(int32_t left, int32_t top) { return {left + 3, top + 25}; }

}  // namespace

TEST_F(DialogsTest, OfThePlatformLeaveAFrameThatIsUpToDate) {
  struct Plain : FWWindow {
    Plain() : FWWindow(kOrdinary) {}
  };
  auto& window = test_support::OpenWindow<Plain>(FWRect(100, 100, 200, 200));
  side.ShowFrame(false);
  for (const uint8_t red : {50, 100}) {
    window.SetBackColor(FWColor(255, red, 0, 0));
    red == 50 ? void(FWAskForFiles({})) : void(FWAskWithAlert({}));
    EXPECT_EQ(side.Screen().Row<uint32_t>(150)[150] & 0xFFFFFF, uint32_t(red) << 16);
  }
}

TEST_F(DialogsTest, EndsWithItsButtonsAndTheirKeys) {
  const struct {
    const char* name;
    std::function<void(desktop::ScriptedSide&)> act;
    bool answer;
  } cases[] = {
      {"OK",
       [](auto& side) {
         side.Click(Inside(100, 100) + Point{10, 10});
       },
       true},
      {"Cancel",
       [](auto& side) {
         side.Click(Inside(100, 100) + Point{60, 10});
       },
       false},
      {"Return", [](auto& side) { side.Stroke(keys::kReturn, "\r"); }, true},
      {"Escape", [](auto& side) { side.Stroke(keys::kEscape); }, false},
  };
  for (const auto& each : cases) {
    Question dialog(FWRect(100, 100, 220, 180));
    each.act(side);
    EXPECT_EQ(dialog.DoModal(), each.answer) << each.name;
    EXPECT_EQ(GetModalCount(), 0);
  }
}

TEST_F(DialogsTest, ADialogOverADialogHasAllInput) {
  Question outer(FWRect(100, 100, 220, 180));
  int32_t asked = 0;
  outer.validate = [&] {
    if (++asked == 2) return true;
    Question inner(FWRect(300, 100, 420, 180));
    side.Click(Inside(100, 100) + Point{60, 10})  // the outer one's Cancel
        .Then([&] { EXPECT_EQ(side.beeps, 1); })
        .Stroke(keys::kEscape)         // still typed into the inner one
        .Stroke(keys::kReturn, "\r");  // for the outer one again
    return inner.DoModal();
  };
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(outer.DoModal());
  EXPECT_EQ(asked, 2);
}

// Help puts itself before the dialog, which can end without a click or a key.
TEST_F(DialogsTest, ADialogThatEndsTakesItsHelpAlong) {
  Question outer(FWRect(100, 100, 220, 180)), inner(FWRect(300, 100, 420, 180));
  outer.validate = [&] {
    side.Then([&] {
      FWShowInfoPopup("Help");
      inner.End(true);
    });
    EXPECT_TRUE(inner.DoModal());
    EXPECT_FALSE(FWIsInfoPopupShown());
    FWHideInfoPopup();
    FWEvent event;
    EXPECT_EQ(FWEventDispatcher::Instance().FirstHandler(event), &outer);
    return true;
  };
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(outer.DoModal());
}

TEST_F(DialogsTest, AModelessDialogActsOnceAndDeletesItself) {
  struct Tool : FWModelessDialog {
    explicit Tool(int32_t& count) : count(count) {}
    bool DoOK(FWView* /*button*/) override { return ++count; }
    int32_t& count;
  };
  int32_t count = 0;
  auto* const tool = new Tool(count);
  AddButtons(*tool, FWRect(100, 100, 220, 180));
  tool->Select();
  side.Stroke(keys::kReturn, "\r").Click(Inside(100, 100) + Point{10, 10}).PassTime(50);
  application.Run();
  EXPECT_EQ(count, 1);
  EXPECT_FALSE(FWWindow::IsLiveWindow(tool));
}

TEST_F(DialogsTest, GoesBackToTheWindowThatHadTheFocusUnlessThatIsGone) {
  auto* const window = new FWWindow(FWWindow::kOrdinary);
  window->CreateInRect(nullptr, FWRect(10, 10, 90, 90));
  window->Select();
  Question dialog(FWRect(100, 100, 220, 180));
  side.Stroke(keys::kEscape);
  dialog.DoModal();
  EXPECT_EQ(FWEventDispatcher::Instance().GetFocusWindow(), window);

  Question second(FWRect(100, 100, 220, 180));
  side.Then([&] { Dependable::Delete(window); }).Stroke(keys::kEscape);
  second.DoModal();
  EXPECT_EQ(FWEventDispatcher::Instance().GetFocusWindow(), nullptr);

  auto& other = test_support::OpenWindow<FWWindow>(FWRect(10, 10, 90, 90), FWWindow::kOrdinary);
  auto& hidden = test_support::OpenWindow<FWWindow>(FWRect(10, 10, 90, 90), FWWindow::kOrdinary);
  hidden.Select();
  Question third(FWRect(100, 100, 220, 180));
  side.Then([&] { hidden.Hide(); }).Stroke(keys::kEscape);
  third.DoModal();
  EXPECT_TRUE(other.IsActive());
}

TEST_F(DialogsTest, KeepsTheProgramOpenAlsoWithHelpOverADialog) {
  Question dialog(FWRect(100, 100, 220, 180));
  side.Then([] { EXPECT_TRUE(FWShowInfoPopup("Help")); }).ClickCloseBox();
  side.Then([&] { EXPECT_EQ(side.beeps, 1); }).Stroke(keys::kEscape);
  dialog.DoModal();
}

TEST_F(DialogsTest, LetsTheProgramEndFromAWindowInFrontOfIt) {
  Question dialog(FWRect(100, 100, 220, 180));
  side.Then([] { test_support::OpenWindow<FWWindow>(FWRect(10, 10, 90, 90), FWWindow::kSmallTitle); })
      .ClickCloseBox();
  EXPECT_FALSE(dialog.DoModal());
  EXPECT_EQ(side.beeps, 0);
}

TEST_F(DialogsTest, EndsFromATimerWithoutAnyInput) {
  Question dialog(FWRect(100, 100, 220, 180));
  const Alarm alarm([&] { dialog.End(true); });
  side.PassTime(1000);
  EXPECT_TRUE(dialog.DoModal());
  EXPECT_FALSE(side.IsDone()) << "no more time went by than it took";
}

TEST_F(DialogsTest, GoesWithTheProgramUnlessItBeginsLater) {
  Question outer(FWRect(100, 100, 220, 180)), inner(FWRect(300, 100, 420, 180));
  const Alarm alarm([] { FWEventDispatcher::Instance().Quit(); });
  outer.validate = [&] { return inner.DoModal(); };
  side.Stroke(keys::kReturn, "\r").PassTime(1000);
  EXPECT_FALSE(outer.DoModal());

  Question late(FWRect(100, 100, 220, 180));
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(late.DoModal());
}

TEST_F(DialogsTest, IsWholeInWhateverFrame) {
  side.ResizeFrame(200, 100);
  application.Run();
  Question dialog(FWRect(300, 50, 600, 250));
  const auto isWhole = [&] {
    const desktop::Rect outside = desktop::Get().windows.Inside(dialog.GetHWND()).GrownBy(1);
    const desktop::Rect frame = side.FrameInside();
    return outside.CutTo({0, 0, frame.Width(), frame.Height()}) == outside;
  };
  side.Then([&] { EXPECT_TRUE(isWhole()); }).ResizeFrame(800, 600);
  side.Then([&] { dialog.MoveTo(450, 350); }).ResizeFrame(100, 500).Then([&] { EXPECT_TRUE(isWhole()); });
  side.Then([&] { dialog.SetSize(500, 700); }).Then([&] { EXPECT_TRUE(isWhole()); }).Stroke(keys::kEscape);
  dialog.DoModal();
  side.ResizeFrame(100, 100);
  application.Run();
  EXPECT_EQ(side.FrameInside().Width(), 100);
}
