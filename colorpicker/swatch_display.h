#pragma once

#include "colorpicker/swatch_page.h"
#include "framework/application/events/input.h"
#include "framework/controls/scroller.h"

// The colours of a swatch, 14 in a row, with an empty cell behind the last one. A click picks a colour, or
// adds one there; a click with the right button removes one.
class CSwatchDisplay : public FWView {
 public:
  explicit CSwatchDisplay(SwatchPicker& page) : page(page) {}
  ~CSwatchDisplay() override;
  void Init(FWWindow* window, const FWRect& rect, CSwatch* newSwatch);
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  bool DoContextClick(FWEvent& event) override;
  bool MouseWithin() override;
  bool ControlChanged(FWView* view, int32_t phase) override;  // of its scroller

  Scroller* GetScroller() const { return scroller; }
  void SetSwatch(CSwatch* newSwatch);
  void AddColor();  // the page's one
  void RemoveColor(int32_t index);

 private:
  static constexpr int32_t kOutside = -1, kEmptyCell = -2;
  int32_t HitTest(FWPoint point) const;  // in the window; the index of a colour, or one of those
  void Refresh();
  void PickColors(int32_t index, const FWPoint& start);
  void DrawRow(FWDrawContext& context, int32_t row) const;

  SwatchPicker& page;
  CSwatch* swatch = nullptr;
  Scroller* scroller = nullptr;  // owned by the window, as the display itself
  int32_t firstRow = 0;
  int64_t contextClickEnd = 0;  // ticks; a double click before belongs to the right button
  const FWCursorHandle pickCursor = FWLoadColorCursor(11001);
  const FWCursorHandle addCursor = FWLoadColorCursor(11002);
  const FWCursorHandle deleteCursor = FWLoadColorCursor(11003);
};
