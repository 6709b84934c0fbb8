#include <algorithm>
#include <cmath>

#include "pellix/host/curves/curves.h"

static constexpr float kLeast = 0.001f;

float Graph::Evaluate(float x) const {
  const auto next = std::ranges::find_if(keys, [x](const ZqGraphPoint& point) { return x <= point.x; });
  const auto index = size_t(next - keys.begin());
  if (index > 0 && index < keys.size()) return Between(index, x);

  const bool isBefore = index == 0;
  const float end = (isBefore ? keys.front() : keys.back()).y;
  if (mode == kZqSmooth) return end;
  return end + SlopeBefore(isBefore ? 1 : keys.size() - 1) * (x - (isBefore ? 0 : 1));
}

float Graph::Between(size_t index, float x) const {
  const auto [a, ya, aFlags] = keys[index - 1];
  const auto [b, yb, bFlags] = keys[index];
  const float width = b - a;
  const bool isSpline = mode >= kZqSpline;
  if (isSpline && x == a) return ya;
  if (isSpline && x == b) return yb;
  if (width < kLeast) return (ya + yb) / 2;
  if (mode <= kZqLinear) return ya * (b - x) / width + yb * (x - a) / width;

  const float t = (x - a) / width, share = (3 - 2 * t) * t * t;
  if (!isSpline) return ya * (1 - share) + yb * share;
  const float fromA = ya + SlopeAt(index - 1) * (x - a), fromB = yb - SlopeAt(index) * (b - x);
  return std::clamp(fromA * (1 - share) + fromB * share, 0.0f, 1.0f);
}

float Graph::SlopeBefore(size_t index) const {
  const ZqGraphPoint &from = keys[index - 1], &to = keys[index];
  const float width = to.x - from.x;
  return (to.y - from.y) / (std::fabs(width) < kLeast ? std::copysign(kLeast, width) : width);
}

float Graph::SlopeAt(size_t index) const {
  if (index == 0) return SlopeBefore(1);
  if (index + 1 == keys.size()) return SlopeBefore(index);
  return (SlopeBefore(index) + SlopeBefore(index + 1)) / 2;
}
