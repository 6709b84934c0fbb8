#include <algorithm>
#include <cmath>

#include "pellix/host/curves/curves.h"

static constexpr float kLeast = 0.001f;

// How much the key counts at x: 1 beyond the ends, else less with the distance.
static float WeightOf(const std::vector<ZqGradientKey>& keys, size_t index, float x, float reach) {
  const bool isFirst = index == 0, isLast = index + 1 == keys.size();
  const float offset = x - keys[index].position;
  if ((isFirst && offset <= 0) || (isLast && offset >= 0)) return 1;

  const bool looksAhead = isFirst || (!isLast && offset >= 0);
  const float span = std::fabs(keys[looksAhead ? index + 1 : index - 1].position - keys[index].position);
  const float distance = std::max(std::fabs(offset), kLeast), end = span * reach;
  if (distance >= end) return 0;
  const float share = std::max(1 - distance / end, kLeast);
  return (3 - 2 * share) * share * share;
}

void Gradient::Evaluate(float x, float (&color)[4]) const {
  const float reach = spread < 1 ? spread * 0.48f + 0.52f : spread;
  float sum = 0;
  std::ranges::fill(color, 0.0f);
  for (size_t index = 0; index < keys.size(); ++index) {
    const float weight = WeightOf(keys, index, x, reach);
    if (weight == 0) continue;
    for (int i = 0; i < 4; ++i) {
      color[i] = (weight * keys[index].color[i] + sum * color[i]) / (weight + sum);
    }
    sum += weight;
  }
  for (int i = 0; i < 4; ++i) color[i] = std::clamp(i == 0 ? color[i] : color[i] * intensity, 0.0f, 1.0f);
}
