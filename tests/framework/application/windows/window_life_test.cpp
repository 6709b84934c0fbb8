#include <gtest/gtest.h>

#include <string>

#include "framework/application/documents/document.h"
#include "framework/application/windows/window.h"
#include "tests/support/scripted_application.h"

using test_support::OpenWindow;
using test_support::ScriptedApplication;

namespace {

struct TypingWindow : FWWindow {
  using FWWindow::FWWindow;
  bool ControlHit(FWView* view) override {
    told.push_back(view);
    return true;
  }
  std::vector<FWView*> told;
};

const FWRect kRect(50, 50, 250, 200);

FWView* AddView(FWWindow& window) {
  auto* const view = new FWView;
  view->SetBounds(FWRect(10, 10, 50, 30));
  view->SetWindow(&window);
  window.ViewMngr().AddView(view);
  return view;
}

}  // namespace

TEST(WindowLife, KindsDecideAboutItsParts) {
  const ScriptedApplication application;
  struct Case {
    int32_t kind, reported;
    bool hasParts;
  };
  for (const auto& [kind, reported, hasParts] :
       {Case{FWWindow::kOrdinary, 0, true}, Case{FWWindow::kModal, 1, false},
        Case{FWWindow::kSmallTitle, 3, true}, Case{FWWindow::kPopup, 4, false},
        Case{FWWindow::kSmallTitleOnly, 3, false}}) {
    const FWWindow& window = OpenWindow<FWWindow>(kRect, kind);
    EXPECT_EQ(window.GetKind(), reported);
    EXPECT_EQ(window.HasPart(FWWindow::kCloseBox), hasParts) << kind;
  }
  const FWWindow& window = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  EXPECT_EQ(window.GetPartRect(0), FWRect(9, 5, 25, 21));
  EXPECT_EQ(window.GetPartRect(1), FWRect(176, 5, 192, 21));
}

TEST(WindowLife, BelongsToTheApplicationOnceItHasLeftItsDocument) {
  const ScriptedApplication application;
  auto* const first = new FWDocument;
  auto* const second = new FWDocument;
  auto* const window = new FWWindow(FWWindow::kOrdinary);
  window->CreateInRect(first, kRect);
  window->SetDocument(second);
  Dependable::Delete(first);
  EXPECT_EQ(window->GetDocument(), second);
  window->SetDocument(nullptr);
  Dependable::Delete(second);
  ASSERT_TRUE(FWWindow::IsLiveWindow(window));
  EXPECT_EQ(application.app->GetWindows().GetCount(), 1);
}

TEST(WindowLife, LeavesItsPlaceToTheNextOne) {
  const ScriptedApplication application;
  FWWindow& below = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  FWWindow& front = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  front.Select();
  EXPECT_FALSE(below.IsActive());
  Dependable::Delete(&front);
  EXPECT_TRUE(below.IsActive());
}

TEST(WindowLife, KeepsALockedTitle) {
  const ScriptedApplication application;
  FWWindow& window = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  window.SetTitle("A", true);
  window.SetTitle("B", false);
  EXPECT_EQ(window.GetTitle(), "A");
  window.SetTitle("C", true);
  EXPECT_EQ(window.GetTitle(), "C");
}

TEST(WindowLife, TellsWhenTypingPausesOrMovesOn) {
  ScriptedApplication application;
  auto& window = OpenWindow<TypingWindow>(kRect, FWWindow::kOrdinary);
  FWView* const first = AddView(window);
  FWView* const second = AddView(window);
  window.SetKeyTarget(first);
  window.SetKeyTarget(first);
  application.side->PassTime(400);
  application.Run();
  EXPECT_TRUE(window.told.empty());
  window.SetKeyTarget(second);
  EXPECT_EQ(window.told, std::vector{first});
  application.side->PassTime(1000);
  application.Run();
  EXPECT_EQ(window.told, (std::vector{first, second}));

  window.SetKeyTarget(first);
  first->Remove();
  delete first;
  application.side->PassTime(1000);
  application.Run();
  EXPECT_EQ(window.told.size(), 2u) << "a view that is gone was typed into last";
}

TEST(WindowLife, BelongsToItsDocument) {
  ScriptedApplication application;
  auto* const document = new FWDocument;
  auto* const window = new FWWindow(FWWindow::kOrdinary);
  window->CreateInRect(document, kRect);
  window->Show();
  FWWindow& other = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  FWEvent event;
  EXPECT_EQ(window->NextHandler(event), document);

  other.SetOwnerWindow(window);
  EXPECT_EQ(other.NextHandler(event), window);
  Dependable::Delete(document);
  EXPECT_FALSE(FWWindow::IsLiveWindow(window));
  EXPECT_EQ(other.NextHandler(event), application.app.get());
}

namespace {

// Goes with its window, and takes it along.
struct Owner : FWPartHandler {
  explicit Owner(int32_t& clicks) : clicks(clicks) {
    window->CreateInRect(nullptr, kRect);
    window->SetPartHandler(this);
    window->Show();
  }
  ~Owner() override { Delete(window); }
  void PartClicked(FWEvent& /*event*/) override { ++clicks; }
  bool CanClose() override { return clicks > 0; }

  FWWindow* const window = new FWWindow(FWWindow::kOrdinary);
  int32_t& clicks;
};

}  // namespace

TEST(WindowLife, AsksWhoOwnsIt) {
  ScriptedApplication application;
  int32_t clicks = 0;
  const FWWindow* const window = (new Owner(clicks))->window;
  application.side->Click({67, 63});
  application.Run();
  EXPECT_TRUE(FWWindow::IsLiveWindow(window));
  application.side->Click({86, 63}).Click({67, 63});
  application.Run();
  EXPECT_EQ(clicks, 1);
  EXPECT_FALSE(FWWindow::IsLiveWindow(window));
}

// Others hear that a window was resized, and go.
TEST(WindowLife, MayEndWhileItIsTold) {
  struct Fragile : FWWindow {
    using FWWindow::FWWindow;
    bool OtherWindowChanged() override {
      Delete(this);
      return true;
    }
  };
  ScriptedApplication application;
  FWWindow& window = OpenWindow<FWWindow>(kRect, FWWindow::kOrdinary);
  const FWWindow& first = OpenWindow<Fragile>(kRect, FWWindow::kOrdinary);
  const FWWindow& second = OpenWindow<Fragile>(kRect, FWWindow::kOrdinary);
  window.SetSize(120, 100);
  EXPECT_FALSE(FWWindow::IsLiveWindow(&first));
  EXPECT_FALSE(FWWindow::IsLiveWindow(&second));
  EXPECT_EQ(window.GetClientBounds(), FWRect(0, 0, 120, 100));
}
