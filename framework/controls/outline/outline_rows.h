#pragma once

#include <string>

#include "framework/application/views/viewable_node.h"

// One row of an outline: an item, and the lines that lead to it.
struct OutlineRow {
  static constexpr int32_t kMostLines = 99;

  FWViewableNode* item = nullptr;  // null behind the last one
  int32_t depth = 0;
  // For each level: 'I' a line passes, ' ' none, 'T' it branches off to the item, 'L' the last one does.
  std::string lines;

  // Where it is, and how its name looks there.
  FWRect icon, name;
  FWPoint nameBaseline;
  FWTextStyle nameStyle;

  OutlineRow() = default;
  OutlineRow(FWViewableNode* item, int32_t depth);
  bool IsSelected() const { return item && item->IsSelected(); }
};

// As if the items were rows of text, without those inside collapsed ones.
OutlineRow NextOutlineRow(const OutlineRow& row);  // without an item at the end
OutlineRow PreviousOutlineRow(const OutlineRow& row, const FWViewableNode* firstRoot);
