#pragma once

#include <span>

#include "engine/media/picture_info.h"
#include "engine/runtime/math_types.h"

namespace engine {

// Where the images of a PICT file are put together. Without pixels it only finds out about their alpha.
class PictCanvas {
 public:
  // The frame lies in the picture's own units, of which there may be more than pixels.
  PictCanvas(const PictureInfo& size, const Rect& frame, uint8_t* pixels);

  bool IsLooking() const { return pixels == nullptr; }
  bool HasAlpha() const { return hasAlpha; }

  void SetClip(const Rect& area) { clip = PixelsOf(area); }

  // A row of an image whose source rectangle is drawn into the target, larger or smaller where they differ.
  // False when a picture of that size can't need so much drawing.
  bool DrawRow(const Rect& source, const Rect& target, int32_t row, std::span<const ColorARGB> colors);

  void MakeOpaque();

 private:
  Rect PixelsOf(const Rect& area) const;

  const PictureInfo& info;
  Rect frame, clip;
  ColorARGB* pixels;
  int64_t workLeft;
  bool hasAlpha = false;
};

}  // namespace engine
