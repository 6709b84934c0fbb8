#pragma once

#include <compare>
#include <cstdlib>
#include <utility>
#include <vector>

#include "framework/desktop/painting.h"

namespace desktop {

// One colour, put into rows of a picture.
class Brush {
 public:
  Brush(const Canvas& canvas, const FWColor& color, Mix mix);

  const Rect& Area() const { return area; }  // all it can reach
  void Run(int32_t row, int32_t left, int32_t right) const;
  void Fill(const Rect& rect) const;

 private:
  ImageBuffer& picture;
  const Rect area;
  uint32_t kept = 0, flipped = 0;  // a new pixel is (old & kept) xor flipped
};

// Gathers what a shape covers, so that no pixel is inverted twice.
class Coverage {
 public:
  void Add(int32_t row, int32_t left, int32_t right) { runs.push_back({row, left, right}); }
  void Draw(const Brush& brush);

 private:
  struct Run {
    int32_t row, left, right;
    auto operator<=>(const Run&) const = default;
  };
  std::vector<Run> runs;
};

// Calls dot(x, y) for the pixels of a line but its last, leaving out steps that lie outside of the area. The
// way back covers the same pixels.
template <class Dot>
void WalkLine(const Point& from, const Point& to, const Rect& area, Dot dot) {
  const bool isSteep = std::abs(int64_t(to.y) - from.y) > std::abs(int64_t(to.x) - from.x);
  const auto turned = [isSteep](const Point& point) { return isSteep ? Point{point.y, point.x} : point; };
  Point start = turned(from), end = turned(to);
  if (start == end) return;
  const bool isBackwards = end.x < start.x;
  if (isBackwards) std::swap(start, end);
  const int32_t first = std::max(start.x + isBackwards, isSteep ? area.top : area.left);
  const int32_t behind = std::min(end.x + isBackwards, isSteep ? area.bottom : area.right);

  // The nearest pixel at each step; of two that are as near, the upper or left one:
  //   y = start.y + floor((2 * height * (x - start.x) + width - 1) / (2 * width))
  const int64_t width = int64_t(end.x) - start.x, height = int64_t(end.y) - start.y;
  int64_t rest = 2 * height * (int64_t(first) - start.x) + width - 1;
  const int64_t steps = (rest - (rest < 0 ? 2 * width - 1 : 0)) / (2 * width);
  rest -= steps * 2 * width;
  for (int32_t x = first, y = int32_t(start.y + steps); x < behind; ++x) {
    isSteep ? dot(y, x) : dot(x, y);
    rest += 2 * height;
    const int32_t step = (rest >= 2 * width) - (rest < 0);
    y += step;
    rest -= step * 2 * width;
  }
}

}  // namespace desktop
