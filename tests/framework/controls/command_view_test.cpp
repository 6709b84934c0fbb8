#include "framework/controls/command_view.h"

#include <gtest/gtest.h>

#include "framework/controls/edit_text.h"
#include "framework/controls/scroller.h"
#include "tests/framework/controls/control_application.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

struct CommandViewTest : testing::Test, test_support::ControlApplication<test_support::TargetWindow> {
  // Its content is 200 wide and 100 high.
  FWCmdView& view = Add<FWCmdView>(FWRect(10, 10, 221, 110));
  const Point inView = content + Point{50, 50};

  static std::string TextOf(const EditText* pane) {
    FWStr<63> text;
    pane->GetText(&text);
    return std::string(text.View());
  }
  std::vector<uint32_t> PictureAfter(const std::function<void()>& action) {
    side.Then(action);
    Play();
    return TakePicture();
  }
  void AddLines(int32_t count) {
    for (int32_t line = 0; line < count; ++line) view.AddEntry(0, ("Entry " + std::to_string(line)).c_str());
  }
};

}  // namespace

TEST_F(CommandViewTest, CountsTheLinesOfItsEntries) {
  view.AddEntry(0, nullptr, "nothing to add it to");
  EXPECT_EQ(view.TotalLines(), 0);
  view.AddEntry(0, "one");
  EXPECT_EQ(view.TotalLines(), 1);
  view.AddEntry(0, "two\n\r\nthree\n", "four");
  EXPECT_EQ(view.TotalLines(), 4);
  view.AddEntry(0, nullptr, "five");
  EXPECT_EQ(view.TotalLines(), 5);
  view.UpdateLastEntry(0, nullptr, "another five");
  EXPECT_EQ(view.TotalLines(), 5);
  view.UpdateLastEntry(0, "two");
  EXPECT_EQ(view.TotalLines(), 2);
  view.UpdateLastEntry(0, nullptr, "three");
  EXPECT_EQ(view.TotalLines(), 3);
  view.Clear();
  EXPECT_EQ(view.TotalLines(), 0);
  view.UpdateLastEntry(0, "one", "two");
  EXPECT_EQ(view.TotalLines(), 2);
}

// However it came to be, the same transcript looks the same.
TEST_F(CommandViewTest, ShowsTheSameAfterAnyWayThere) {
  const auto before = PictureAfter([&] { view.AddEntry(140, "First", "second\nthird"); });
  const auto after = PictureAfter([&] {
    view.Clear();
    AddLines(30);
    view.SetPaneText("reply", 1);
    view.Clear();
    view.AddEntry(0, "Something");
    view.UpdateLastEntry(140, "First\nsecond", "wrong");
    view.UpdateLastEntry(0, nullptr, "second");
    view.AddEntry(0, nullptr, "third");
  });
  EXPECT_TRUE(before == after);
}

TEST_F(CommandViewTest, ScrollsByKeysAndMouseAndBackToTheEnd) {
  const auto end = PictureAfter([&] { AddLines(3000); });  // more than the bounds of views can count
  side.Click(inView).Stroke(keys::kPageDown);
  Play();
  EXPECT_TRUE(TakePicture() == end) << "it was there already";
  side.Stroke(keys::kPageUp);
  Play();
  EXPECT_FALSE(TakePicture() == end);
  side.Stroke(keys::kPageDown);
  Play();
  EXPECT_TRUE(TakePicture() == end);

  side.KeyDown(keys::kSpace).Press(inView).Move(inView + Point{0, 30}).Release().KeyUp(keys::kSpace);
  Play();
  EXPECT_FALSE(TakePicture() == end);
  side.KeyDown(keys::kSpace).Press(inView).Move(inView - Point{0, 45}).Release().KeyUp(keys::kSpace);
  Play();
  EXPECT_TRUE(TakePicture() == end);

  side.Click(content + Point{215, 12});  // high on the scroller
  Play();
  EXPECT_FALSE(TakePicture() == end);
  EXPECT_TRUE(PictureAfter([&] { view.UpdateLastEntry(0, "Entry 2999"); }) == end);
  EXPECT_EQ(window.TakeNotes(), "");
  side.Press(inView, desktop::MouseButton::right).Release(desktop::MouseButton::right);
  Play();
  EXPECT_EQ(window.TakeNotes(), "!");
}

TEST_F(CommandViewTest, PanesTakeReplies) {
  FWEvent event;
  EXPECT_FALSE(view.CanCopy() || view.CanSelectAll() || view.DoCopy(event) || view.DoPaste(event));
  side.Then([&] {
    view.AddEntry(0, "Name?");
    view.SetPaneText("Ada", 0);
    view.SetPaneText("Rome", 1);
  });
  side.Type("Oslo").Stroke(keys::kTab).Type("Eve");
  Play();
  EXPECT_EQ(TextOf(view.GetPane(0)), "Eve");
  EXPECT_EQ(TextOf(view.GetPane(1)), "Oslo");
  EXPECT_TRUE(view.DoSelectAll(event) && view.CanCopy()) << "the one that was typed into";

  // Keys for pages belong to the transcript; the pane goes along with its line.
  const int32_t top = view.GetPane(0)->GetBounds().top;
  side.Then([&] { AddLines(20); }).Stroke(keys::kPageUp);
  Play();
  EXPECT_GT(view.GetPane(0)->GetBounds().top, top);
  EXPECT_EQ(TextOf(view.GetPane(0)), "Eve");

  side.Then([&] { view.RemovePanes(); }).Type("x");
  Play();
  EXPECT_FALSE(view.GetPane(0) || view.GetPane(1) || view.CanSelectAll());
}

// Far up in a long transcript its line is farther away than the bounds of views can count.
TEST_F(CommandViewTest, APaneStaysOutOfSightWithItsLine) {
  side.Then([&] { AddLines(4096 + 5); });
  side.Then([&] { view.SetPaneText("", 0); }).Click(content + Point{215, 12}).Click(content + Point{215, 12});
  Play();
  EXPECT_GE(view.GetPane(0)->GetBounds().top, view.GetBounds().bottom);
}
