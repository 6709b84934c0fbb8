#pragma once

#include <vector>

#include "framework/controls/outline/outline_mouse.h"

class FWDrawContext;

// Takes the selected items to another place among the others.
class OutlineRowDrag {
 public:
  OutlineRowDrag(FWOutlineView& outline, const OutlineMouse& mouse);
  bool Track(const FWPoint& start);  // until the button is up; whether they have moved

 private:
  using Items = std::vector<FWViewableNode*>;
  struct Place {
    FWViewableNode* target = nullptr;
    int32_t row = -1;
    bool isInto = false;
  };

  std::vector<FWRect> GetOutlines() const;  // of what is dragged
  Place FindPlace(const FWPoint& point) const;
  void DrawPlace(FWDrawContext& context, const Place& place) const;
  void MoveItems(FWViewableNode* target, bool isInto) const;

  FWOutlineView& outline;
  const OutlineMouse& mouse;
  const Items dragged;
};
