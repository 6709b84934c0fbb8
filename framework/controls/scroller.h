#pragma once

#include <functional>

#include "framework/application/views/view.h"

// A scroll bar without arrows, along the longer side of its bounds.
class Scroller : public FWView {
 public:
  static constexpr const char* kClassName = "Scroller";
  using Moved = std::function<void(Scroller& scroller, int32_t delta)>;

  void Init(FWWindow* window, const FWRect& rect);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override {
    TrackThumb(event.localPoint);
    return true;
  }
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetRange(int32_t newVisible, int32_t newTotal);
  void SetTotal(int32_t newTotal);  // a tenth of it can be seen
  int32_t GetValue() const { return value; }
  void SetValue(int32_t newValue) { value = newValue; }  // takes any, and does not draw
  int32_t GetMax() const { return max; }                 // total - visible, or 0
  FWRect GetThumbRect() const;

  // Follows the mouse, from a point in the window, until the button is up. With a callback, nobody else is
  // told.
  void TrackThumb(const FWPoint& start, const Moved& moved = nullptr);

 private:
  bool IsVertical() const { return GetBounds().Height() > GetBounds().Width(); }
  void CalcThumb();
  int64_t ValueOf(int32_t distance) const;
  bool MoveTo(int64_t newValue);  // whether that changed it, as in the next one
  bool JumpTo(int32_t place);     // along the track
  void DrawGrip(FWDrawContext& context, const FWRect& thumb) const;

  int32_t visible = 0, total = 0;
  int32_t value = 0, max = 0;
  int32_t lastDelta = 0;
  int32_t thumbLength = 0, freeLength = 0;  // pixels; the rest of the track
};
