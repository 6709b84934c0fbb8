#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace engine {

struct ShadowSettingsRec;

// Places in a shadow buffer side by side: their texels, and how deep they lie.
template <class Lanes>
struct BufferPlaces {
  Lanes::Ints column, row;
  Lanes::Floats depth;
};

// The nearest and the farthest depth in the blocks of a shadow buffer, of 8 x 8 texels and of ever larger
// ones: most questions about places in the buffer are answered without a look at their texels. Where the
// buffer saw nothing counts as endlessly far.
//
// To keep the tables small they hold ranks, numbers of 15 bits that never fall as the depth grows: of two
// depths with different ranks it is sure which is the nearer one.
class DepthBlocks {
 public:
  // How places lie to their texels, a bit for each lane. Where neither is set, only the texels can tell.
  struct Answers {
    uint32_t inFront = 0, behind = 0;

    uint32_t Open() const { return ~(inFront | behind); }
  };

  // Null and reported when there is no memory. They live as long as the frame.
  static const DepthBlocks* Of(const ShadowSettingsRec& settings);

  template <class Lanes>
  Answers At(const BufferPlaces<Lanes>& places) const {
    using Ints = Lanes::Ints;
    const Ints block = (places.row >> kFirstShift) * levels[0].across + (places.column >> kFirstShift);
    const Ints texel = (places.row & (kSide - 1)) * kSide + (places.column & (kSide - 1));
    Ints words[4], rank;
    Lanes::GatherRecords(words, blocks, block);
    const auto& [upperTexels, lowerTexels, near, far] = words;
    const Ints isFar = (texel < 32 ? upperTexels : lowerTexels) >> (texel & 31) & 1;
    const Ints range = isFar ? far : near;
    Rank<Lanes>(rank, places.depth);
    return {Lanes::Bits(rank < (range & 0xFFFF)), Lanes::Bits(rank > range >> 16)};
  }

  // The level with the smallest blocks of which a way across so many texels touches two to a side at most.
  uint32_t LevelFor(uint32_t length) const {
    return std::min(uint32_t(std::bit_width(length >> kFirstShift)), levelCount - 1);
  }

  // What holds for all places on straight ways. Those that are too long for the level stay open.
  template <class Lanes>
  Answers Between(const BufferPlaces<Lanes>& from, const BufferPlaces<Lanes>& to, uint32_t levelIndex) const {
    using Ints = Lanes::Ints;
    const Level& level = levels[levelIndex];
    const uint32_t shift = kFirstShift + levelIndex;
    const Ints left = (from.column < to.column ? from.column : to.column) >> shift;
    const Ints right = (from.column < to.column ? to.column : from.column) >> shift;
    const Ints top = (from.row < to.row ? from.row : to.row) >> shift;
    const Ints bottom = (from.row < to.row ? to.row : from.row) >> shift;
    const Ints fits = ((right - left) | (bottom - top)) < 2;
    const Ints shape = fits & (2 * (bottom - top) + right - left);
    Ints range, fromRank, toRank;
    const Ints index = int32_t(kShapes) * (top * level.across + left) + shape;
    Lanes::Fill(range, [&](int lane) { return std::bit_cast<int32_t>(level.ranges[uint32_t(index[lane])]); });
    Rank<Lanes>(fromRank, from.depth);
    Rank<Lanes>(toRank, to.depth);
    const Ints nearest = range & 0xFFFF, farthest = range >> 16;
    return {Lanes::Bits(fits & (fromRank < nearest) & (toRank < nearest)),
            Lanes::Bits(fits & (fromRank > farthest) & (toRank > farthest))};
  }

 private:
  static constexpr int32_t kFirstShift = 3, kSide = 1 << kFirstShift;
  static constexpr uint32_t kMostLevels = 32 - kFirstShift;
  static constexpr int16_t kEndless = INT16_MAX;  // a rank that no depth has

  // Lanes read it as one word.
  struct Range {
    int16_t nearest = kEndless, farthest = 0;
  };
  // Near and far texels, with a gap between them: what stands in the light, and what lies behind.
  struct Block {
    uint64_t farTexels = 0;  // a bit for each, row by row
    Range near, far;
  };
  // A block alone, with the one to its right, with the one below it, and with all three.
  enum Shape { kAlone, kWide, kHigh, kSquare, kShapes };
  struct Level {
    Range* ranges;  // of each block in all shapes
    int32_t across, down;

    Range& At(int32_t column, int32_t row, Shape shape) const {
      return ranges[kShapes * (int64_t(row) * across + column) + shape];
    }
  };

  template <class Lanes>
  void Rank(Lanes::Ints& rank, const Lanes::Floats& depth) const {
    Lanes::Truncate(rank, (depth - firstDepth) * ranksPerDepth, kEndless - 1);
  }

  static Range Union(const Range& a, const Range& b) {
    return {std::min(a.nearest, b.nearest), std::max(a.farthest, b.farthest)};
  }
  void SpreadRanks(const ShadowSettingsRec& settings);
  bool AddLevel(int32_t width, int32_t height, int32_t side);
  static void JoinNeighbors(const Level& level);
  Block Split(const float (&depths)[kSide * kSide]) const;
  bool CollectTexels(const ShadowSettingsRec& settings);
  bool CollectBlocks();

  float firstDepth = 0, ranksPerDepth = 1;
  Block* blocks = nullptr;
  Level levels[kMostLevels];
  uint32_t levelCount = 0;
};

}  // namespace engine
