#pragma once

#include <cstdint>

#include "engine/maps/pages/shadow_buffer_record.h"

namespace engine {

class DepthBlocks;
struct FacetRec;

// How a light looks up its shadow buffer. The first part comes from the control file, the second from the
// buffer when the frame is prepared.
struct ShadowSettingsRec {
  FileSpec* file = nullptr;  // until the buffer is attached
  ShadowBufferRec* buffer = nullptr;
  Color3 passing{0, 0, 0};   // how much of each channel full shadow leaves,
  Color3 shadowed{1, 1, 1};  // and how much it takes
  bool isColored = false;    // something is left in full shadow
  bool outsideIsLit = false;
  float footprintScale = 1;        // of a sample's footprint in the buffer
  float minimumFootprint = 1.01f;  // texels to each side
  uint32_t fewestSamples = 1, mostSamples = 1;
  float bias = 0;      // as read; once attached in stored depth at a view depth of 1
  float softness = 0;  // as read; once attached as a multiple of the bias

  Matrix4d projection;  // from camera space to texels, before the division by the depth
  float nearDistance = 0;
  float offsetX = 0, offsetY = 0;  // to add after the division
  bool isPerspective = true;
  float nearest = 0, farthest = 0;  // stored depths
  int32_t width = 0, height = 0;
  uint32_t tilesAcross = 0;
  PageDesc* pages = nullptr;
  const DepthBlocks* blocks = nullptr;  // where the buffer cuts the light in the air

  // Depth of the facet being shaded: A x + B y + C at a texel.
  double facetPlane[3] = {};
  // The last pixel's corners that the next one in its row shares.
  struct PixelEdge {
    const FacetRec* facet = nullptr;
    int32_t column = INT32_MAX, row = INT32_MAX;  // of that next pixel
    float x[2] = {}, y[2] = {};
  } edge;
};

// A point as the buffer sees it: the texel that it falls on, and its depth as the buffer stores it.
struct BufferPoint {
  float x, y, depth;
  float depthFactor;  // 1 / z in perspective, else 1: by it the bias shrinks with the distance
};

// False in front of the buffer's near distance.
inline bool ProjectToBuffer(const ShadowSettingsRec& settings, const Point& point, BufferPoint& result) {
  const Matrix4d& m = settings.projection;
  const auto coordinate = [&](int column) {
    return point.x * m[0][column] + point.y * m[1][column] + point.z * m[2][column] + m[3][column];
  };
  const double x = coordinate(0), y = coordinate(1), z = coordinate(2);
  if (!settings.isPerspective) {
    result = {float(x), float(y), float(z), 1};
    return true;
  }
  if (z < settings.nearDistance) return false;
  result = {float(x / z + settings.offsetX), float(y / z + settings.offsetY), float(-1 / z), float(1 / z)};
  return true;
}

}  // namespace engine
