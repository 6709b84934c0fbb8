#pragma once

#include <cstdint>

#include "engine/lighting/shadow_buffers/shadow_settings.h"

namespace engine {

// Reads the depths that a shadow buffer stores. Keeps the page of the last texel.
class DepthReader {
 public:
  explicit DepthReader(const ShadowSettingsRec& settings)
      : pages(settings.pages), tilesAcross(settings.tilesAcross) {}

  float At(uint32_t column, uint32_t row) {
    const uint32_t newTile = row / kSide * tilesAcross + column / kSide;
    if (newTile != tile) {
      tile = newTile;
      depths = reinterpret_cast<const float*>(CacbPageBytes(pages[tile]));
    }
    return depths[row % kSide * kSide + column % kSide];
  }

 private:
  static constexpr uint32_t kSide = 64;

  PageDesc* pages;
  uint32_t tilesAcross;
  uint32_t tile = UINT32_MAX;
  const float* depths = nullptr;
};

}  // namespace engine
