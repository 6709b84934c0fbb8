#include "framework/controls/outline/list_box.h"

#include <gtest/gtest.h>

#include <ctime>

#include "tests/framework/controls/outline_application.h"
#include "tests/support/stored_bytes.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

struct ListBoxTest : testing::Test, test_support::OutlineApplication {
  void Fill(int32_t count) {
    for (int32_t i = 0; i < count; ++i) list.AddLast("Row " + std::to_string(i), i);
  }
  std::string Names() const {
    std::string names;
    for (int32_t i = 0; i < list.CountItems(); ++i) names += list.GetItem(i)->GetName().View();
    return names;
  }
  // A point on a name, with full rows.
  Point At(int32_t row) const { return content + Point{60, 211 + 19 * row}; }

  ListBox& list = Add<ListBox>(FWRect(10, 200, 200, 350));
};

}  // namespace

TEST_F(ListBoxTest, RowsCountFromZero) {
  EXPECT_FALSE(list.RemoveItem(0));
  for (const auto& [index, name] : {std::pair(5, "b"), {-1, "a"}, {9, "d"}, {2, "c"}}) {
    EXPECT_TRUE(list.InsertItem(index, 7, name)->GetName() == name);
  }
  EXPECT_EQ(Names(), "abcd");
  EXPECT_EQ(list.GetFirstRoot(), list.GetItem(0));
  EXPECT_EQ(list.GetItem(4), nullptr);
  EXPECT_TRUE(list.RemoveItem(0));
  EXPECT_TRUE(list.RemoveItem(1));
  EXPECT_EQ(Names(), "bd");
  EXPECT_EQ(list.GetItem(0)->NextPeer(), list.GetItem(1));
  EXPECT_EQ(list.GetFirstRoot(), list.GetItem(0));
  Play();
  list.RemoveAllItems();
  EXPECT_EQ(list.GetFirstRoot(), nullptr);
  Play();
}

TEST_F(ListBoxTest, SelectsOneOrSeveralRows) {
  Fill(6);
  list.SelectItem(2);
  list.SelectItem(5);
  EXPECT_FALSE(list.HasSingleSelection());
  EXPECT_EQ(list.GetSelectedIndex(), 2);
  list.SetFlags(kOutlineSingleSelection);
  list.SelectItem(4);
  EXPECT_TRUE(list.HasSingleSelection());
  EXPECT_EQ(list.GetSelectedIndex(), 4);
  EXPECT_EQ(window.TakeNotes(), "") << "only what a person does is told";

  side.KeyDown(keys::kShift).Click(At(1)).KeyUp(keys::kShift);
  Play();
  EXPECT_TRUE(list.HasSingleSelection());
  EXPECT_EQ(list.GetSelectedIndex(), 1);
  EXPECT_TRUE(ListBox::ListHasSelection(&window, list.GetID()));
  EXPECT_TRUE(list.DeselectAll());
  EXPECT_FALSE(list.DeselectAll());
}

TEST_F(ListBoxTest, DraggedRowsStayRows) {
  Fill(5);
  side.Click(At(0)).PassTime(1000).Press(At(0)).Move(At(2) + Point{0, 1}).Move(At(2) + Point{0, 5}).Release();
  Play();
  EXPECT_EQ(Names(), "Row 1Row 2Row 0Row 3Row 4");
  EXPECT_EQ(list.GetFirstRoot(), list.GetItem(0));
}

TEST_F(ListBoxTest, TakesWhatItsHandlerAccepts) {
  struct Handler : ListBoxDrop {
    bool Accepts(const FWDragScrapList& /*scraps*/) override { return true; }
    void Drop(const FWDragScrapList& /*scraps*/, ListBox& list) override { list.AddLast("Dropped"); }
    bool MouseDown(FWEvent& event, ListBox& list) override {
      const FWDragScrapList scraps;
      StartDrag(event, list.GetWindow(), scraps);
      return true;
    }
  } handler;
  list.SetDropHandler(&handler);
  Play();
  const std::vector<uint32_t> before = TakePicture();
  side.KeyDown(keys::kAlt).Press(At(0)).Move(At(1));
  side.Then([&] { EXPECT_FALSE(before == TakePicture()) << "a frame shows where it would go"; });
  side.Release().KeyUp(keys::kAlt);
  Play();
  EXPECT_EQ(Names(), "Dropped");

  list.SetVisible(false);
  EXPECT_FALSE(HasDragReceivers(&window));
  list.SetVisible(true);
  EXPECT_TRUE(HasDragReceivers(&window));
  list.SetDropHandler(nullptr);
  EXPECT_FALSE(HasDragReceivers(&window));
}

// ---- Many rows ----

TEST_F(ListBoxTest, ManyRowsComeAndAreFoundAtOnce) {
  const std::clock_t start = std::clock();  // whatever else the machine does
  Fill(10000);
  int64_t sum = 0;
  for (int32_t i = 0; i < list.CountItems(); ++i) {
    sum += list.GetItem(i)->GetID();
    list.ScrollToItem(list.GetItem(i), false);
  }
  EXPECT_EQ(sum, 49995000);
  EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 15) << "seconds, which would have been minutes";
}

TEST_F(ListBoxTest, ScrollsToWhatIsAskedFor) {
  Fill(1000);
  Play();
  const auto isShown = [&](int32_t row) {
    side.PassTime(1000);
    list.DeselectAll();
    for (int32_t place = 0; place < 7; ++place) {
      side.Click(At(place));
      Play();
      if (list.GetSelectedIndex() == row) return true;
    }
    return false;
  };
  for (const int32_t row : {500, 50, 999, 0}) {
    EXPECT_EQ(list.ScrollToItem(list.GetItem(row), false), row);
    EXPECT_TRUE(isShown(row)) << row;
  }
  side.Stroke(keys::kPageDown, "\x0c");
  Play();
  EXPECT_TRUE(isShown(8));
  for (int32_t page = 0; page < 200; ++page) side.Stroke(keys::kPageDown, "\x0c");
  Play();
  EXPECT_TRUE(isShown(999));

  while (list.CountItems() > 20) list.RemoveItem(20);
  Play();
  EXPECT_TRUE(isShown(19)) << "what is left stays in sight";
}

TEST_F(ListBoxTest, TheThumbAndTheHandScroll) {
  Fill(100);
  const Point track = content + Point{192, 206};
  side.Press(track).Move(track + Point{0, 60}).Release();
  Play();
  side.Click(At(3));
  Play();
  const int32_t reached = list.GetSelectedIndex();
  EXPECT_GT(reached, 30);

  side.KeyDown(keys::kSpace, " ").Press(At(1)).Move(At(3)).Release().KeyUp(keys::kSpace);
  side.Click(At(5));
  Play();
  EXPECT_EQ(list.GetSelectedIndex(), reached);
}

TEST_F(ListBoxTest, ABandReachesAsFarAsItIsScrolled) {
  Fill(3000);
  const Point below = At(0) + Point{0, 150};
  side.Press(At(0) + Point{100, 0}).Move(below);
  for (int32_t pull = 0; pull < 2500; ++pull) side.Move(below);
  side.Release();
  Play();
  int32_t selected = 0;
  while (selected < 3000 && list.GetItem(selected)->IsSelected()) ++selected;
  EXPECT_GT(selected, 2500);
  EXPECT_LT(selected, 2520);
}

TEST_F(ListBoxTest, PageKeysScrollWhileARowIsNamed) {
  Fill(100);
  side.Click(At(0)).Stroke(keys::kReturn, "\r").Type("First").Stroke(keys::kPageDown, "\x0c").Click(At(0));
  Play();
  EXPECT_TRUE(list.GetItem(0)->GetName() == "First");
  EXPECT_GT(list.GetSelectedIndex(), 5);
}

// ---- Window layouts ----

TEST_F(ListBoxTest, IsReadWithSoundMeasures) {
  test_support::StoredBytes record;
  const uint8_t kNo = 0, kVersion = 1;
  record.Put(kVersion, kVersion, kVersion, kVersion, kVersion, 5, 0, 0, 0, 0, 0);
  record.Put(kNo, int16_t(0), int16_t(0), int16_t(10), int16_t(10), int16_t(100), int16_t(200), kNo, kNo,
             kNo);
  record.Raw("name").Put(kNo, 5, 0, kNo);
  record.Put(-1, int16_t(-3), int16_t(-16));
  test_support::StoredBytes layout;
  layout.Put(uint8_t(1), 100).Raw("ListBox").Put(kNo, int32_t(record.bytes.size())).Raw(record.bytes);
  GlobalSerialStream stream(layout.bytes.data(), int32_t(layout.bytes.size()), 1);
  auto* const read = dynamic_cast<ListBox*>(FWView::CreateFromStream(stream));
  ASSERT_TRUE(read);
  EXPECT_TRUE(read->HasFlags(0x68));
  EXPECT_FALSE(read->HasFlags(kOutlineCompactRows));
  read->SetWindow(&window);
  window.ViewMngr().GetViewTree()->AddLastChild(read);
  read->AddScroller();
  for (int32_t i = 0; i < 100; ++i) read->AddLast("x");
  EXPECT_EQ(read->ScrollToItem(read->GetItem(99), false), 99);
  Play();
}
