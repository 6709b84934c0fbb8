#pragma once

#include <cstring>

#include "engine/lighting/shadow_buffers/depth_blocks.h"
#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/resident_map.h"

namespace engine {

// The shadow buffer of a light at the origin that looks along z, all in memory.
class ResidentShadow {
 public:
  ShadowSettingsRec settings;

  // The scale is in texels, for a length of 1 at a depth of 1, or in a parallel view at any depth.
  ResidentShadow(int32_t size, double scale, bool isPerspective) : map(32, size, size), scale(scale) {
    InitHeaps(1 << 20);
    const float center = float(size) / 2;
    settings.isPerspective = isPerspective;
    MatrixScale4d(settings.projection, scale, scale, 1);
    if (isPerspective) {
      settings.offsetX = settings.offsetY = center;
      settings.nearDistance = 0.01f;
    } else {
      MatrixTranslate4d(settings.projection, center, center, 0);
    }
    settings.bias = float(3 / scale);
    settings.width = settings.height = size;
    settings.pages = map.image.pages[0];
    settings.tilesAcross = map.image.tilesAcross;
  }

  ~ResidentShadow() { FreeAllHeaps(); }

  // `depthAt` tells how far the light sees, or 0 for no end. It gets the ray's distance from the axis: x / z
  // and y / z in perspective, else x and y.
  template <class DepthAt>
  void Look(DepthAt depthAt) {
    const double center = settings.width / 2.0;
    for (int32_t row = 0; row < settings.height; ++row) {
      for (int32_t column = 0; column < settings.width; ++column) {
        const double z = depthAt((column + 0.5 - center) / scale, (row + 0.5 - center) / scale);
        const auto stored = float(settings.isPerspective && z != 0 ? -1 / z : z);
        std::memcpy(map.Texel(column, row), &stored, sizeof stored);
      }
    }
    settings.blocks = DepthBlocks::Of(settings);
  }

 private:
  ResidentMap map;
  double scale;
};

}  // namespace engine
