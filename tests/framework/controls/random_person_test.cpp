#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <stdexcept>

#include "colorpicker/picker_dialog.h"
#include "framework/application/documents/dialogs.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/windows/window.h"
#include "framework/controls/control_access.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"
#include "tests/sample_application/sample_application.h"
#include "tests/support/display_scale.h"
#include "tests/support/pixels.h"
#include "tests/support/scripted_application.h"
#include "tests/support/temporary_folder.h"

using desktop::MouseButton;
using desktop::Point;
namespace keys = desktop::keys;

namespace {

// Clicks, types, drags, chooses and waits without any plan, and then quits. Now and then everything is drawn
// again, which must not change the picture.
class RandomPerson {
 public:
  // The size of the frame is in units.
  RandomPerson(uint32_t seed, int32_t stepCount, int32_t width, int32_t height)
      : random(seed), stepsLeft(stepCount), width(width), height(height) {
    auto newSide = std::make_unique<desktop::ScriptedSide>(Scaled(width), Scaled(height));
    side = newSide.get();
    desktop::Begin(std::move(newSide));
  }

  // The controls can lie in a view that others count from another point in.
  void UseSampleApplication(const FWPoint& origin = {}) {
    side->ChooseMenu("File/Show Controls...").Then([origin] { MoveOrigin(*GetFrontWindow(), origin); });
    Next();
    sample::Run();
  }

  // Again and again.
  void UseColorPicker() {
    const test_support::PlainApp application;
    Next();
    FWFloatColor color;
    while (stepsLeft > 0) FWPickColor(color, "Any colour", Upto(1) == 0);
  }

  int32_t checkCount = 0;  // of pictures
  std::vector<uint32_t> lastPicture;

 private:
  static void MoveOrigin(FWWindow& window, const FWPoint& origin) {
    FWView& root = *window.ViewMngr().GetViewTree();
    root.SetLocation(origin);
    std::vector<std::pair<FWView*, FWRect>> places;  // some controls place others
    PreorderTraversal<FWView> views(&root, false);
    for (FWView* view = views.First(); view; view = views.Next()) {
      if (view != &root)
        places.emplace_back(view, view->GetMovedBounds({int16_t(-origin.v), int16_t(-origin.h)}));
    }
    for (const auto& [view, bounds] : places) view->SetBounds(bounds);
    window.InvalRect(nullptr);
  }

  static int32_t Scaled(int32_t units) { return int32_t(float(units) * FWGetDisplayScale()); }
  int32_t Upto(int32_t most) { return std::uniform_int_distribution(0, most)(random); }
  Point AnyPlace() { return {Upto(Scaled(width + 20)) - 10, Upto(Scaled(height + 20)) - 10}; }
  MouseButton AnyButton() { return Upto(3) == 0 ? MouseButton::right : MouseButton::left; }

  void Next() {
    side->Then([this] {
      if (!side->IsDone()) return Next();
      if (--stepsLeft > 0) {
        Act();
        Next();
      } else {
        ComeToRest();
      }
    });
  }

  void Act() {
    switch (Upto(12)) {
      case 0:
      case 1:
        return void(side->Move(AnyPlace()));
      case 2:
      case 3:
        return void(side->Press(AnyPlace(), AnyButton(), Upto(5) == 0));
      case 4:
      case 5:
        return void(side->Release(AnyButton()));
      case 6:
        return void(side->Click(AnyPlace()));
      case 7:
        return void(side->PassTime(Upto(1500)));
      case 8:
        return Type();
      case 9:
        return Choose();
      case 10:
        return void(side->ResizeFrame(Scaled(width - 60 + Upto(60)), Scaled(height - 60 + Upto(60))));
      case 11:
        return CheckPicture();
      default:
        return void(side->Click(side->mouse).Press(side->mouse, MouseButton::left, true).Release());
    }
  }

  void Type() {
    constexpr int32_t kKeys[] = {keys::kReturn, keys::kEscape,    keys::kTab,   keys::kLeft, keys::kRight,
                                 keys::kDelete, keys::kBackspace, keys::kShift, keys::kHome, keys::kEnd};
    const int32_t choice = Upto(std::size(kKeys) + 3);
    if (choice < int32_t(std::size(kKeys))) {
      side->Stroke(kKeys[choice]);
    } else if (choice == std::size(kKeys)) {
      side->KeyDown(keys::kControl).Stroke("CVXAK"[Upto(4)]).KeyUp(keys::kControl);
    } else {
      side->Type("A person");
    }
  }

  void Choose() {
    constexpr const char* kChoices[] = {
        "File/About",       "File/Ask for a Name...", "File/Memory...", "File/Show Controls...",
        "File/Hide Window", "File/Show Window",       "Edit/Copy",      "Edit/Paste"};
    side->ChooseMenu(kChoices[Upto(std::size(kChoices) - 1)]);
    try {
      side->TakeStep();
    } catch (const std::logic_error&) {  // it is not offered now
    }
  }

  static bool IsCalm() {
    const FWWindow* const front = GetFrontWindow();
    return !front || front->GetKind() != FWWindow::kPopup;
  }

  static void RedrawViews(FWWindow& window) {
    PreorderTraversal<FWView> views(window.ViewMngr().GetViewTree(), false);
    for (FWView* view = views.First(); view; view = views.Next()) FWRedraw(*view);
  }

  void CheckPicture() {
    side->Release(MouseButton::left).Release(MouseButton::right).Then([this] {
      if (!IsCalm()) return;
      const std::vector<uint32_t> before = test_support::CopyFrame();
      for (FWWindow* window = GetFrontWindow(); window; window = window->GetNextWindowBelow()) {
        RedrawViews(*window);
        EXPECT_TRUE(before == test_support::CopyFrame()) << stepsLeft << " steps before the end";
        window->InvalRect(nullptr);
      }
      ++checkCount;
      side->Then([this, before] {  // only when there is nothing left to draw
        EXPECT_TRUE(before == test_support::CopyFrame()) << stepsLeft << " steps before the end";
      });
    });
  }

  // Closes what is open, whatever it is.
  void ComeToRest() {
    side->Release(MouseButton::left).Release(MouseButton::right);
    side->Stroke(keys::kEscape).Stroke(keys::kReturn).PassTime(11000);
    side->Then([this] {
      if (!IsCalm() || GetModalCount() > 0) return ComeToRest();
      CheckPicture();
      side->Then([this] {
        lastPicture = test_support::CopyFrame();
        side->ClickCloseBox();
      });
    });
  }

  std::mt19937 random;
  int32_t stepsLeft;
  const int32_t width, height;
  desktop::ScriptedSide* side;
};

}  // namespace

TEST(RandomPersonTest, DoesNoHarm) {
  for (const float scale : {1.0f, 1.5f, 2.0f}) {
    test_support::AtDisplayScale(scale, [] {
      // The application keeps its preferences there.
      const test_support::TemporaryFolder folder;
      std::filesystem::current_path(folder.Path());
      const auto use = [](const FWPoint& origin) {
        RandomPerson person(8, 600, 500, 340);
        person.UseSampleApplication(origin);
        EXPECT_GT(person.checkCount, 3);
        return person.lastPicture;
      };
      EXPECT_TRUE(use({0, 0}) == use({-60, -100})) << "it matters where views count from";
    });
  }
}

TEST(RandomPersonTest, PicksColors) {
  for (const float scale : {1.0f, 1.5f, 2.0f}) {
    test_support::AtDisplayScale(scale, [] {
      RandomPerson person(5, 1000, 400, 500);
      person.UseColorPicker();
      EXPECT_GT(person.checkCount, 3);
    });
  }
}
