#pragma once

#include <cstdint>

#include "engine/lighting/shadow_buffers/shadow_settings.h"

namespace engine {

// Where the buffer saw nothing, nothing lies behind.
inline bool IsBehind(float depth, float stored) { return (stored != 0) & (depth > stored); }

// Reads the depths that a shadow buffer stores.
class DepthReader {
 public:
  explicit DepthReader(const ShadowSettingsRec& settings)
      : pages(settings.pages), tilesAcross(settings.tilesAcross) {}

  float At(uint32_t column, uint32_t row) const { return *From(column, row); }

  // A row up to the end of its tile. Good until the next tile is asked for.
  const float* From(uint32_t column, uint32_t row) const {
    return DepthsOf(row / kSide * tilesAcross + column / kSide) + row % kSide * kSide + column % kSide;
  }

  // Where texels are stored, side by side.
  template <class Ints>
  void Locate(Ints& tiles, Ints& places, const Ints& column, const Ints& row) const {
    tiles = (row >> kShift) * int32_t(tilesAcross) + (column >> kShift);
    places = (row & (kSide - 1)) * kSide + (column & (kSide - 1));
  }
  const float* DepthsOf(uint32_t tile) const {
    return reinterpret_cast<const float*>(CacbPageBytes(pages[tile]));
  }

 private:
  static constexpr int32_t kShift = 6, kSide = 1 << kShift;

  PageDesc* pages;
  uint32_t tilesAcross;
};

}  // namespace engine
