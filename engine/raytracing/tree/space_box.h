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
  Point Size() const { return {maximum.x - minimum.x, maximum.y - minimum.y, maximum.z - minimum.z}; }

  void Grow(const Point& margin) {
    for (const auto axis : kCoordinates) {
      minimum.*axis -= margin.*axis;
      maximum.*axis += margin.*axis;
    }
  }
  void Include(const SpaceBox& box) {
    for (const auto axis : kCoordinates) {
      minimum.*axis = std::min(minimum.*axis, box.minimum.*axis);
      maximum.*axis = std::max(maximum.*axis, box.maximum.*axis);
    }
  }
  void Include(const Point& point) { Include(SpaceBox{point, point}); }
};

}  // namespace engine
