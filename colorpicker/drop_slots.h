#pragma once

#include <optional>
#include <span>
#include <vector>

#include "framework/foundation/pictures/geometry.h"

// Where a page that is dragged would go: between which of the open ones, and whether these then stand in a
// column or in a row.
struct PickerDropSlot {
  int32_t index = 0;
  bool makesColumn = false;
  FWRect mark;  // the bar that shows it
  bool operator==(const PickerDropSlot&) const = default;
};

// The frames are those of the open pages. None for a place above them.
std::optional<PickerDropSlot> FindDropSlot(const FWPoint& point, std::span<const FWRect> frames, bool isRow,
                                           int32_t pagesTop);
