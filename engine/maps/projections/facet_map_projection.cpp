#include "engine/maps/projections/facet_map_projection.h"

#include <algorithm>
#include <span>

#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/flag_rules.h"

// Maps on whole facets: how a facet lies to a layer, and where its corners are on the map.
namespace engine {

// ---- Normals ----

// Near ties go to front and back before the other sides, and to left and right before top and bottom, so that
// neighbouring facets of a slanted surface share a side.
int32_t CubeSideTowards(const Vec3& direction) {
  constexpr float kLead = 0.001f;
  const float x = std::fabs(direction.x), y = std::fabs(direction.y), z = std::fabs(direction.z);
  if (y > z + kLead && y > x + kLead) return direction.y >= 0 ? kCubeTop : kCubeBottom;
  if (y > z + kLead || x > z + kLead) return direction.x >= 0 ? kCubeRight : kCubeLeft;
  return direction.z >= 0 ? kCubeFront : kCubeBack;
}

int32_t TrtnCubeFace(const MapLayerRec& layer, const Vec3& normal) {
  return CubeSideTowards(TurnVector(normal, layer.frameRotation));
}

// Triangles without an area have a normal of no length.
Vec3 TrtnFacetNormal(const Vec3* corners, bool flip) {
  constexpr float kShortest = 1e-30f;
  Vec3 first, second, normal;
  Vec3Subtract(first, corners[1], corners[0]);
  Vec3Subtract(second, corners[2], corners[1]);
  if (flip) std::swap(first, second);
  Vec3Cross(normal, first, second);
  Vec3Normalize(normal, kShortest);
  return normal;
}

bool TrtnFacetFacesMap(const Matrix3f& frameRotation, const Vec3* corners, bool flip) {
  return TurnVector(TrtnFacetNormal(corners, flip), frameRotation).z > 0.0001f;
}

// ---- Corners ----

constexpr int kMostCorners = 4;

static Vec3 Average(const Vec3* points, int count) {
  Vec3 sum;
  for (int i = 0; i < count; ++i) sum = {sum.x + points[i].x, sum.y + points[i].y, sum.z + points[i].z};
  const float weight = 1.0f / float(count);
  return {sum.x * weight, sum.y * weight, sum.z * weight};
}

static bool AreClose(const Vec3& a, const Vec3& b) {
  constexpr float kTolerance = 0.25f;  // texels
  return std::fabs(a.x - b.x) < kTolerance && std::fabs(a.y - b.y) < kTolerance &&
         std::fabs(a.z - b.z) < kTolerance;
}

// False, and the corners unchanged, when the projection bends too much over the facet for its samples to
// interpolate. `project` takes a corner's number and the point to be projected.
template <class Project>
static bool ProjectCorners(const MapLayerRec& layer, int32_t projection, int count, Vec3* corners,
                           Project project) {
  Vec3 projected[kMostCorners];
  std::copy_n(corners, count, projected);
  for (int i = 0; i < count; ++i) project(i, projected[i]);
  if (!(layer.flags & kLayerPerVertex)) {
    Vec3 center = Average(corners, count);
    TrtnProjectPoint(layer, projection, center);
    if (!AreClose(center, Average(projected, count))) return false;
  }
  std::copy_n(projected, count, corners);
  return true;
}

static bool IsBesideMap(const MapImageRec& image, int count, const Vec3* corners) {
  const auto isBeside = [=](MapWrap wrap, float Vec3::*coordinate, float size) {
    const auto [lowest, highest] = std::ranges::minmax(std::span(corners, count), {}, coordinate);
    return wrap == MapWrap::none && (lowest.*coordinate >= size || highest.*coordinate < 0);
  };
  return isBeside(image.wrapX, &Vec3::x, image.width) || isBeside(image.wrapY, &Vec3::y, image.height);
}

template <class Project>
static void PrepareFacet(MapLayerRec& layer, int32_t projection, int count, Vec3* corners, Project project) {
  const bool isProjected = ProjectCorners(layer, projection, count, corners, project);
  SetFlag(layer.flags, kLayerProjected, isProjected);
  SetFlag(layer.flags, kLayerEnabled, !isProjected || !IsBesideMap(layer.image, count, corners));
}

static void MoveToLayer(const MapLayerRec& layer, int count, Vec3* corners) {
  for (int i = 0; i < count; ++i) corners[i] = TransformPoint(corners[i], layer.transform);
}

void TrtnProjectFacetVertices(MapLayerRec& layer, int32_t projection, int cornerCount, Vec3* corners) {
  MoveToLayer(layer, cornerCount, corners);
  if (layer.flags & kLayerFades || (layer.videoSource != 0 && projection == kPerspective)) {
    SetFlag(layer.flags, kLayerProjected, false);
    SetFlag(layer.flags, kLayerEnabled, true);
    return;
  }
  PrepareFacet(layer, projection, cornerCount, corners,
               [&](int, Vec3& point) { TrtnProjectPoint(layer, projection, point); });
}

void TrtnProjectFacetFootprints(MapLayerRec& layer, int32_t projection, int cornerCount,
                                const Matrix3f* frames, Vec3* corners, TangentFrame* tangents) {
  MoveToLayer(layer, cornerCount, corners);
  PrepareFacet(layer, projection, cornerCount, corners, [&](int i, Vec3& point) {
    TrtnProjectFootprint(layer, projection, frames[i], point, tangents[i]);
  });
}

}  // namespace engine
