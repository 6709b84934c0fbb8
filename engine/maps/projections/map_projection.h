#pragma once

#include <cmath>

#include "engine/maps/map_records.h"

// From a point of a layer's frame to map coordinates u and v, in texels, and a depth. `projection` is the
// layer's own or a side of the cube.
namespace engine {

// Sides of the cube that a cubic projection chooses by the facet's normal.
enum CubeSide : int32_t {
  kCubeBack = 249,    // -z
  kCubeFront = 250,   // +z
  kCubeTop = 251,     // +y
  kCubeBottom = 252,  // -y
  kCubeRight = 253,   // +x
  kCubeLeft = 254,    // -x
};

// The directions in which u grows and v falls on the surface.
struct TangentFrame {
  Vec3 tangent, bitangent;
};

inline Vec3 TransformPoint(const Vec3& p, const Matrix4f& m) {
  return {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
          p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
          p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
}

inline Vec3 TurnVector(const Vec3& v, const Matrix3f& m) {
  return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
          v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

// Around the frame's y axis, in radians; 0 towards -z.
inline float Longitude(const Vec3& p) { return float(std::atan2(double(p.x), -double(p.z))); }

// For projections through a point. At depth 0 there is no image, and the centre of the map stands in.
inline float PerspectiveRatio(float value, float depth) {
  return std::fabs(depth) > 1e-20f ? value / depth : 0;
}

void TrtnProjectPoint(const MapLayerRec& layer, int32_t projection, Vec3& point);
void TrtnProjectFootprint(const MapLayerRec& layer, int32_t projection, const Matrix3f& axes, Vec3& point,
                          TangentFrame& tangents);
// The direction is that in which a displacement map moves the point.
void TrtnProjectVertices(const MapLayerRec& layer, int32_t projection, const Matrix3f& axes, Vec3& point,
                         Vec3& direction);

}  // namespace engine
