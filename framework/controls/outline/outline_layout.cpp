#include "framework/controls/outline/outline_layout.h"

#include <algorithm>

static constexpr int32_t kScrollerWidth = 10, kGapAboveRows = 3, kNumberWidth = 18, kColumnWidth = 14,
                         kTriangleWidth = 16, kLevelWidth = 12;

// ---- The parts of the view ----

FWRect OutlineLayout::GetContents() const {
  FWRect area = bounds;
  area.Expand(-2);
  if (showsHScroller) area.bottom -= kScrollerWidth;
  if (!showsVScroller) return area;
  if (HasFlag(kOutlineVScrollerLeft)) {
    area.left += kScrollerWidth;
  } else {
    area.right -= kScrollerWidth;
  }
  return area;
}

FWRect OutlineLayout::GetHScroller() const {
  FWRect rect = bounds;
  rect.Expand(-1);
  rect.top = int16_t(rect.bottom - kScrollerWidth - 1);
  return rect;
}

FWRect OutlineLayout::GetVScroller() const {
  FWRect rect = bounds;
  rect.Expand(-1);
  if (showsHScroller) rect.bottom -= kScrollerWidth;
  if (HasFlag(kOutlineVScrollerLeft)) {
    rect.right = int16_t(rect.left + kScrollerWidth + 1);
  } else {
    rect.left = int16_t(rect.right - kScrollerWidth - 1);
  }
  return rect;
}

// ---- Rows ----

int32_t OutlineLayout::GetFirstRow() const { return (scrolledV - kGapAboveRows) / GetPitch(); }

int32_t OutlineLayout::CountVisibleRows() const {
  return std::max(GetContents().Height() / GetPitch() + 2, 0);
}

int32_t OutlineLayout::GetTop(int32_t row) const {
  return bounds.top + kGapAboveRows + (GetFirstRow() + row) * GetPitch() - scrolledV;
}

FWRect OutlineLayout::GetBand(int32_t row) const {
  const FWRect area = GetContents();
  return FWRect(area.left, GetTop(row) - 1, area.right, GetTop(row) + GetPitch());
}

// ---- Columns ----

int32_t OutlineLayout::GetColumnLeft(int32_t column) const {
  const bool isBehindScroller = showsVScroller && HasFlag(kOutlineVScrollerLeft);
  int32_t left = bounds.left + (isBehindScroller ? kScrollerWidth : 1) - scrolledH;
  if (!HasFlag(kOutlineHideNumbers)) left += kNumberWidth;
  for (int32_t before = 1; before < column; ++before) left += ShowsColumn(before) ? kColumnWidth : 0;
  return left;
}

int32_t OutlineLayout::GetTreeLeft() const {
  return GetColumnLeft(4) + (HasFlag(kOutlineNoTriangles) ? 0 : kTriangleWidth);
}

// ---- What is in a row ----

int32_t OutlineLayout::GetMarkBottom(int32_t row) const {
  return GetTop(row) + GetUsedHeight() - (IsCompact() ? 0 : (rowHeight - 12) / 2);
}

FWRect OutlineLayout::GetFlag(int32_t row, int32_t column) const {
  const int32_t left = GetColumnLeft(column), bottom = GetMarkBottom(row);
  return FWRect(left + 2, bottom - 11, left + 13, bottom);
}

FWRect OutlineLayout::GetTriangle(int32_t row) const {
  const int32_t left = GetColumnLeft(4), bottom = GetMarkBottom(row);
  return FWRect(left + 4, bottom - 12, left + 16, bottom);
}

FWRect OutlineLayout::GetLines(int32_t row, int32_t level) const {
  const int32_t top = GetTop(row), left = GetTreeLeft() + kLevelWidth * level;
  if (IsCompact()) return FWRect(left + 10, top, left + 22, top + 12);
  return FWRect(left + 12, top, left + iconWidth - 2, top + rowHeight);
}

FWRect OutlineLayout::GetIcon(int32_t row, int32_t depth) const {
  if (IsCompact()) return {};
  const int32_t top = GetTop(row), left = GetTreeLeft() + kLevelWidth * depth + 6;
  return FWRect(left, top, left + iconWidth, top + rowHeight);
}

FWPoint OutlineLayout::GetNameBaseline(int32_t row, int32_t depth) const {
  const int32_t left = GetTreeLeft() + kLevelWidth * depth + 9 + (IsCompact() ? 0 : iconWidth);
  const int32_t room = IsCompact() ? 3 : (rowHeight - 8) / 2;
  FWPoint start;
  start.Set(left, GetTop(row) + GetUsedHeight() - room);
  return start;
}
