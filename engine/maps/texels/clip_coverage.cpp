#include "engine/maps/texels/clip_coverage.h"

#include <algorithm>
#include <array>

#include "engine/maps/map_blending.h"
#include "engine/maps/texels/footprint_walks.h"
#include "engine/maps/texels/texel_fetch.h"

// The share of a footprint in which a map reaches a threshold, found at N x N points.
namespace engine {
namespace {

struct ClipMap {
  const MapImageRec& image;
  TexelUse use;  // alpha, or the colour's luminance
  float threshold;
  float outside;  // the share where there is no map

  float ValueOf(const AlphaColor& texel) const {
    return use == TexelUse::alpha ? texel.alpha : Luminance(texel.color);
  }
};

struct PointCounts {
  uint32_t reached = 0, offMap = 0;
};

// ---- Between texels ----

// The four texels around a point. Those that the next point shares are not read again.
class TexelSquare {
 public:
  explicit TexelSquare(const ClipMap& map) : map(map) {}

  void MoveTo(int32_t x, int32_t y) {
    const int64_t right = int64_t{x} - left, up = int64_t{y} - bottom;
    if (right == 0 && up == 0) return;
    const std::array before = corners;
    for (int i = 0; i < 4; ++i) {
      const int64_t column = i % 2 + right, row = i / 2 + up;
      const bool isKnown = column >= 0 && column < 2 && row >= 0 && row < 2;
      corners[size_t(i)] = isKnown ? before[size_t(2 * row + column)] : Read(x + i % 2, y + i / 2);
    }
    left = x, bottom = y;
    isOnMap = corners[0].isOnMap || corners[1].isOnMap || corners[2].isOnMap || corners[3].isOnMap;
  }

  bool IsOnMap() const { return isOnMap; }

  float Interpolate(float x, float y) const {
    const auto blend = [](float from, float to, float amount) { return from + (to - from) * amount; };
    return blend(blend(corners[0].value, corners[1].value, x), blend(corners[2].value, corners[3].value, x),
                 y);
  }

 private:
  struct Corner {
    float value;
    bool isOnMap;
  };

  Corner Read(int32_t x, int32_t y) const {
    AlphaColor texel;
    if (map.use == TexelUse::alpha) {
      const bool isOnMap = FetchTexelAlpha(map.image, x, y, texel.alpha);
      return {texel.alpha, isOnMap};
    }
    if (!FetchTexelColor(map.image, x, y, texel.color)) return {map.outside, false};
    return {Luminance(texel.color), true};
  }

  const ClipMap& map;
  std::array<Corner, 4> corners = {};  // the lower ones first
  int32_t left = INT32_MIN, bottom = INT32_MIN;
  bool isOnMap = false;
};

PointCounts CountBetweenTexels(const ClipMap& map, const MapFootprint& footprint) {
  PointCounts counts;
  TexelSquare square(map);
  VisitCells(map.image, footprint, [&](Floats corner, Floats) {
    const int32_t x = FloorToTexel(corner[0]), y = FloorToTexel(corner[1]);
    square.MoveTo(x, y);
    if (!square.IsOnMap()) {
      ++counts.offMap;
    } else if (square.Interpolate(corner[0] - float(x), corner[1] - float(y)) >= map.threshold) {
      ++counts.reached;
    }
  });
  return counts;
}

// ---- At random ----

PointCounts CountRandomTexels(const ClipMap& map, const MapFootprint& footprint) {
  const MapWindow window = WindowAt(map.image, footprint, map.use);
  return WithTexels(map.image, 0, map.use, [&](const auto& texels) {
    PointCounts counts;
    VisitRandomTexels(map.image, footprint, [&](int32_t x, int32_t y) {
      if (const uint8_t* texel = texels.Find(window, x, y)) {
        counts.reached += map.ValueOf(ToColor(texels.Value(texel))) >= map.threshold;
      } else {
        ++counts.offMap;
      }
    });
    return counts;
  });
}

float ClipCoverage(const ClipMap& map, const MapFootprint& wanted) {
  const MapFootprint footprint = Limited(wanted);
  const bool isSmooth = map.image.smoothClip && (footprint.width < 2 || footprint.height < 2);
  const PointCounts counts =
      isSmooth ? CountBetweenTexels(map, footprint) : CountRandomTexels(map, footprint);
  if (counts.offMap == map.image.sampleCount * map.image.sampleCount) return map.outside;
  return (float(counts.reached) + float(counts.offMap) * map.outside) * map.image.sampleWeight;
}

}  // namespace

void MapAlphaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                          float& value) {
  value = ClipCoverage({image, TexelUse::alpha, threshold, value}, footprint);
}

void MapLumaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                         float& value) {
  value = ClipCoverage({image, TexelUse::color, threshold, value}, footprint);
}

}  // namespace engine
