#pragma once

#include <bit>
#include <cstdint>

#include "engine/lighting/shadow_buffers/shadow_settings.h"

namespace engine {

// Where the buffer saw nothing, nothing lies behind.
inline bool IsBehind(float depth, float stored) { return (stored != 0) & (depth > stored); }

// Reads the depths that a shadow buffer stores. Keeps the page of the last texel.
class DepthReader {
 public:
  explicit DepthReader(const ShadowSettingsRec& settings)
      : pages(settings.pages), tilesAcross(settings.tilesAcross) {}

  float At(uint32_t column, uint32_t row) {
    TurnTo(row / kSide * tilesAcross + column / kSide);
    return depths[row % kSide * kSide + column % kSide];
  }

  // Of the lanes whose bits are wanted, at least one. Most often they lie in one tile.
  template <class Lanes>
  void At(Lanes::Floats& stored, const Lanes::Ints& column, const Lanes::Ints& row, uint32_t wanted) {
    using Ints = Lanes::Ints;
    const Ints tiles = (row >> kShift) * int32_t(tilesAcross) + (column >> kShift);
    const Ints places = (row & (kSide - 1)) * kSide + (column & (kSide - 1));
    stored = typename Lanes::Floats{};
    do {
      TurnTo(uint32_t(tiles[std::countr_zero(wanted)]));
      typename Lanes::Floats inTile;
      Lanes::Gather(inTile, depths, places);
      const Ints isInTile = tiles == int32_t(tile);
      stored = isInTile ? inTile : stored;
      wanted &= ~Lanes::Bits(isInTile);
    } while (wanted != 0);
  }

 private:
  static constexpr int32_t kShift = 6, kSide = 1 << kShift;

  void TurnTo(uint32_t newTile) {
    if (newTile == tile) return;
    tile = newTile;
    depths = reinterpret_cast<const float*>(CacbPageBytes(pages[tile]));
  }

  PageDesc* pages;
  uint32_t tilesAcross;
  uint32_t tile = UINT32_MAX;
  const float* depths = nullptr;
};

}  // namespace engine
