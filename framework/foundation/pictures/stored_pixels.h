#pragma once

#include <algorithm>
#include <bit>

#include "common/pict_pixels.h"
#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/streams/stream.h"

// What the readers of stored pictures share. They throw FWReadFailedException for damaged ones.

inline void CheckStored(bool isSound) {
  if (!isSound) throw FWReadFailedException();
}

// Gives the picture its size. A few bytes may ask for a large one, so callers who know better set the limit.
void SetStoredBounds(ImageBuffer& image, const FWRect& bounds, uint64_t mostPixels = 1 << 26);

inline uint32_t PixelOf(PictColor color, uint8_t alpha) {
  return std::bit_cast<uint32_t>(FWColor(alpha, color.red, color.green, color.blue));
}

// ---- Pixel maps ----

inline FWRect BoundsOf(const Rect16& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

// The header behind the address. Only in pictures may it be the short one of a bitmap.
void ReadPixelMap(ByteReader& in, PictPixelMap& map, bool mayBeBitmap = false);

// Entries lie in the table by their numbers, or in the order in which they come.
enum class ColorOrder { byNumber, asStored };
void ReadColorTable(ByteReader& in, ColorOrder order, PictPixelMap& map);
void SkipColorTable(ByteReader& in);

// Draws as many rows as asked for, from that place in the image on, and passes over the others. All pixels
// become opaque, unless the map says otherwise.
void DrawPixelMap(const PictPixelMap& map, ByteReader& in, ImageBuffer& image, int32_t left = 0,
                  int32_t top = 0, int32_t rowCount = INT32_MAX);

// Rows of bits that are 0 where the image is transparent.
void ApplyMask(Bytes mask, size_t rowBytes, ImageBuffer& image);

// ---- Runs ----

// Packets of a header and one unit that stands for header + 1 pixels, or, with a header from 128 on, of
// header - 127 single ones. They fill the picture from top to bottom.
template <size_t unitSize, class PixelOfUnit>
void ReadRuns(Bytes data, const FWRect& bounds, ImageBuffer& image, PixelOfUnit pixelOf) {
  SetStoredBounds(image, bounds, data.size() / (1 + unitSize) * 128);
  ByteReader in(data);
  std::span left(image.Row<uint32_t>(0), size_t(image.HasBitmap() ? bounds.Width() * bounds.Height() : 0));
  while (!left.empty()) {
    const auto header = in.Read<uint8_t>();
    const bool isRun = header < 128;
    const size_t count = std::min<size_t>(header % 128 + 1, left.size());
    const Bytes units = in.Take((isRun ? 1 : count) * unitSize);
    CheckStored(!in.HasFailed());
    if (isRun) std::ranges::fill(left.first(count), pixelOf(units.data()));
    for (size_t i = 0; i < count && !isRun; ++i) left[i] = pixelOf(&units[i * unitSize]);
    left = left.subspan(count);
  }
}
