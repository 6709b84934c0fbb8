#include "colorpicker/picker_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>

#include "colorpicker/channel_pages.h"
#include "colorpicker/mixer_page.h"
#include "colorpicker/picker_views.h"
#include "framework/application/events/edit_commands.h"
#include "framework/foundation/pictures/clipboard.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

struct PickerDialogTest : testing::Test {
  // The views of the dialog that is open, in order.
  template <class View>
  static std::vector<View*> Views() {
    std::vector<View*> found;
    PreorderTraversal<FWView> views(GetFrontModalDialog()->ViewMngr().GetViewTree(), false);
    for (FWView* view = views.First(); view; view = views.Next()) {
      if (auto* const wanted = dynamic_cast<View*>(view)) found.push_back(wanted);
    }
    return found;
  }
  static Point PlaceOf(const FWView& view, int32_t dh, int32_t dv) {
    FWPoint place{int16_t(view.GetWindowBounds().top + dv), int16_t(view.GetWindowBounds().left + dh)};
    view.GetWindow()->LocalToGlobal(&place);
    return {place.h, place.v};
  }
  static std::vector<ColorPickerHandle*> Handles() {  // as they stand
    std::vector<ColorPickerHandle*> handles = Views<ColorPickerHandle>();
    std::ranges::sort(handles, {}, [](const FWView* view) {
      return std::pair(view->GetBounds().top, view->GetBounds().left);
    });
    return handles;
  }
  static std::vector<int32_t> OpenPages() {
    std::vector<int32_t> ids;
    for (const ColorPickerHandle* const handle : Handles()) ids.push_back(handle->GetPage().GetID());
    return ids;
  }

  // One after the other, each when the person has done what the one before asked for.
  void Do(std::deque<std::function<void()>> stages) {
    if (stages.empty()) return;
    side.Then([this, stages]() mutable {
      stages.front()();
      stages.pop_front();
      Do(stages);
    });
  }
  void Drag(const Point& from, const Point& to) {
    side.Press(from).Move({(from.x + to.x) / 2, (from.y + to.y) / 2}).Move(to).Release();
  }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
};

}  // namespace

TEST_F(PickerDialogTest, TheColourIsTakenBackWithOKOnly) {
  FWFloatColor color(0, 1.0f, 0.5f, 0);
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(FWPickColor(color, nullptr, false));
  EXPECT_EQ(FWColor(color), FWColor(FWFloatColor(0, 1.0f, 0.5f, 0)));

  // The left of the field has all reds, a little below the middle a darker one.
  for (const bool isAccepted : {true, false}) {
    color = FWFloatColor(0.25f, 0, 0, 0);
    side.Then([&] {
      side.Click(PlaceOf(*Views<ColorMixer>()[0], 2, 41));
      if (isAccepted) {
        side.Stroke(keys::kReturn, "\r");
      } else {
        side.Stroke(keys::kEscape, "\x1B");
      }
    });
    EXPECT_EQ(FWPickColor(color, "A colour", true), isAccepted);
    EXPECT_EQ(FWColor(color), isAccepted ? FWColor(63, 240, 0, 0) : FWColor(63, 0, 0, 0));
  }
}

TEST_F(PickerDialogTest, PagesAreOpenedMovedAndClosedByDraggingAndRemembered) {
  using Pages = std::vector<int32_t>;
  const auto binCell = [](int32_t cell) { return PlaceOf(*Views<PickerBin>()[0], 24 * cell + 12, 12); };
  const auto handle = [](size_t index, int32_t dh, int32_t dv) { return PlaceOf(*Handles()[index], dh, dv); };
  const auto accept = [&] { side.Stroke(keys::kReturn, "\r"); };
  FWFloatColor color;

  // All are closed; then the next picker has the usual ones.
  std::function<void()> closeNext = [&] {
    if (OpenPages().empty()) return accept();
    Drag(handle(0, 12, 12), binCell(0));
    side.Then(closeNext);
  };
  side.Then(closeNext);
  FWPickColor(color, nullptr, false);

  Do({[&] {
        EXPECT_EQ(OpenPages(), (Pages{40, 50, 70}));
      },
      [&] {
        Drag(binCell(0), binCell(0) + Point{3, 3});
      },
      [&] {
        EXPECT_EQ(OpenPages(), (Pages{40, 50, 70})) << "after a click";
      },
      [&] { Drag(binCell(0), handle(0, 60, 1)); },  // the upper edge of the first page
      [&] { EXPECT_EQ(handle(0, 0, 0).x, handle(1, 0, 0).x) << "in a column"; }, accept});
  FWPickColor(color, nullptr, false);

  Do({[&] {
        EXPECT_EQ(OpenPages(), (Pages{10, 40, 50, 70}));
      },
      [&] { Drag(handle(3, 12, 12), handle(1, -4, 45)); },  // the left edge of the second one
      [&] { EXPECT_EQ(handle(0, 0, 0).y, handle(1, 0, 0).y) << "in a row"; }, accept});
  FWPickColor(color, nullptr, false);

  Do({[&] { EXPECT_EQ(OpenPages(), (Pages{10, 70, 40, 50})); }, accept});
  FWPickColor(color, nullptr, false);
}

TEST_F(PickerDialogTest, ARowWithoutPagesHasRoomForOne) {
  FWFloatColor color;
  const auto binCell = [](int32_t cell) { return PlaceOf(*Views<PickerBin>()[0], 24 * cell + 12, 12); };
  std::function<void()> closeNext = [&] {
    if (!OpenPages().empty()) {
      Drag(PlaceOf(*Handles()[0], 12, 12), binCell(0));
      side.Then(closeNext);
      return;
    }
    const FWWindow& dialog = *GetFrontModalDialog();
    int32_t h, v;
    dialog.GetPosition(&h, &v);
    Drag(binCell(0), {h + 40, v + dialog.GetClientBounds().Height() - 12});
    side.Then([&] {
      EXPECT_EQ(OpenPages().size(), 1u);
      side.Stroke(keys::kReturn, "\r");
    });
  };
  side.Then([&] {
    Drag(binCell(0), PlaceOf(*Handles()[0], -4, 45));  // makes a row
    side.Then(closeNext);
  });
  FWPickColor(color, nullptr, false);
}

TEST_F(PickerDialogTest, ANumberCanBePasted) {
  const FWFloatColor before(1, 1, 0, 1);
  FWFloatColor color = before;
  side.Then([&] {
    side.Click(PlaceOf(*Views<EditText>()[0], 15, 6)).Then([] {
      Views<EditText>()[0]->SelectAll();
      FWClipboard::Get().Clear();
      FWClipboard::Get().PutData(std::make_unique<FWClipboardText>("50"));
      DoPasteCommand(nullptr);
    });
    side.Stroke(keys::kReturn, "\r");
  });
  EXPECT_TRUE(FWPickColor(color, nullptr, false));
  EXPECT_NE(FWColor(color), FWColor(before));
}
