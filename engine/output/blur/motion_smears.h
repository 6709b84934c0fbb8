#pragma once

#include "engine/output/blur/motion_blur.h"
#include "engine/runtime/random_numbers.h"

namespace engine {

// What smears find in a pixel: the alpha of a moving surface, 0 where there is none, or this.
inline constexpr uint16_t kStandsStill = 256;

// For each place of the motion image.
struct SmearImage {
  BlurredPixel* sums;
  uint16_t* contents;
};

// Spreads a moving pixel over all those that it passes, and notes what it has met there.
class Smearer {
 public:
  explicit Smearer(const SmearImage& image) : image(image) {}

  void SmearPixel(int32_t column, int32_t row);

 private:
  struct Path;
  struct Passed;
  void FollowPath(Path path, Passed& passed);

  const SmearImage image;
  RandomNumbers random;
};

}  // namespace engine
