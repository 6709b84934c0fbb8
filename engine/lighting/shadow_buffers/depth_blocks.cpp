#include "engine/lighting/shadow_buffers/depth_blocks.h"

#include <iterator>
#include <limits>
#include <numeric>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

constexpr float kEndless = std::numeric_limits<float>::infinity();

template <class Record>
static Record* NewTable(uint64_t count) {
  const uint64_t size = count * sizeof(Record);
  auto* table = static_cast<Record*>(EngineAlloc(size));
  if (!table) ReportOutOfMemory(FourCC("SHDO"), 2, int64_t(size));
  return table;
}

// For blocks with so many texels, or smaller blocks, to a side.
bool DepthBlocks::AddLevel(uint32_t width, uint32_t height, uint32_t side) {
  Level& level = levels[levelCount];
  level = {nullptr, (width + side - 1) / side, (height + side - 1) / side, kFirstShift + levelCount};
  level.ranges = NewTable<Range>(uint64_t(level.across) * level.down);
  levelCount += level.ranges != nullptr;
  return level.ranges;
}

// The gap is looked for halfway between the nearest and the farthest thing.
DepthBlocks::Block DepthBlocks::Split(const float (&depths)[kSide * kSide]) {
  float nearest = kEndless, farthest = -kEndless;
  for (const float depth : depths) nearest = std::min(nearest, depth), farthest = std::max(farthest, depth);
  const float middle =
      farthest == kEndless ? std::numeric_limits<float>::max() : std::midpoint(nearest, farthest);
  Block block = {nearest, nearest, farthest, farthest, 0};
  for (uint32_t i = 0; i < std::size(depths); ++i) {
    const bool isNear = depths[i] <= middle;
    if (isNear)
      block.nearEnd = std::max(block.nearEnd, depths[i]);
    else
      block.farStart = std::min(block.farStart, depths[i]);
    block.nearTexels |= uint64_t(isNear) << i;
  }
  return block;
}

// Blocks at the right and lower edge repeat the last texels.
bool DepthBlocks::CollectTexels(const ShadowSettingsRec& settings) {
  const auto width = uint32_t(settings.width), height = uint32_t(settings.height);
  if (!AddLevel(width, height, kSide)) return false;
  const Level& level = levels[0];
  blocks = NewTable<Block>(uint64_t(level.across) * level.down);
  if (!blocks) return false;

  DepthReader texels(settings);
  float depths[kSide * kSide];
  for (uint64_t i = 0; i < uint64_t(level.across) * level.down; ++i) {
    const uint32_t left = uint32_t(i % level.across) * kSide, top = uint32_t(i / level.across) * kSide;
    for (uint32_t texel = 0; texel < std::size(depths); ++texel) {
      const uint32_t column = left + texel % kSide, row = top + texel / kSide;
      const float stored = texels.At(std::min(column, width - 1), std::min(row, height - 1));
      depths[texel] = stored != 0 ? stored : kEndless;
    }
    blocks[i] = Split(depths);
    level.ranges[i] = {blocks[i].nearest, blocks[i].farthest};
  }
  return true;
}

// Four of one level make one of the next.
bool DepthBlocks::CollectBlocks() {
  while (levels[levelCount - 1].across > 1 || levels[levelCount - 1].down > 1) {
    const Level& from = levels[levelCount - 1];
    if (!AddLevel(from.across, from.down, 2)) return false;
    const Level& to = levels[levelCount - 1];
    std::fill_n(to.ranges, uint64_t(to.across) * to.down, Range{kEndless, -kEndless});
    for (uint32_t row = 0; row < from.down; ++row) {
      for (uint32_t column = 0; column < from.across; ++column) {
        Range& range = to.ranges[uint64_t(row / 2) * to.across + column / 2];
        range = Union(range, from.ranges[uint64_t(row) * from.across + column]);
      }
    }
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
