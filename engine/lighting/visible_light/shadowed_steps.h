#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "engine/lighting/shadow_buffers/depth_blocks.h"
#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/lighting/visible_light/volume_geometry.h"
#include "engine/runtime/rounding.h"

namespace engine {

// Which steps on a way through a shadow buffer lie behind their texels. They are taken in stretches of one
// step for each lane. Most stretches are all light or all dark, which large blocks tell; of the other steps
// the small blocks know nearly all, and few need their texel. Places are worked out before blocks are
// asked, so that the processor can wait for several of these at once.
template <class Lanes>
class ShadowedSteps {
 public:
  ShadowedSteps(const ShadowSettingsRec& settings, const BufferPoint& from, const BufferPoint& to,
                const VolumeSteps& steps, int32_t count)
      : texels(settings),
        blocks(*settings.blocks),
        from(from),
        to(to),
        steps(steps),
        count(count),
        bias(settings.bias),
        lastColumn(float(settings.width - 1)),
        lastRow(float(settings.height - 1)),
        isPerspective(settings.isPerspective) {}

  int32_t Count() {
    int32_t shadowed = 0;
    for (int32_t start = 0; start < count; start += kRound * kStretch) shadowed += CountRound(start);
    return shadowed;
  }

  // Calls visit(step, isShadowed) for each.
  template <class Visitor>
  void Visit(Visitor visit) {
    for (int32_t first = 0; first < count; first += kStretch) {
      const uint32_t shadowed = ShadowedOf(StretchFrom(first));
      for (int32_t i = 0; i < std::min(count - first, kStretch); ++i) visit(first + i, shadowed >> i & 1);
    }
  }

 private:
  static constexpr int32_t kStretch = Lanes::kCount;
  static constexpr int32_t kRound = 32;  // stretches, a bit for each

  using Places = BufferPlaces<Lanes>;
  struct Stretch {
    Places places;
    uint32_t steps;  // a bit for each: the last stretch may be short
  };

  // Of steps that are so far apart. The bias keeps a surface that the buffer sees out of its own shadow.
  Places PlacesFrom(int32_t first, int32_t stride) const {
    const auto share = Lanes::kNumbersAsDoubles.Along(first, stride).Along(steps.first, steps.step);
    typename Lanes::Floats x, y, depth;
    Lanes::Round(x, share.Along(from.x, to.x - from.x));
    Lanes::Round(y, share.Along(from.y, to.y - from.y));
    Lanes::Round(depth, share.Along(from.depth, to.depth - from.depth));
    Places places;
    Lanes::Truncate(places.column, x, lastColumn);
    Lanes::Truncate(places.row, y, lastRow);
    places.depth = isPerspective ? depth + bias * depth : depth - bias;  // its factor is -depth or 1
    return places;
  }

  Stretch StretchFrom(int32_t first) const { return {PlacesFrom(first, 1), Lanes::First(count - first)}; }

  // A bit for each step.
  uint32_t ShadowedOf(const Stretch& stretch) {
    const auto& [column, row, depth] = stretch.places;
    const DepthBlocks::Answers answers = blocks.At(stretch.places);
    uint32_t shadowed = answers.behind & stretch.steps;
    for (uint32_t open = answers.Open() & stretch.steps; open != 0; open &= open - 1) {
      const int i = std::countr_zero(open);
      shadowed |= uint32_t(IsBehind(depth[i], texels.At(uint32_t(column[i]), uint32_t(row[i])))) << i;
    }
    return shadowed;
  }

  // What holds for all steps of a stretch, for so many stretches.
  DepthBlocks::Answers AskStretches(int32_t start, int32_t stretches) const {
    const float length = std::max(std::fabs(to.x - from.x), std::fabs(to.y - from.y));
    const uint32_t level = blocks.LevelFor(uint32_t(TruncateToInt(length * (kStretch - 1) * steps.step)));
    const int32_t groups = (stretches + Lanes::kCount - 1) / Lanes::kCount;
    Places firsts[kRound / Lanes::kCount], lasts[kRound / Lanes::kCount];
    for (int32_t i = 0; i < groups; ++i) {
      const int32_t first = start + i * Lanes::kCount * kStretch;
      firsts[i] = PlacesFrom(first, kStretch);
      lasts[i] = PlacesFrom(first + kStretch - 1, kStretch);
    }
    DepthBlocks::Answers all;
    for (int32_t i = 0; i < groups; ++i) {
      const DepthBlocks::Answers some = blocks.Between(firsts[i], lasts[i], level);
      all.inFront |= some.inFront << i * Lanes::kCount;
      all.behind |= some.behind << i * Lanes::kCount;
    }
    return all;
  }

  int32_t CountRound(int32_t start) {
    const auto firstBits = [](int32_t bits) { return uint32_t((uint64_t{1} << bits) - 1); };
    const int32_t length = std::min(count - start, kRound * kStretch);
    const int32_t stretches = (length + kStretch - 1) / kStretch;
    DepthBlocks::Answers answers = AskStretches(start, stretches);
    answers.behind &= firstBits(length / kStretch);  // a short one is counted step by step
    int32_t shadowed = kStretch * std::popcount(answers.behind);

    Stretch mixed[kRound];
    int32_t mixedCount = 0;
    for (uint32_t open = answers.Open() & firstBits(stretches); open != 0; open &= open - 1)
      mixed[mixedCount++] = StretchFrom(start + std::countr_zero(open) * kStretch);
    for (int32_t i = 0; i < mixedCount; ++i) shadowed += std::popcount(ShadowedOf(mixed[i]));
    return shadowed;
  }

  DepthReader texels;
  const DepthBlocks& blocks;
  const BufferPoint from, to;
  const VolumeSteps steps;
  const int32_t count;
  const float bias, lastColumn, lastRow;
  const bool isPerspective;
};

}  // namespace engine
