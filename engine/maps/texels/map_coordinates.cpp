#include "engine/maps/texels/map_coordinates.h"

#include <algorithm>
#include <cmath>

#include "engine/maps/texels/texel_address.h"
#include "engine/runtime/run_state.h"

namespace engine {

bool MapTexelAddress(const MapImageRec& image, int32_t& x, int32_t& y) {
  const int32_t column = MapAxis(image.cropRect.width, image.wrapX).At(x).place;
  const int32_t row = MapAxis(image.cropRect.height, image.wrapY).At(y).place;
  if (column < 0 || row < 0) return false;
  x = image.cropRect.left + column;
  y = image.cropRect.bottom - 1 - row;
  return true;
}

// ---- Cubes ----

namespace {

// Beyond an edge of a face the next one begins. A texel there lies so deep in it, and at a place along the
// edge; on the next face either of them, or what is left of the side, is its x or y.
enum Measure : uint8_t { kAlong, kAlongLeft, kDeep, kDeepLeft };
struct NextFace {
  uint8_t face;
  Measure x, y;
};

// Beyond the left, right, lower and upper edge. Faces 0, 2, 1 and 3 are a ring to the right, with 4 above and
// 5 below.
constexpr NextFace kNextFaces[6][4] = {
    {{3, kDeepLeft, kAlong}, {2, kDeep, kAlong}, {5, kAlongLeft, kDeep}, {4, kAlongLeft, kDeepLeft}},
    {{2, kDeepLeft, kAlong}, {3, kDeep, kAlong}, {5, kAlong, kDeepLeft}, {4, kAlong, kDeep}},
    {{0, kDeepLeft, kAlong}, {1, kDeep, kAlong}, {5, kDeep, kAlong}, {4, kDeep, kAlongLeft}},
    {{1, kDeepLeft, kAlong}, {0, kDeep, kAlong}, {5, kDeepLeft, kAlongLeft}, {4, kDeepLeft, kAlong}},
    {{2, kAlongLeft, kDeepLeft}, {3, kAlong, kDeepLeft}, {1, kAlong, kDeepLeft}, {0, kAlongLeft, kDeepLeft}},
    {{2, kAlong, kDeep}, {3, kAlongLeft, kDeep}, {0, kAlongLeft, kDeep}, {1, kAlong, kDeep}},
};

}  // namespace

bool CubeTexelAddress(const MapImageRec& image, int32_t& face, int32_t& x, int32_t& y) {
  const int32_t last = std::min(image.cropRect.width, image.cropRect.height) - 1;
  const auto isInside = [last](int32_t value) { return value >= 0 && value <= last; };
  if (!isInside(x) || !isInside(y)) {
    const bool isBeside = !isInside(x);
    const int32_t along = isBeside ? y : x, across = isBeside ? x : y;
    const int32_t deep = across < 0 ? -1 - across : across - last - 1;
    if (!isInside(along) || !isInside(deep)) return false;
    const int32_t measures[] = {along, last - along, deep, last - deep};
    const NextFace& next = kNextFaces[face][(isBeside ? 0 : 2) + (across < 0 ? 0 : 1)];
    face = next.face;
    x = measures[next.x];
    y = measures[next.y];
  }
  y = image.cropRect.height - 1 - y;
  return true;
}

// ---- Video sources ----

namespace {

float WrapCoordinate(float value, float size, MapWrap wrap) {
  if (wrap == MapWrap::repeat || wrap == MapWrap::mirror) {
    const float period = wrap == MapWrap::mirror ? 2 * size : size;
    value = std::fmod(value, period);
    if (value < 0) value += period;
    if (wrap == MapWrap::mirror && value >= size) value = period - value;
  }
  return std::min(std::max(0.0f, value), size - 1);  // also of no number
}

float ShareOfImage(float value, int32_t size) {
  return std::clamp(value, 0.0f, float(size - 1)) / float(size);
}

}  // namespace

void MapPointToImageCoords(const MapImageRec& image, float& u, float& v) {
  u = float(image.cropRect.left) + WrapCoordinate(u, image.width, image.wrapX);
  v = float(image.cropRect.bottom - 1) - WrapCoordinate(v - 1, image.height, image.wrapY);
  if (run.effects.active) {
    constexpr float kCoarse = 10000;  // floats near it are 1 / 1024 apart
    u = (u + kCoarse) - kCoarse;
    v = (v + kCoarse) - kCoarse;
  } else {
    const Rect& whole = image.cachedMap ? image.cachedMap->imageRect : image.imageRect;
    u = ShareOfImage(u, whole.right - whole.left);
    v = ShareOfImage(v, whole.bottom - whole.top);
  }
}

}  // namespace engine
