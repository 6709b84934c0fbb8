#pragma once

#include <algorithm>
#include <limits>

#include "engine/runtime/math_types.h"

namespace engine {

struct SpaceBox {
  static constexpr double kNowhere = std::numeric_limits<double>::infinity();
  Point minimum{kNowhere, kNowhere, kNowhere};
  Point maximum{-kNowhere, -kNowhere, -kNowhere};

  bool Holds(const Point& point) const {
    return point.x >= minimum.x && point.x <= maximum.x && point.y >= minimum.y && point.y <= maximum.y &&
           point.z >= minimum.z && point.z <= maximum.z;
  }
  bool Holds(const SpaceBox& box) const { return Holds(box.minimum) && Holds(box.maximum); }

  bool IsEmpty() const { return !(minimum.x <= maximum.x); }
  Point Middle() const {
    return {(minimum.x + maximum.x) / 2, (minimum.y + maximum.y) / 2, (minimum.z + maximum.z) / 2};
  }
  Point Size() const { return {maximum.x - minimum.x, maximum.y - minimum.y, maximum.z - minimum.z}; }

  void Grow(const Point& margin) {
    for (const auto axis : kCoordinates) {
      minimum.*axis -= margin.*axis;
      maximum.*axis += margin.*axis;
    }
  }
  void Include(const SpaceBox& box) {
    minimum = {std::min(minimum.x, box.minimum.x), std::min(minimum.y, box.minimum.y),
               std::min(minimum.z, box.minimum.z)};
    maximum = {std::max(maximum.x, box.maximum.x), std::max(maximum.y, box.maximum.y),
               std::max(maximum.z, box.maximum.z)};
  }
  void Include(const Point& point) { Include(SpaceBox{point, point}); }
};

}  // namespace engine
