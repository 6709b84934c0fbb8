#pragma once

#include <algorithm>
#include <cstdint>

namespace desktop {

// Pixels, counted from the top left corner of the picture, window or screen that is meant.

struct Point {
  int32_t x = 0, y = 0;

  Point operator+(const Point& other) const { return {x + other.x, y + other.y}; }
  Point operator-(const Point& other) const { return {x - other.x, y - other.y}; }
  bool operator==(const Point&) const = default;
};

struct Rect {
  int32_t left = 0, top = 0, right = 0, bottom = 0;  // right and bottom are outside

  int32_t Width() const { return right - left; }
  int32_t Height() const { return bottom - top; }
  bool IsEmpty() const { return right <= left || bottom <= top; }
  bool operator==(const Rect&) const = default;

  Point TopLeft() const { return {left, top}; }
  Rect MovedBy(const Point& way) const { return {left + way.x, top + way.y, right + way.x, bottom + way.y}; }
  Rect GrownBy(int32_t distance) const {
    return {left - distance, top - distance, right + distance, bottom + distance};
  }
  bool Contains(const Point& point) const {
    return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
  }
  Rect CutTo(const Rect& other) const {
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  Rect JoinedWith(const Rect& other) const {  // the box around both; what is empty takes no part
    if (IsEmpty()) return other;
    if (other.IsEmpty()) return *this;
    return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
  }
};

}  // namespace desktop
