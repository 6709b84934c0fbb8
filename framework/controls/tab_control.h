#pragma once

#include <span>
#include <vector>

#include "framework/application/views/container_views.h"
#include "framework/application/windows/drag_and_drop.h"

// Pages with tabs, at the top or down the left side. What is dragged over a tab brings its page to the front.
class TabControl : public FWNamedView<TabControl, FWBranchingControl>, public FWDragReceiver {
 public:
  static constexpr const char* kClassName = "TabControl";
  static constexpr int32_t kClassIcon = 2013;

  void Init(FWWindow* window, const FWRect& rect, std::span<const std::string_view> titles);
  void SetBounds(const FWRect& rect) override;  // wide enough for all tabs
  void VisibilityChanged() override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void DragEnter(const FWPoint& point, const FWDragScrapList& scraps) override { DragWithin(point, scraps); }
  void DragWithin(const FWPoint& point, const FWDragScrapList& /*scraps*/) override { SwitchTo(point); }

  void SetTabsOnTop(bool flag);
  int32_t GetActiveTab() const { return GetCurrentIndex(); }  // -1 for none
  static int32_t GGetActiveTab(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  struct Tab {
    FWShortText<31> title;
    FWRect rect;
    FWPoint labelLocation;  // the start of its baseline
    int32_t labelWidth = 0;
  };
  int32_t PlaceTabs();                          // answers the width they need
  int32_t FindTab(const FWPoint& point) const;  // -1 where there is none
  bool SwitchTo(FWPoint point);                 // in the window; false where there is no other tab
  void UpdateDropArea();
  void DrawPanel(FWDrawContext& context) const;
  void DrawTab(FWDrawContext& context, int32_t index) const;

  std::vector<Tab> tabs;
  FWRect panel;
  bool tabsOnTop = true;
  bool holdsLayout = true;  // the next change of bounds leaves the pages as they are
  bool storedFlag = false;  // layouts have it
};
