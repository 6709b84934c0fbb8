#include "framework/foundation/pictures/image_buffer.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <new>
#include <vector>

#include "framework/foundation/pictures/pixel_math.h"
#include "framework/foundation/text/exceptions.h"

// ---- Pixels ----

ImageBuffer::ImageBuffer(const FWRect& bounds, int32_t depth) : bounds(bounds), depth(depth) {
  EnsureBitmap();
}

void ImageBuffer::EnsureBitmap() {
  if (HasBitmap() || bounds.IsEmpty() || (depth != 1 && depth != 8 && depth != 32)) return;
  rowBytes = (GetWidth() * depth + 31) / 32 * 4;
  const int64_t size = int64_t(rowBytes) * GetHeight();
  if (size <= std::numeric_limits<int32_t>::max()) pixels.reset(new (std::nothrow) uint8_t[size]());
}

void ImageBuffer::SetBounds(const FWRect& newBounds) {
  bounds = newBounds;
  ReleaseBitmap();
  EnsureBitmap();
  if (!mask) return;
  mask.reset();
  MakeAlphaMask();
}

void ImageBuffer::Fill(const FWColor& color) {
  if (!HasBitmap()) return;
  for (int32_t y = 0; y < GetHeight(); ++y) {
    if (depth == 32) std::fill_n(Row<uint32_t>(y), GetWidth(), std::bit_cast<uint32_t>(color));
    if (depth == 8) std::memset(Row<uint8_t>(y), color.alpha, size_t(GetWidth()));
  }
}

void ImageBuffer::Tint(const FWFloatColor& color) {
  if (!HasBitmap()) return;
  if (depth == 8) FWReportAssertion("Not implemented", "ImageBuffer", 203);
  if (depth != 32) return;
  const uint32_t opaque = std::bit_cast<uint32_t>(FWColor(color)) | kAlphaBits;
  for (int32_t y = 0; y < GetHeight(); ++y) {
    uint32_t* row = Row<uint32_t>(y);
    std::replace_if(
        row, row + GetWidth(), [](uint32_t pixel) { return pixel >= kAlphaBits; }, opaque);
  }
}

bool ImageBuffer::IsOpaque() const {
  if (!HasBitmap()) return false;
  for (int32_t y = 0; depth == 32 && y < GetHeight(); ++y) {
    const uint32_t* row = Row<uint32_t>(y);
    if (!std::all_of(row, row + GetWidth(), [](uint32_t pixel) { return pixel >= kAlphaBits; })) return false;
  }
  return true;
}

void ImageBuffer::GetPixelColor(const FWPoint& point, FWFloatColor& out) const {
  if (!HasBitmap()) return;
  if (depth == 8) FWReportAssertion("Not implemented", "ImageBuffer", 237);
  if (depth != 32 || point.h < 0 || point.h >= GetWidth() || point.v < 0 || point.v >= GetHeight()) return;
  const auto color = std::bit_cast<FWColor>(Row<uint32_t>(point.v)[point.h]);
  out = {color.alpha / 255.0f, color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f};
}

void ImageBuffer::CopyPixels(const ImageBuffer& source) {
  if (!HasBitmap() || !source.HasBitmap()) return;
  bool fits = true;
  const auto check = [&fits](bool holds, int line) {
    if (!holds) FWReportAssertion("", "ImageBuffer", line);
    fits = fits && holds;
  };
  check(depth == 32, 274);
  check(source.depth == 32, 275);
  check(source.GetWidth() == GetWidth(), 276);
  check(source.GetHeight() == GetHeight(), 277);
  if (fits) std::memmove(pixels.get(), source.pixels.get(), size_t(rowBytes) * size_t(GetHeight()));
}

// ---- Masks ----

void ImageBuffer::MakeAlphaMask() {
  if (!HasBitmap() || IsOpaque()) return;
  auto newMask = std::make_unique<ImageBuffer>(bounds, 1);
  if (!newMask->HasBitmap()) return;
  for (int32_t y = 0; y < GetHeight(); ++y) {
    uint32_t* row = Row<uint32_t>(y);
    uint8_t* bits = newMask->Row<uint8_t>(y);
    for (int32_t x = 0; x < GetWidth(); ++x) {
      if (row[x] & kAlphaBits) continue;
      row[x] = 0;
      SetPixelBit(bits, x, true);
    }
  }
  mask = std::move(newMask);
}

void ImageBuffer::CopyMaskFrom(const ImageBuffer& other) {
  if (!HasBitmap() || !other.HasBitmap()) return;
  std::unique_ptr<ImageBuffer> newMask;
  if (other.mask) {
    newMask = std::make_unique<ImageBuffer>(bounds, 1);
    if (!newMask->HasBitmap()) return;
    newMask->CopyStretched(*other.mask);
  }
  mask = std::move(newMask);
}

void ImageBuffer::CopyStretched(const ImageBuffer& source) {
  if (!HasBitmap() || !source.HasBitmap() || depth != source.depth) return;

  // The source pixel in which the middle of this one lies.
  const auto nearest = [](int32_t at, int32_t size, int32_t sourceSize) {
    return int32_t((2 * int64_t(at) + 1) * sourceSize / (2 * int64_t(size)));
  };
  auto columns = std::vector<int32_t>(size_t(GetWidth()));
  for (int32_t x = 0; x < GetWidth(); ++x) columns[size_t(x)] = nearest(x, GetWidth(), source.GetWidth());

  for (int32_t y = 0; y < GetHeight(); ++y) {
    const int32_t sourceY = nearest(y, GetHeight(), source.GetHeight());
    const uint8_t* hidden = source.mask ? source.mask->Row<uint8_t>(sourceY) : nullptr;
    for (int32_t x = 0; x < GetWidth(); ++x) {
      const int32_t sourceX = columns[size_t(x)];
      if (hidden && GetPixelBit(hidden, sourceX)) continue;
      if (depth == 32) Row<uint32_t>(y)[x] = source.Row<uint32_t>(sourceY)[sourceX];
      if (depth == 8) Row<uint8_t>(y)[x] = source.Row<uint8_t>(sourceY)[sourceX];
      if (depth == 1) SetPixelBit(Row<uint8_t>(y), x, GetPixelBit(source.Row<uint8_t>(sourceY), sourceX));
    }
  }
}
