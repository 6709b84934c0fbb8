#include "engine/maps/clip_test.h"

#include <algorithm>
#include <cmath>

#include "engine/maps/layer_lookup.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/maps/texels/texel_fetch.h"
#include "engine/runtime/rounding.h"

namespace engine {

// The alpha or the luminance of a texel; 0 and false off the map.
static bool ClipValue(const MapLayerRec& layer, int32_t x, int32_t y, float& value) {
  if (layer.target & (kTargetAlphaSource | kTargetAlphaWeighted)) {
    return FetchTexelAlpha(layer.image, x, y, value);
  }
  Color3 color;
  const bool isOnMap = FetchTexelColor(layer.image, x, y, color);
  value = isOnMap ? Luminance(color) : 0;
  return isOnMap;
}

// Between the centres of four texels; false when all of them lie off the map.
static bool SmoothClipValue(const MapLayerRec& layer, float u, float v, float& value) {
  const int32_t x = std::min(FloorToInt(u), INT32_MAX - 1), y = std::min(FloorToInt(v), INT32_MAX - 1);
  float row[2][2];
  bool isOnMap = false;
  for (int up = 0; up < 2; ++up) {
    for (int right = 0; right < 2; ++right) isOnMap |= ClipValue(layer, x + right, y + up, row[up][right]);
  }
  const float shareX = u - float(x), shareY = v - float(y);
  value = std::lerp(std::lerp(row[0][0], row[0][1], shareX), std::lerp(row[1][0], row[1][1], shareX), shareY);
  return isOnMap;
}

bool MapClipTest(const MapLayerRec& layer) {
  Vec3 point = layer.point;
  if (!(layer.flags & kLayerProjected)) TrtnProjectPoint(layer, ProjectionOf(layer), point);
  float value;
  const bool isOnMap = layer.image.smoothClip
                           ? SmoothClipValue(layer, point.x, point.y, value)
                           : ClipValue(layer, RoundToInt(point.x), RoundToInt(point.y), value);
  return !isOnMap || value >= layer.clipThreshold;
}

}  // namespace engine
