#pragma once

#include <functional>

#include "framework/foundation/pictures/geometry.h"

class FWOutlineView;
class FWViewableNode;

// The columns have their numbers.
enum OutlinePart : int32_t {
  kOutlinePartNumber,
  kOutlinePartColumn1,
  kOutlinePartColumn2,
  kOutlinePartColumn3,
  kOutlinePartTriangle,
  kOutlinePartIcon,
  kOutlinePartName,
  kOutlinePartBeyond,  // right of the name, or below the last row
  kOutlinePartNone,
};

// What a person does to the rows of an outline while the button is down. Whoever is told of it meanwhile may
// remove items, or close the window.
class OutlineMouse {
 public:
  explicit OutlineMouse(FWOutlineView& outline) : outline(outline) {}

  void Click(const FWPoint& point, int32_t modifiers);
  void HandScroll(FWPoint last);  // the contents stick to the hand

  using IsGone = std::function<bool(const FWViewableNode* item)>;
  void Forget(const IsGone& isGone);

  // For whoever follows the mouse as well.
  struct Hit {
    OutlinePart part = kOutlinePartNone;
    int32_t row = -1;  // that can be seen, perhaps without an item; -1 outside of all
  };
  Hit HitTest(const FWPoint& point) const;
  bool WaitForDrag(FWPoint start) const;  // false when the button is released before the mouse moves
  using Follow = std::function<void(const FWPoint& mouse, const FWPoint& scrolled)>;
  void FollowMouse(FWPoint last, const Follow& follow) const;  // at the edges the view scrolls

 private:
  FWPoint AutoScroll(const FWPoint& point) const;  // how far it went
  void ClickItem(FWViewableNode* item, const FWPoint& point, int32_t modifiers);
  void TrackMarquee(const FWPoint& start);
  void TrackColumn(FWViewableNode* item, int32_t column, int32_t modifiers);
  bool ClickColumn(FWViewableNode* item, int32_t column, int32_t modifiers);
  void MoveMark(FWViewableNode* item);
  void DrawTriangle(int32_t row, int32_t image) const;
  bool TrackTriangle(int32_t row);
  void ToggleExpand(int32_t row, int32_t modifiers);

  FWOutlineView& outline;
  FWViewableNode* clickedItem = nullptr;        // by the click that is going on
  const FWViewableNode* lastClicked = nullptr;  // for double clicks
  int64_t lastClick = 0;                        // ticks
};
