#include <random>

#include "framework/controls/outline/list_box.h"
#include "tests/framework/controls/outline_application.h"
#include "tests/framework/controls/outline_items.h"
#include "tests/support/display_scale.h"

using desktop::MouseButton;
using desktop::Point;
namespace keys = desktop::keys;

namespace {

// Does anything with an outline and a list. Whenever nothing is held, the picture must be complete.
class OutlinePerson : test_support::OutlineApplication {
 public:
  explicit OutlinePerson(uint32_t seed) : random(seed) {
    test_support::Fill(forest,
                       {"Scene", " Camera", " Lights", "  Sun", "  Lamp with a long name", "Glass", "Notes"});
    forest.Get(0)->Get(1)->accepts = true;
    outline.SetFirstRoot(forest.FirstChild());
    for (int32_t i = 0; i < 30; ++i) list.AddLast("Row " + std::to_string(i));
    list.AddHScroller();
  }
  ~OutlinePerson() { outline.SetFirstRoot(nullptr); }

  void Act(int32_t count) {
    for (int32_t step = 0; step < count; ++step) {
      const int32_t key = kHeldKeys[Upto(std::size(kHeldKeys) - 1)];
      if (key != 0) side.KeyDown(key);
      const Point start = AnyPlace();
      side.Press(start).Move(start + Point{Upto(20) - 10, Upto(20) - 10}).Move(AnyPlace()).Release();
      if (key != 0) side.KeyUp(key);
      if (Upto(2) == 0) Type();
      if (Upto(3) == 0) side.PassTime(Upto(800));
      if (Upto(9) == 0) ChangeList();
      Play();
      if (testing::Test::HasFailure()) return;
    }
  }

 private:
  static constexpr int32_t kHeldKeys[] = {0, 0, 0, keys::kShift, keys::kAlt, keys::kSpace, keys::kF1};

  int32_t Upto(int32_t most) { return std::uniform_int_distribution(0, most)(random); }
  Point AnyPlace() {
    const float scale = FWGetDisplayScale();
    return {int32_t(float(Upto(220)) * scale), int32_t(float(25 + Upto(250)) * scale)};
  }
  void Type() {
    side.Stroke(keys::kReturn, "\r").Type("New");
    if (Upto(1) == 0) side.Stroke(keys::kPageDown, "\x0c").Stroke(keys::kUp, "\x1e");
    side.Stroke(Upto(1) == 0 ? keys::kReturn : keys::kEscape);
  }
  void ChangeList() {
    list.InsertItem(Upto(list.CountItems()), 0, "Inserted");
    list.RemoveItem(Upto(list.CountItems()));
    list.ScrollToItem(list.GetItem(Upto(list.CountItems() - 1)), true);
    if (Upto(3) == 0) list.SetBounds(FWRect(10, 130, 60 + Upto(150), 160 + Upto(80)));
    window.InvalRect(nullptr);
  }

  std::mt19937 random;
  test_support::OutlineItem forest{""};
  FWOutlineView& outline = Add<FWOutlineView>(FWRect(10, 10, 200, 120), 0u);
  ListBox& list = Add<ListBox>(FWRect(10, 130, 200, 240));
};

}  // namespace

TEST(OutlinePersonTest, FindsEverythingDrawn) {
  for (const float scale : {1.0f, 1.5f, 2.0f}) {
    test_support::AtDisplayScale(scale, [] { OutlinePerson(5).Act(100); });
  }
}
