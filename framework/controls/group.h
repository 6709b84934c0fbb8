#pragma once

#include "framework/application/views/container_views.h"

// A frame around other views. It can have pages of them.
class Group : public FWNamedView<Group, FWBranchingControl> {
 public:
  static constexpr const char* kClassName = "Group";
  static constexpr int32_t kClassIcon = 2007;
  enum LabelPosition : int32_t { kTopLeft, kTopCenter, kTopRight, kBottomLeft, kBottomCenter, kBottomRight };
  enum Style : int32_t { kRaised, kSunken, kGroove, kRidge, kSunkenInFrame, kDrawnByWindow };

  void Init(FWWindow* window, const FWRect& rect, const char* newLabel, int32_t newPosition,
            int32_t newStyle);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& /*event*/) override {
    NotifyControlHit(this);
    return true;
  }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetTitle(std::string_view text);
  const FWString& GetTitle() const { return label; }
  int32_t GetStyle() const { return style; }

 private:
  bool HasEtchedFrame() const { return style == kGroove || style == kRidge; }  // with the label
  void PlaceLabel();
  void DrawEtchedFrame(FWDrawContext& context) const;

  int32_t position = kTopLeft;
  int32_t style = kRaised;
  FWRect content;    // where its pages are
  FWRect labelRect;  // erased behind the label
  FWRect frame;
  FWDynamicString label;
  FWPoint labelLocation;    // the start of its baseline
  bool holdsLayout = true;  // the next change of bounds leaves the pages as they are
};
