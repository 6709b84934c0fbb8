#include "engine/lighting/shadow_buffers/depth_blocks.h"

#include <cmath>
#include <iterator>
#include <limits>
#include <numeric>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/lanes.h"

namespace engine {

template <class Record>
static Record* NewTable(uint64_t count) {
  const uint64_t size = count * sizeof(Record);
  auto* table = static_cast<Record*>(EngineAlloc(size));
  if (!table) ReportOutOfMemory(FourCC("SHDO"), 2, int64_t(size));
  return table;
}

// Calls visit(column, row, depths) for the blocks. Those at the right and lower edge repeat the last texels.
template <int32_t side, class Visit>
static void VisitBlocks(const ShadowSettingsRec& settings, Visit visit) {
  const DepthReader texels(settings);
  float depths[side * side];
  for (int32_t top = 0; top < settings.height; top += side) {
    for (int32_t left = 0; left < settings.width; left += side) {
      const int32_t width = std::min(side, settings.width - left);
      for (int32_t row = 0; row < side; ++row) {
        const float* stored = texels.From(uint32_t(left), uint32_t(std::min(top + row, settings.height - 1)));
        for (int32_t i = 0; i < side; ++i) depths[row * side + i] = stored[std::min(i, width - 1)];
      }
      visit(left / side, top / side, depths);
    }
  }
}

// From the nearest thing to the farthest, with ranks to spare at either end.
void DepthBlocks::SpreadRanks(const ShadowSettingsRec& settings) {
  constexpr float kLargest = std::numeric_limits<float>::max();
  float nearest = kLargest, farthest = -kLargest;
  VisitBlocks<kSide>(settings, [&](int32_t, int32_t, const auto& depths) {
    for (const float depth : depths) {
      if (std::isnormal(depth)) nearest = std::min(nearest, depth), farthest = std::max(farthest, depth);
    }
  });
  if (nearest > farthest) return;
  ranksPerDepth = float((kEndless - 5) / std::max(double(farthest) - nearest, 1e-30));
  firstDepth = nearest - 2 / ranksPerDepth;
}

// For blocks with so many texels, or smaller blocks, to a side.
bool DepthBlocks::AddLevel(int32_t width, int32_t height, int32_t side) {
  Level& level = levels[levelCount];
  level = {nullptr, (width + side - 1) / side, (height + side - 1) / side};
  const uint64_t count = kShapes * uint64_t(level.across) * uint64_t(level.down);
  level.ranges = NewTable<Range>(count);
  levelCount += level.ranges != nullptr;
  return level.ranges;
}

void DepthBlocks::JoinNeighbors(const Level& level) {
  for (int32_t row = 0; row < level.down; ++row) {
    for (int32_t column = 0; column < level.across; ++column) {
      const int32_t right = std::min(column + 1, level.across - 1), below = std::min(row + 1, level.down - 1);
      const Range own = level.At(column, row, kAlone);
      const Range wide = level.At(column, row, kWide) = Union(own, level.At(right, row, kAlone));
      const Range high = level.At(column, row, kHigh) = Union(own, level.At(column, below, kAlone));
      level.At(column, row, kSquare) = Union(Union(wide, high), level.At(right, below, kAlone));
    }
  }
}

// The gap is looked for halfway between the nearest and the farthest thing.
DepthBlocks::Block DepthBlocks::Split(const float (&depths)[kSide * kSide]) const {
  int16_t ranks[kSide * kSide];
  for (uint32_t first = 0; first < std::size(ranks); first += 4) {
    const Floats depth = _mm_loadu_ps(depths + first);
    Ints rank;
    Rank<FourLanes>(rank, depth);
    rank = (depth < 0) | (depth > 0) ? rank : kEndless;
    for (uint32_t i = 0; i < 4; ++i) ranks[first + i] = int16_t(rank[i]);
  }
  Range all;
  for (const int16_t rank : ranks) all = Union(all, {rank, rank});
  const int16_t middle = all.farthest == kEndless ? kEndless - 1 : std::midpoint(all.nearest, all.farthest);
  Block block;
  for (uint32_t i = 0; i < std::size(ranks); ++i) {
    const bool isFar = ranks[i] > middle;
    Range& range = isFar ? block.far : block.near;
    range = Union(range, {ranks[i], ranks[i]});
    block.farTexels |= uint64_t(isFar) << i;
  }
  return block;
}

bool DepthBlocks::CollectTexels(const ShadowSettingsRec& settings) {
  if (!AddLevel(settings.width, settings.height, kSide)) return false;
  const Level& level = levels[0];
  blocks = NewTable<Block>(uint64_t(level.across) * uint64_t(level.down));
  if (!blocks) return false;

  SpreadRanks(settings);
  VisitBlocks<kSide>(settings, [&](int32_t column, int32_t row, const auto& depths) {
    const Block& block = blocks[int64_t(row) * level.across + column] = Split(depths);
    level.At(column, row, kAlone) = Union(block.near, block.far);
  });
  JoinNeighbors(level);
  return true;
}

// Four of one level make one of the next.
bool DepthBlocks::CollectBlocks() {
  while (levels[levelCount - 1].across > 1 || levels[levelCount - 1].down > 1) {
    const Level& from = levels[levelCount - 1];
    if (!AddLevel(from.across, from.down, 2)) return false;
    const Level& to = levels[levelCount - 1];
    for (int32_t row = 0; row < to.down; ++row) {
      for (int32_t column = 0; column < to.across; ++column)
        to.At(column, row, kAlone) = from.At(2 * column, 2 * row, kSquare);
    }
    JoinNeighbors(to);
  }
  return true;
}

const DepthBlocks* DepthBlocks::Of(const ShadowSettingsRec& settings) {
  auto* result = NewTable<DepthBlocks>(1);
  if (!result) return nullptr;
  new (result) DepthBlocks;
  return result->CollectTexels(settings) && result->CollectBlocks() ? result : nullptr;
}

}  // namespace engine
