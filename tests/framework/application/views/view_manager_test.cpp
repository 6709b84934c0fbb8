#include "framework/application/views/view_manager.h"

#include <gtest/gtest.h>

#include "framework/application/views/container_views.h"
#include "framework/application/windows/window.h"
#include "tests/support/opened_resources.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/scripted_application.h"

namespace {

// A view that tells what happens to it.
class Field : public FWView {
 public:
  explicit Field(int32_t id) { SetID(id); }
  bool SetKeyFocus(bool flag) override { return hasFocus = flag; }
  void Draw(FWDrawContext& context) override {
    context.FillRectWithColor(GetBounds(), IsDisabled() ? kFWWhite : kFWYellow);
  }
  bool hasFocus = false;
};

class ViewManager : public testing::Test {
 protected:
  ViewManager() { window.CreateInRect(nullptr, FWRect(10, 20, 316, 248)); }
  ~ViewManager() override { Dependable::SendMessage(&window, Dependable::IsBeingDeleted); }

  Field* Add(int32_t id, const FWRect& rect, FWView* parent = nullptr) {
    auto* const field = new Field(id);
    field->SetWindow(&window);
    field->SetID(id);
    field->SetBounds(rect);
    field->AddToTabList();
    (parent ? parent : views.GetViewTree())->AddLastChild(field);
    return field;
  }
  int32_t HitAt(int32_t h, int32_t v) {
    FWPoint point;
    point.Set(h, v);
    const FWView* const hit = views.HitTest(point, false);
    return hit ? hit->GetID() : 0;
  }
  FWView* Press(int32_t character, uint16_t modifiers = 0) {
    FWEvent event(FWEvent::kKeyDown, &window, modifiers);
    event.message = character;
    return views.HandleEvent(event);
  }
  FWView* UseMouse(int32_t type, int32_t h, int32_t v) {
    FWEvent event(type, &window, 0);
    event.localPoint.Set(h, v);
    return views.HandleEvent(event);
  }
  FWView* Click(int32_t h, int32_t v) { return UseMouse(FWEvent::kMouseDown, h, v); }
  FWView* Release(int32_t h, int32_t v) { return UseMouse(FWEvent::kMouseUp, h, v); }

  const test_support::RecordedAlerts alerts;
  test_support::ScriptedApplication application;
  FWWindow window{FWWindow::kOrdinary};
  FWViewMngr& views = window.ViewMngr();
};

TEST_F(ViewManager, NumbersNewViews) {
  EXPECT_EQ(views.GetViewTree()->GetID(), 1001);
  EXPECT_EQ(views.GetViewTree()->GetTabOrder(), 1000);
  FWView view;
  view.SetWindow(&window);
  EXPECT_EQ(view.GetID(), 1002);
  EXPECT_EQ(view.GetTarget(), &window);
}

TEST_F(ViewManager, TheWindowTakesTheSizeOfItsLayout) {
  const test_support::OpenedResources resources(test_support::ListedResources(
      "WINT 128\n  size = 300 200\n  FWView 5 at 10 10 90 30 tab\nWINT 129\n  size = 100 50\n"));
  ASSERT_TRUE(views.LoadFromResource(128));
  EXPECT_EQ(window.GetClientBounds(), FWRect(0, 0, 306, 228));
  EXPECT_EQ(views.GetViewTree()->GetBounds(), FWRect(0, 0, 300, 200));
  EXPECT_EQ(views.GetKeyView(), views.FindViewByID(5));

  EXPECT_FALSE(views.LoadFromResource(7));
  EXPECT_TRUE(views.FindViewByID(5));
  window.MoveTo(33, 44);
  ASSERT_TRUE(views.LoadFromResource(129));
  int32_t h, v;
  window.GetPosition(&h, &v);
  EXPECT_EQ(std::pair(h, v), std::pair(33, 44));
  EXPECT_EQ(window.GetClientBounds(), FWRect(0, 0, 106, 78));
  EXPECT_FALSE(views.GetKeyView());
}

TEST_F(ViewManager, TheDeepestViewIsHit) {
  window.Show();
  FWView* const outer = Add(1, FWRect(10, 10, 110, 110));
  Add(2, FWRect(20, 20, 60, 60), outer);
  Add(3, FWRect(50, 50, 150, 150));  // never found where it lies under the first one
  EXPECT_EQ(HitAt(30, 30), 2);
  EXPECT_EQ(HitAt(20, 20), 1);  // edges are outside
  EXPECT_EQ(HitAt(100, 100), 1);
  EXPECT_EQ(HitAt(140, 140), 3);
  EXPECT_EQ(HitAt(5, 5), 0);
  outer->SetDisabled(true);
  EXPECT_EQ(HitAt(100, 100), 3);
  FWPoint location;
  location.Set(100, 0);
  outer->SetDisabled(false);
  outer->SetLocation(location);
  EXPECT_EQ(HitAt(30, 30), 1);
  outer->SetVisible(false);
  EXPECT_EQ(HitAt(30, 30), 0);
}

TEST_F(ViewManager, ViewsAreDrawnInsideTheirContainers) {
  window.Show();
  Field* const outer = Add(1, FWRect(10, 10, 60, 60));
  Add(2, FWRect(-50, 0, 30, 30), outer);
  FWPoint location;
  location.Set(20, 40);  // so the inner one covers from (-30, 40) to (50, 70)
  outer->SetLocation(location);
  const auto colorAt = [this](int32_t h, int32_t v) {
    const ImageBuffer& pixels = desktop::Get().windows.Pixels(window.GetHWND());
    const FWColor& color = pixels.Row<FWColor>(v + window.GetFrameOffsetV())[h + window.GetFrameOffsetH()];
    return FWColor(255, color.red, color.green, color.blue);
  };
  FWDrawContext context(&window);
  context.FillRectWithColor(FWRect(0, 0, 300, 200), kFWBlack);
  outer->SetDisabled(true);
  views.Draw(context);
  EXPECT_EQ(colorAt(10, 10), kFWWhite);
  EXPECT_EQ(colorAt(10, 50), kFWWhite);  // what lies in a disabled view is dimmed too
  EXPECT_EQ(colorAt(9, 50), kFWBlack);
  EXPECT_EQ(colorAt(20, 60), kFWBlack);

  outer->SetDisabled(false);
  views.FindViewByID(2)->SetDisabled(true);
  views.Draw(context);
  EXPECT_EQ(colorAt(10, 39), kFWYellow);
  EXPECT_EQ(colorAt(10, 40), kFWWhite);
  EXPECT_EQ(colorAt(49, 59), kFWWhite);
  EXPECT_EQ(colorAt(50, 59), kFWYellow);

  const FWColor edge = colorAt(301, 100);
  views.FindViewByID(1)->SetBounds(FWRect(0, 0, 900, 900));  // as in a window that was made smaller
  views.Draw(context);
  EXPECT_EQ(colorAt(299, 100), kFWYellow);
  EXPECT_EQ(colorAt(301, 100), edge) << "on the window's own edge";
  EXPECT_EQ(window.GetFrameOffsetV(), 25);
}

TEST_F(ViewManager, TheTabKeyFindsTheNextUsableView) {
  window.Show();
  Field* const fields[] = {Add(1, FWRect(0, 0, 20, 20)), Add(2, FWRect(20, 0, 40, 20)),
                           Add(3, FWRect(40, 0, 60, 20))};
  constexpr int32_t kTab = key_characters::kTab;
  EXPECT_EQ(Press(kTab), fields[0]);
  fields[1]->SetDisabled(true);
  EXPECT_EQ(Press(kTab), fields[2]);
  EXPECT_FALSE(fields[0]->hasFocus);
  EXPECT_TRUE(fields[2]->hasFocus);
  EXPECT_EQ(Press(kTab), fields[0]);
  EXPECT_EQ(Press(kTab, FWEvent::kShift), fields[2]);
  EXPECT_EQ(Press(kTab, FWEvent::kCommand), fields[2]);  // is no move

  for (Field* field : fields) field->SetDisabled(true);
  EXPECT_EQ(Press(kTab), nullptr);
  EXPECT_EQ(views.GetKeyView(), fields[2]);
  EXPECT_EQ(Press('a'), fields[2]);

  EXPECT_EQ(Click(200, 100), nullptr);
  EXPECT_EQ(views.GetKeyView(), nullptr);
}

TEST_F(ViewManager, OnlyAPressChangesWhoIsTypedInto) {
  window.Show();
  Field* const first = Add(1, FWRect(0, 0, 20, 20));
  Field* const second = Add(2, FWRect(20, 0, 40, 20));
  EXPECT_EQ(Click(10, 10), first);
  EXPECT_EQ(Release(30, 10), second);
  EXPECT_EQ(Release(200, 100), nullptr);
  EXPECT_EQ(Press('a'), first);
  EXPECT_TRUE(first->hasFocus);
}

TEST_F(ViewManager, ForgetsWhatIsDeleted) {
  window.Show();
  Field* const first = Add(1, FWRect(0, 0, 20, 20));
  Field* const second = Add(2, FWRect(20, 0, 40, 20));
  first->SetDefaultButton();
  EXPECT_EQ(Click(10, 10), first);
  EXPECT_EQ(views.GetDefaultButton(), first);
  window.SetKeyTarget(first);
  first->DeleteTree();
  EXPECT_EQ(views.GetKeyView(), nullptr);
  EXPECT_EQ(views.GetDefaultButton(), nullptr);
  EXPECT_EQ(Press(key_characters::kTab), second);
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST_F(ViewManager, PagesComeAndGo) {
  auto* const pages = new FWBranchingControl;
  pages->SetWindow(&window);
  pages->SetBounds(FWRect(5, 5, 50, 50));
  views.GetViewTree()->AddLastChild(pages);
  pages->SetBranchCount(3);
  EXPECT_EQ(pages->GetCurrentIndex(), 0);
  BranchItem* const second = pages->GetBranch(1);
  EXPECT_EQ(second->GetBounds(), pages->GetBounds());
  EXPECT_FALSE(second->IsVisible());

  pages->RemoveBranch(0);
  EXPECT_EQ(pages->GetCurrentBranch(), second);
  EXPECT_EQ(pages->GetCurrentIndex(), 0);
  EXPECT_TRUE(second->IsVisible());
  pages->SetVisible(false);
  EXPECT_FALSE(second->IsVisible());

  pages->SetBranchCount(1);
  pages->RemoveBranch(0);
  EXPECT_EQ(pages->GetCurrentBranch(), nullptr);
  EXPECT_EQ(pages->GetCurrentIndex(), -1);
}

}  // namespace
