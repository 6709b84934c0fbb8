#include "framework/controls/outline/outline_rows.h"

#include <algorithm>

OutlineRow::OutlineRow(FWViewableNode* item, int32_t depth)
    : item(item), depth(depth), lines(size_t(std::clamp(depth, 0, kMostLines)), ' ') {
  const FWViewableNode* node = item;
  for (int32_t level = depth; node && level-- > 0; node = node->Parent()) {
    if (level >= kMostLines) continue;
    const bool isLast = !node->NextPeer();
    const bool leadsToItem = node == item;
    lines[size_t(level)] = leadsToItem ? (isLast ? 'L' : 'T') : (isLast ? ' ' : 'I');
  }
}

static FWViewableNode* ShownChild(const FWViewableNode& item) {
  return item.IsExpanded() ? item.FirstChild() : nullptr;
}

OutlineRow NextOutlineRow(const OutlineRow& row) {
  if (!row.item) return {};
  if (FWViewableNode* const child = ShownChild(*row.item)) return {child, row.depth + 1};
  int32_t depth = row.depth;
  for (const FWViewableNode* node = row.item; node && depth >= 0; node = node->Parent(), --depth) {
    if (FWViewableNode* const peer = node->NextPeer()) return {peer, depth};
  }
  return {};
}

OutlineRow PreviousOutlineRow(const OutlineRow& row, const FWViewableNode* firstRoot) {
  if (!row.item || row.item == firstRoot) return {};
  FWViewableNode* last = row.item->PreviousPeer();
  if (!last) return row.depth > 0 ? OutlineRow(row.item->Parent(), row.depth - 1) : OutlineRow();
  int32_t depth = row.depth;
  while (FWViewableNode* node = ShownChild(*last)) {
    while (FWViewableNode* const peer = node->NextPeer()) node = peer;
    last = node;
    ++depth;
  }
  return {last, depth};
}
