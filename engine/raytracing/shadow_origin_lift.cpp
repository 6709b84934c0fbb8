#include <algorithm>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

// How far the round surface rises above the edges of a triangle: in the middle of each, as a parabola that
// meets the normals of its ends.
struct RoundTriangle {
  double rise[3];  // opposite to the corner with that weight

  double HeightAt(double a, double b, double c) const {
    return 4 * (rise[0] * b * c + rise[1] * c * a + rise[2] * a * b);
  }
};

double RiseOfEdge(const GroupRec& group, const VertexRec& a, const VertexRec& b, const Vec3& outside) {
  const auto normalOf = [&](const VertexRec& vertex) {
    Vec3 normal = vertex.At<Vec3>(group.normalPlace);
    Normalize3f(normal.x, normal.y, normal.z);
    const double side = Vec3Dot(normal, outside) < 0 ? -1 : 1;
    return Point{normal.x * side, normal.y * side, normal.z * side};
  };
  Point edge, turn;
  PointSubtract(edge, b.InSpace(), a.InSpace());
  return PointDot(PointSubtract(turn, normalOf(b), normalOf(a)), edge) / 8;
}

RoundTriangle RoundTriangleOf(const FacetRec& facet, uint32_t lastVertex, const Vec3& outside) {
  const VertexRec &a = *facet.vertex[0], &b = *facet.vertex[lastVertex - 1], &c = *facet.vertex[lastVertex];
  const auto rise = [&](const VertexRec& from, const VertexRec& to) {
    return RiseOfEdge(*facet.group, from, to, outside);
  };
  return {{rise(b, c), rise(c, a), rise(a, b)}};
}

}  // namespace

bool RaytShadowOriginLift(const ShadingSampleRec& sample, Point& start, const Point& direction) {
  constexpr double kGrazing = 0.25, kBehind = -0.1;  // cosines between which the lift grows to all of it
  constexpr double kFlat = 1e-6;
  const Point normal = PointFromVec3(sample.baseNormal);
  const double cosine = PointDot(normal, direction) / PointLength(direction);
  if (!(cosine <= kGrazing) || sample.facet->VertexCount() < 3) return false;

  const double side = PlaceInside(sample.insideList, sample.group) ? -1 : 1;
  Vec3 outside;
  Point lift;
  Vec3FromPoint(outside, PointScale(lift, normal, side));
  FacetPlace at;
  RaytPointInFacet(*sample.facet, start, at);
  const RoundTriangle surface = RoundTriangleOf(*sample.facet, at.lastVertex, outside);
  const double top = surface.HeightAt(1 / 3.0, 1 / 3.0, 1 / 3.0);
  if (top < kFlat) return false;

  double share = 0.5 + 0.5 * std::max(0.0, 1 - surface.HeightAt(1 - at.u - at.v, at.u, at.v) / top);
  if (cosine > kBehind) {
    share *= SmoothStep(1 - (cosine - kBehind) / (kGrazing - kBehind));
  }
  PointScale(lift, lift, 2 * top * share);
  start = {start.x + lift.x, start.y + lift.y, start.z + lift.z};
  return true;
}

}  // namespace engine
