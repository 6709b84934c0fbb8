#pragma once

#include <cstdint>

#include "framework/foundation/pictures/geometry.h"

enum OutlineFlags : uint32_t {
  kOutlineCompactRows = 0x1,  // low ones without icons
  kOutlineNoTreeLines = 0x2,
  kOutlineNoTriangles = 0x4,
  kOutlineHideColumn3 = 0x8,
  kOutlineHideColumn2 = 0x10,
  kOutlineHideColumn1 = 0x20,
  kOutlineHideNumbers = 0x40,
  kOutlineNoSeparators = 0x80,
  kOutlineNoVScroller = 0x100,
  kOutlineNoHScroller = 0x200,
  kOutlineVScrollerLeft = 0x400,
  kOutlineNoMarquee = 0x800,
  kOutlineNoDragReorder = 0x1000,
  kOutlineNoHelpKey = 0x4000,
  kOutlineSingleSelection = 0x10000,
  kOutlineNoRename = 0x20000,
};

// Where everything lies in an outline. Rows are counted from the first one that can be seen.
struct OutlineLayout {
  FWRect bounds;
  uint32_t flags = 0;
  int32_t rowHeight = 16, iconWidth = 16;
  bool showsHScroller = false, showsVScroller = false;
  int32_t scrolledH = 0, scrolledV = 0;

  bool HasFlag(OutlineFlags flag) const { return flags & flag; }
  bool IsCompact() const { return HasFlag(kOutlineCompactRows); }
  bool ShowsColumn(int32_t column) const { return !(flags & kOutlineHideColumn1 >> (column - 1)); }

  FWRect GetContents() const;  // the area of the rows
  FWRect GetHScroller() const;
  FWRect GetVScroller() const;

  int32_t GetPitch() const { return GetUsedHeight() + 3; }
  int32_t GetPage() const { return GetContents().Height() - GetUsedHeight(); }
  int32_t GetFirstRow() const;       // among all
  int32_t CountVisibleRows() const;  // with two that may be cut
  int32_t GetRowAt(int32_t v) const { return (v - GetTop(0)) / GetPitch(); }
  int32_t GetTop(int32_t row) const;
  int32_t GetSeparator(int32_t row) const { return GetTop(row) + GetUsedHeight() + 1; }
  FWRect GetBand(int32_t row) const;  // with what reaches out of it, in low rows

  int32_t GetColumnLeft(int32_t column) const;  // of flags; 4 for what is behind them
  FWRect GetFlag(int32_t row, int32_t column) const;
  FWRect GetTriangle(int32_t row) const;
  FWRect GetLines(int32_t row, int32_t level) const;
  FWRect GetIcon(int32_t row, int32_t depth) const;  // empty in low rows
  FWPoint GetNameBaseline(int32_t row, int32_t depth) const;

 private:
  int32_t GetUsedHeight() const { return IsCompact() ? 12 : rowHeight; }
  int32_t GetTreeLeft() const;               // behind the triangles
  int32_t GetMarkBottom(int32_t row) const;  // of flags and triangles
};
