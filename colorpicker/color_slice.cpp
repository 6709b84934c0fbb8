#include "colorpicker/color_slice.h"

#include <algorithm>

bool ColorSlice::Has(int32_t x, int32_t y) const {
  return painter && HasBitmap() && x >= 0 && x < GetWidth() && y >= 0 && y < GetHeight();
}

uint32_t ColorSlice::GetPixel(int32_t x, int32_t y) const {
  return Has(x, y) ? painter->PaintPixel(x, y, GetWidth() - 1, GetHeight() - 1) : 0;
}

void ColorSlice::Paint() {
  if (!painter || !HasBitmap()) return;
  for (int32_t y = 0; y < GetHeight(); ++y) {
    for (int32_t x = 0; x < GetWidth(); ++x) Row<uint32_t>(y)[x] = GetPixel(x, y);
  }
}

uint32_t HorizontalColorSlice::GetPixel(int32_t x, int32_t y) const {
  return Has(x, y) ? painter->PaintPixel(x, 0, GetWidth() - 1, 0) : 0;
}

void HorizontalColorSlice::Paint() {
  if (!painter || !HasBitmap()) return;
  uint32_t* const first = Row<uint32_t>(0);
  for (int32_t x = 0; x < GetWidth(); ++x) first[x] = GetPixel(x, 0);
  for (int32_t y = 1; y < GetHeight(); ++y) std::copy_n(first, GetWidth(), Row<uint32_t>(y));
}

uint32_t VerticalColorSlice::GetPixel(int32_t x, int32_t y) const {
  return Has(x, y) ? painter->PaintPixel(0, y, 0, GetHeight() - 1) : 0;
}

void VerticalColorSlice::Paint() {
  if (!painter || !HasBitmap()) return;
  for (int32_t y = 0; y < GetHeight(); ++y) std::fill_n(Row<uint32_t>(y), GetWidth(), GetPixel(0, y));
}
