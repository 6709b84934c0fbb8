#include "framework/application/windows/drag_and_drop.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "common/four_char_code.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/pictures/clipboard.h"
#include "tests/support/scripted_application.h"

namespace {

using Log = std::vector<std::string>;
constexpr uint32_t kColorFlavor = FourCC("ARGB");

struct NumberScrap : FWDragScrap {
  NumberScrap(uint32_t flavor, int32_t number) : flavor(flavor), number(number) {}
  uint32_t GetFlavor() const override { return flavor; }
  void GetData(const void** data, int32_t* size) const override {
    *data = &number;
    *size = sizeof number;
  }
  const uint32_t flavor;
  const int32_t number;
};

int32_t ReadNumber(const FWDragScrapList& scraps, uint32_t flavor) {
  const void* data = nullptr;
  int32_t size = 0;
  scraps.FindFlavor(flavor)->GetData(&data, &size);
  return *static_cast<const int32_t*>(data);
}

struct LoggedReceiver : FWDragReceiver {
  LoggedReceiver(Log& log, const std::string& name, FWWindow* window, const FWRect& rect)
      : log(log), name(name) {
    RegisterDragReceiver(this, window, rect);
  }
  void Note(const char* what, const FWPoint& point) {
    const std::string line = name + what + std::to_string(point.h) + "," + std::to_string(point.v);
    if (log.empty() || log.back() != line) log.push_back(line);  // a resting drag tells again
  }
  void DragEnter(const FWPoint& point, const FWDragScrapList& /*scraps*/) override { Note(" enter ", point); }
  void DragWithin(const FWPoint& point, const FWDragScrapList& /*scraps*/) override {
    Note(" within ", point);
  }
  void DragLeave(const FWPoint& point, const FWDragScrapList& /*scraps*/) override {
    Note(" leave ", point);
    if (leavesForGood) UnregisterDragReceiver(this);
  }
  void Drop(const FWDragScrapList& scraps) override {
    log.push_back(name + " gets " + std::to_string(ReadNumber(scraps, kColorFlavor)));
  }

  Log& log;
  const std::string name;
  bool leavesForGood = false;
};

// Drags when it is pressed.
struct SourceWindow : FWWindow {
  explicit SourceWindow(const FWRect& rect) : FWWindow(kOrdinary) {
    CreateInRect(nullptr, rect);
    Show();
    scraps.AddScrap(std::make_unique<NumberScrap>(kColorFlavor, 1));
    scraps.AddScrap(std::make_unique<NumberScrap>(kColorFlavor, 2));
  }
  bool DoMouseDown(FWEvent& event) override {
    result = StartDrag(event, this, scraps);
    return true;
  }
  FWDragScrapList scraps;
  int32_t result = -1;
};

struct DragAndDrop : testing::Test {
  test_support::ScriptedApplication app;
  desktop::ScriptedSide& person = *app.side;
  Log log;
  SourceWindow window{FWRect(0, 0, 406, 228)};  // its content begins at 3, 25
  LoggedReceiver left{log, "left", &window, FWRect(100, 0, 200, 100)};
  LoggedReceiver right{log, "right", &window, FWRect(200, 0, 300, 100)};
};

TEST_F(DragAndDrop, ReceiversFollowTheMouse) {
  person.Press({13, 35}).Move({113, 35}).Move({123, 35}).KeyDown(desktop::keys::kEscape);
  person.KeyUp(desktop::keys::kEscape).Move({213, 35}).Release();
  app.Run();
  EXPECT_EQ(log, (Log{"left enter 110,10", "left within 120,10", "left leave 210,10", "right enter 210,10",
                      "right gets 2"}));
  EXPECT_EQ(window.result, 2);
}

TEST_F(DragAndDrop, ReceiversAreLeftForTheGroundOfTheFrame) {
  person.Press({13, 35}).Move({113, 35}).Move({500, 400}).Release();
  app.Run();
  EXPECT_EQ(log, (Log{"left enter 110,10", "left leave 497,375"}));
}

TEST_F(DragAndDrop, WhatThePersonAsksForMeanwhileComesAfterwards) {
  person.Press({13, 35}).Move({113, 35}).ClickCloseBox().Move({123, 35}).Then([this] {
    EXPECT_FALSE(FWEventManager::Instance().QuitRequested());
    log.clear();
  });
  person.Release();
  app.Run();
  EXPECT_EQ(log, Log{"left gets 2"});
  EXPECT_TRUE(FWEventManager::Instance().QuitRequested());
}

TEST_F(DragAndDrop, SharesTheClipboardMeanwhile) {
  FWClipboard::Get().PutData(std::make_unique<FWClipboardText>("ours"));
  person.Press({13, 35}).Move({113, 35}).UseOtherProgram([this] {
    EXPECT_EQ(person.clipboardText, "ours");
    person.clipboardText = "theirs";
  });
  person.Release();
  app.Run();
  const auto* text = static_cast<const FWClipboardText*>(FWClipboard::Get().GetData(typeid(FWClipboardText)));
  EXPECT_EQ(text->GetText().View(), "theirs");
}

TEST_F(DragAndDrop, OneThatLeavesWhileItIsToldIsNotCalledAgain) {
  left.leavesForGood = true;
  person.Press({13, 35}).Move({113, 35}).Move({213, 35}).Move({113, 35}).Release();
  app.Run();
  EXPECT_EQ(log, (Log{"left enter 110,10", "left leave 210,10", "right enter 210,10", "right leave 110,10"}));
}

}  // namespace
