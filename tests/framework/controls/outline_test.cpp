#include <gtest/gtest.h>

#include "framework/controls/push_button.h"
#include "tests/framework/controls/outline_application.h"
#include "tests/framework/controls/outline_items.h"

using desktop::Point;
using test_support::OutlineItem;
namespace keys = desktop::keys;

namespace {

struct OutlineTest : testing::Test, test_support::OutlineApplication {
  OutlineTest() { outline.SetFirstRoot(forest.FirstChild()); }

  static constexpr int32_t kColumn1 = 36, kColumn2 = 50, kColumn3 = 64, kTriangle = 81, kName = 140,
                           kBeyond = 230;
  Point At(int32_t h, int32_t row) const { return content + Point{h, 21 + 19 * row}; }
  std::string Selected() const {
    std::string names;
    for (FWViewableIterator items(forest.FirstChild(), true, true); items.GetCurrent(); items.Next()) {
      if (items.GetCurrent()->IsSelected()) names += items.GetCurrent()->GetName().View();
    }
    return names;
  }
  OutlineTest& With(int32_t key, const std::function<void()>& act) {
    side.KeyDown(key);
    act();
    side.KeyUp(key);
    return *this;
  }

  OutlineItem forest{""};
  FWOutlineView& outline = [this]() -> FWOutlineView& {
    test_support::Fill(forest, {"Scene", " Camera", " Lights", "  Sun", "  Lamp", "Glass", "Notes"});
    return Add<FWOutlineView>(FWRect(10, 10, 250, 210), 0u);
  }();
};

}  // namespace

// ---- Selecting ----

TEST_F(OutlineTest, ClicksSelectAndTellWhatHappens) {
  side.Click(At(kName, 1));
  Play();
  EXPECT_EQ(Selected(), "Camera");
  EXPECT_EQ(window.TakeNotes(), "344");

  With(keys::kShift, [&] { side.Click(At(kName, 3)).Click(At(kName, 4)).Click(At(kName, 1)); });
  Play();
  EXPECT_EQ(Selected(), "SunLamp");
  EXPECT_EQ(window.TakeNotes(), "34344");

  forest.Get(0)->isExpanded = false;
  outline.Refresh();
  With(keys::kAlt, [&] { side.Click(At(kName, 0)); });
  Play();
  EXPECT_EQ(Selected(), "SceneCameraLightsSunLamp");
  With(keys::kAlt, [&] { side.Click(At(kName, 0)); });
  Play();
  EXPECT_EQ(Selected(), "");

  side.PassTime(2000);
  window.TakeNotes();
  side.Click(At(kName, 1)).Click(At(kName, 1)).Click(At(kName, 2)).Click(At(kName, 1)).Click(At(kBeyond, 1));
  Play();
  EXPECT_EQ(window.TakeNotes(),
            "344"
            "6"
            "344"
            "344"
            "4");
}

TEST_F(OutlineTest, ABandSelectsWhatItReaches) {
  side.Press(At(kBeyond, 1)).Move(At(kBeyond - 1, 1)).Move(At(kName, 3)).Then([&] {
    EXPECT_EQ(Selected(), "CameraLightsSun");
  });
  side.Move(At(kName, 2)).Release();
  Play();
  EXPECT_EQ(Selected(), "CameraLights");
  EXPECT_EQ(window.TakeNotes(), "434");
}

TEST_F(OutlineTest, EditCommandsSelectAllAndNothing) {
  forest.Get(0)->isExpanded = false;
  outline.Refresh();
  side.Click(At(kName, 0));
  Play();
  FWEvent event;
  window.DoSelectAll(event);
  Play();
  EXPECT_EQ(Selected(), "SceneGlassNotes");
  window.DoSelectNone(event);
  Play();
  EXPECT_EQ(Selected(), "");
  EXPECT_FALSE(window.CanCopy());
}

// ---- Flags ----

TEST_F(OutlineTest, FlagsArePaintedDownAColumn) {
  forest.Get(0)->Get(1)->column1 = true;
  side.Press(At(kColumn1, 0)).Move(At(kColumn1, 1)).Move(At(kColumn1, 2)).Move(At(kColumn1, 3));
  side.Move(At(kColumn1, 2)).Move(At(kColumn2, 5)).Release();
  Play();
  EXPECT_EQ(window.TakeNotes(), "222");
  std::string marked;
  for (FWViewableIterator items(forest.FirstChild(), true, true); items.GetCurrent(); items.Next()) {
    marked += items.GetCurrent()->GetColumn1() ? '1' : '0';
  }
  EXPECT_EQ(marked, "1111000");

  With(keys::kAlt, [&] { side.Click(At(kColumn2, 0)); });
  Play();
  EXPECT_FALSE(forest.Get(0)->Get(1)->Get(1)->column2);
  EXPECT_TRUE(forest.Get(1)->column2);
  EXPECT_EQ(window.TakeNotes(), "1");

  side.Click(At(kColumn3, 0)).Click(At(kColumn3, 5)).Click(At(kColumn3, 5));
  Play();
  EXPECT_FALSE(forest.Get(0)->column3);
  EXPECT_TRUE(forest.Get(1)->column3);
  EXPECT_EQ(window.TakeNotes(), "");
}

TEST_F(OutlineTest, TrianglesCloseAndOpenWhatIsInside) {
  side.Click(At(kTriangle, 2));
  Play();
  EXPECT_EQ(Lines(forest), "Scene| Camera| Lights|Glass|Notes|");
  With(keys::kAlt, [&] { side.Click(At(kTriangle, 0)).Click(At(kTriangle, 0)); });
  Play();
  EXPECT_EQ(Lines(forest), "Scene| Camera| Lights|  Sun|  Lamp|Glass|Notes|");
  side.Press(At(kTriangle, 0)).Move(At(kTriangle, 3)).Release();
  Play();
  EXPECT_TRUE(forest.Get(0)->isExpanded);
  EXPECT_EQ(window.TakeNotes(), "");
}

// ---- Moving ----

TEST_F(OutlineTest, SelectedRowsMoveInTheirOrder) {
  constexpr int32_t kAbove = -6, kBelow = 6;  // the middle of a row
  const struct {
    const char* name;
    std::vector<int32_t> rows;
    int32_t target, distance;
    const char* result;
    bool accepts;
  } cases[] = {
      {"behind a row", {1, 3}, 5, kBelow, "Scene| Lights|  Lamp|Glass|Camera|Sun|Notes|", false},
      {"before a row", {5}, 2, kAbove, "Scene| Camera| Glass| Lights|  Sun|  Lamp|Notes|", false},
      {"into a row", {6, 1}, 2, kBelow, "Scene| Lights|  Camera|  Notes|  Sun|  Lamp|Glass|", true},
      {"the first root", {0}, 6, kBelow, "Glass|Notes|Scene| Camera| Lights|  Sun|  Lamp|", false},
      {"with what it contains", {2, 3}, 6, kBelow, "Scene| Camera|Glass|Notes|Lights| Sun| Lamp|", false},
      {"into itself", {0}, 3, kBelow, "Scene| Camera| Lights|  Sun|  Lamp|Glass|Notes|", true},
      {"out of the view", {1}, 30, kBelow, "Scene| Camera| Lights|  Sun|  Lamp|Glass|Notes|", false},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    forest.contents.clear();
    test_support::Fill(forest, {"Scene", " Camera", " Lights", "  Sun", "  Lamp", "Glass", "Notes"});
    outline.SetFirstRoot(forest.FirstChild());
    forest.Get(0)->Get(1)->accepts = each.accepts;
    With(keys::kShift, [&] {
      for (const int32_t row : each.rows) side.Click(At(kName, row));
    });
    Play();
    window.TakeNotes();
    const Point start = At(kName, each.rows[0]);
    side.PassTime(1000)
        .Press(start)
        .Move(start + Point{2, 2})
        .Move(At(kName, each.target) + Point{0, each.distance});
    side.Release();
    Play();
    EXPECT_EQ(Lines(forest), each.result);
    EXPECT_EQ(outline.GetFirstRoot(), forest.FirstChild());
    const bool hasMoved = std::string_view(each.result) != "Scene| Camera| Lights|  Sun|  Lamp|Glass|Notes|";
    EXPECT_EQ(window.TakeNotes(), hasMoved ? "5" : "");
  }
}

// ---- Renaming ----

TEST_F(OutlineTest, ReturnRenamesTheSelectedItem) {
  const auto rename = [&](int32_t row) { side.Click(At(kName, row)).Stroke(keys::kReturn, "\r"); };
  rename(1);
  side.Type("Eye").PassTime(700).Stroke(keys::kReturn, "\r");
  Play();
  EXPECT_EQ(forest.Get(0)->Get(0)->name, "Eye");

  rename(2);
  side.Type("x").Stroke(keys::kEscape, "\x1b").PassTime(1000);
  Play();
  EXPECT_EQ(forest.Get(0)->Get(1)->name, "Lights") << "Escape keeps the old name";

  rename(5);
  side.Type("Clear").Click(At(kName + 5, 5)).Type("est ").Click(At(kBeyond, 8));
  Play();
  EXPECT_EQ(forest.Get(1)->name, "Clearest ") << "a click inside moves the caret, one elsewhere ends it";

  rename(6);
  side.Stroke(keys::kDelete, "\x7f").Stroke(keys::kReturn, "\r");
  Play();
  EXPECT_EQ(forest.Get(2)->name, "Notes") << "no item is without a name";
  EXPECT_FALSE(outline.IsRenaming());

  With(keys::kShift, [&] { side.Click(At(kName, 1)); }).side.Stroke(keys::kReturn, "\r");
  Play();
  EXPECT_FALSE(outline.IsRenaming()) << "of two items";
}

TEST_F(OutlineTest, OtherWindowsOfTheDocumentHearOfAChange) {
  struct Listener : FWWindow {
    Listener() : FWWindow(kOrdinary) {}
    bool DocumentChanged() override {
      names += std::string(item->name.View()) + ' ';
      return true;
    }
    const OutlineItem* item = nullptr;
    std::string names;
  };
  auto* const document = new FWDocument;
  auto* const listener = new Listener;
  listener->CreateInRect(document, {300, 300, 350, 350});
  listener->item = forest.Get(0)->Get(0);
  side.Click(At(kName, 1)).Stroke(keys::kReturn, "\r").Type("Eye").Stroke(keys::kReturn, "\r");
  Play();
  EXPECT_TRUE(document->IsDirty());
  EXPECT_EQ(listener->names, "Eye ");
  Dependable::Delete(document);
}

TEST_F(OutlineTest, WhoGoesOnElsewhereKeepsTheNewName) {
  Add<PushButton>(FWRect(260, 10, 330, 30), "OK", 0).SetTarget(nullptr);
  constexpr Point kTab{-1, -1};
  const std::pair<const char*, Point> places[] = {{"Button", content + Point{290, 20}},
                                                  {"Background", content + Point{290, 200}},
                                                  {"Title", {200, 10}},
                                                  {"Next field", kTab}};
  for (const auto& [name, place] : places) {
    side.Click(At(kName, 1)).Stroke(keys::kReturn, "\r").Type(name);
    if (place == kTab) {
      side.Stroke(keys::kTab, "\t");
    } else {
      side.Click(place);
    }
    Play();
    EXPECT_EQ(forest.Get(0)->Get(0)->name, name);
    EXPECT_FALSE(outline.IsRenaming()) << name;
  }
}

TEST_F(OutlineTest, ANameIsTypedWhereItsRowGoes) {
  side.Click(At(kName, 6)).Stroke(keys::kReturn, "\r").Type("a");
  Play();
  outline.InsertNode(nullptr, nullptr, nullptr, false, false);
  forest.Get(0)->isExpanded = false;
  outline.Refresh();
  Play();
  side.Click(At(kName + 20, 2)).Type("b");
  Play();
  EXPECT_TRUE(outline.IsRenaming());

  outline.WillRemove(forest.Get(2));
  forest.contents.pop_back();
  side.Type("c").PassTime(1000);
  Play();
  EXPECT_FALSE(outline.IsRenaming());

  side.Click(At(kName, 0)).Stroke(keys::kReturn, "\r").Type("d");
  Play();
  EXPECT_TRUE(outline.IsRenaming()) << "while the window is closed";
}

// ---- Whoever is told does what he wants ----

TEST_F(OutlineTest, ItemsMayGoWhileTheTargetIsTold) {
  for (const char when : {'3', '4', '6', '7'}) {
    forest.contents.clear();
    test_support::Fill(forest, {"a", "b", "c"});
    outline.SetFirstRoot(forest.FirstChild());
    window.react = [&] {
      if (window.notes.back() != when || forest.contents.size() < 3) return;
      outline.WillRemove(forest.Get(1));
      forest.contents.erase(forest.contents.begin() + 1);
    };
    side.PassTime(1000).Click(At(115, 1)).Click(At(115, 1)).Click(At(100, 1));
    Play();
    EXPECT_EQ(Lines(forest), "a|c|") << when << " of " << window.TakeNotes();
  }
  window.react = [&] { FWDeleteWindow(&window); };
  side.Click(At(115, 1));
  application.Run();
}

// ---- Changes by the program ----

TEST_F(OutlineTest, ANewItemIsNamedAtOnce) {
  const auto insert = [&](FWViewableNode* after, FWViewableNode* container) {
    auto item = std::make_unique<OutlineItem>("New");
    OutlineItem& inserted = *item;
    inserted.self = std::move(item);
    outline.InsertNode(&inserted, after, container, true, true);
    side.Type("x").Stroke(keys::kReturn, "\r");
    Play();
    inserted.isSelected = false;
  };
  insert(forest.Get(1), nullptr);
  insert(nullptr, forest.Get(1));
  insert(nullptr, nullptr);
  EXPECT_EQ(Lines(forest), "x|Scene| Camera| Lights|  Sun|  Lamp|Glass| x|x|Notes|");
  EXPECT_EQ(outline.GetFirstRoot(), forest.FirstChild());
}

TEST_F(OutlineTest, SingleRowsAndColumnsAreDrawnAgain) {
  Play();
  forest.Get(0)->Get(1)->name = "Light sources";
  outline.RedrawNode(forest.Get(0)->Get(1));
  forest.Get(1)->isSelected = true;
  outline.InvalidateNodeRow(forest.Get(1));
  forest.Get(0)->column3 = true;
  outline.InvalidateColumn(3);
  Play();
}

TEST_F(OutlineTest, ArrowKeysActivateTheNextItemThatIsNotSkipped) {
  side.Click(At(kName, 2));
  Play();
  forest.Get(0)->Get(1)->Get(0)->column1 = true;
  const struct {
    int32_t key;
    const char* text;
    const char* activated;
  } cases[] = {{keys::kDown, "\x1f", "Lamp"}, {keys::kUp, "\x1e", "Camera"}};
  for (const auto& each : cases) {
    window.TakeNotes();
    side.Stroke(each.key, each.text);
    Play();
    EXPECT_EQ(test_support::OutlineItem::TakeActivated(), each.activated);
    EXPECT_EQ(window.TakeNotes(), "3");
    EXPECT_EQ(Selected(), "Lights") << "that is up to the item";
  }
}
