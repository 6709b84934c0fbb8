#pragma once

#include <cstdint>

#include "engine/runtime/color_word.h"

// What the pixels of a frame with motion blur show, and how that moves. Shading fills it, and once the whole
// frame is there the blur is made of it.
namespace engine {

// Where the surface that a pixel shows was in the previous frame, in samples from where it is. The colour is
// another pixel's: see `MotionImage`.
struct MotionVector {
  uint32_t color = 0;
  float dx = 0, dy = 0;
  uint32_t colorBehind = 0;  // found out when the blur is drawn

  bool IsMoving() const { return dx != 0 || dy != 0; }

  // Nobody needs the way of a pixel that is smeared. Then its place holds what the smear has met: the mean
  // alpha of what moves there, 1 at least, and the share of light that comes from beside the picture.
  void KeepMet(float alpha, float fromOutside) { dx = alpha, dy = fromOutside; }
  float AlphaMet() const { return dx; }
  float CoverageFromOutside() const { return dy; }
};

// Movement is known in a margin of one pixel around the picture too, so that the one of pixel (x, y) lies at
// (x + 1, y + 1). The pixel's colour lies at (x, y).
struct MotionImage {
  MotionVector* pixels = nullptr;  // null in frames without blur
  int32_t width = 0;               // with the margin

  MotionVector* Row(int32_t row) const { return pixels + int64_t(row) * width; }
};
inline MotionImage motionImage;

}  // namespace engine
