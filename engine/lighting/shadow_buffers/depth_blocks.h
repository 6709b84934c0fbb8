#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace engine {

struct ShadowSettingsRec;

// The nearest and the farthest depth in the blocks of a shadow buffer, of 8 x 8 texels and of ever larger
// ones: most questions about places in the buffer are answered without a look at their texels. Where the
// buffer saw nothing counts as endlessly far.
class DepthBlocks {
 public:
  struct Range {
    float nearest, farthest;
  };

  // Null and reported when there is no memory. They live as long as the frame.
  static const DepthBlocks* Of(const ShadowSettingsRec& settings);

  // Of all texels between two corners, and of some beside them.
  Range Between(uint32_t column1, uint32_t row1, uint32_t column2, uint32_t row2) const {
    const auto [left, right] = std::minmax(column1, column2);
    const auto [top, bottom] = std::minmax(row1, row2);
    const auto index = uint32_t(std::bit_width(std::max(right - left, bottom - top) >> kFirstShift));
    const Level& level = levels[std::min(index, levelCount - 1)];
    const Range* upper = level.ranges + uint64_t(top >> level.shift) * level.across;
    const Range* lower = level.ranges + uint64_t(bottom >> level.shift) * level.across;
    const uint32_t first = left >> level.shift, last = right >> level.shift;
    return Union(Union(upper[first], upper[last]), Union(lower[first], lower[last]));
  }

  // Whether a texel is nearer than a depth. readDepth() is asked for the texel's own one where that decides.
  template <class ReadDepth>
  bool IsNearer(uint32_t column, uint32_t row, float depth, ReadDepth readDepth) const {
    const Block& block = blocks[uint64_t(row >> kFirstShift) * levels[0].across + (column >> kFirstShift)];
    const bool isBetween = (depth > block.nearEnd) & (depth <= block.farStart);
    const bool isBehind = depth > block.farthest, isInFront = depth <= block.nearest;
    const bool isNear = block.nearTexels >> (row % kSide * kSide + column % kSide) & 1;
    // Without branches, which would be guessed wrong half the time.
    if (isBetween | isBehind | isInFront) [[likely]]
      return isBehind | (isBetween & isNear);
    const float stored = readDepth();
    return stored != 0 && depth > stored;
  }

 private:
  static constexpr uint32_t kFirstShift = 3, kSide = 1 << kFirstShift;
  static constexpr uint32_t kMostLevels = 32 - kFirstShift;

  // Near and far texels, with a gap between them: what stands in the light, and what lies behind.
  struct Block {
    float nearest, nearEnd, farStart, farthest;
    uint64_t nearTexels;  // a bit for each, row by row
  };
  struct Level {
    Range* ranges;
    uint32_t across, down;
    uint32_t shift;
  };

  static Range Union(const Range& a, const Range& b) {
    return {std::min(a.nearest, b.nearest), std::max(a.farthest, b.farthest)};
  }
  static Block Split(const float (&depths)[kSide * kSide]);
  bool AddLevel(uint32_t width, uint32_t height, uint32_t side);
  bool CollectTexels(const ShadowSettingsRec& settings);
  bool CollectBlocks();

  Block* blocks = nullptr;
  Level levels[kMostLevels];
  uint32_t levelCount = 0;
};

}  // namespace engine
