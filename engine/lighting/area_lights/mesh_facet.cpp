#include "engine/lighting/area_lights/mesh_facet.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"

namespace engine {

static double LongestEdge(std::span<const Point> corners) {
  double longest = PointDistance(corners.back(), corners.front());
  for (size_t i = 1; i < corners.size(); ++i)
    longest = std::max(longest, PointDistance(corners[i - 1], corners[i]));
  return longest;
}

// As long as twice the area.
static Point TriangleNormal(const Point& a, const Point& b, const Point& c) {
  Point first, second, normal;
  return PointCross(normal, PointSubtract(first, b, a), PointSubtract(second, c, b));
}

// Too flat to have a normal. Small triangles may have one.
static bool IsFlat(const Point& a, const Point& b, const Point& c, const Point& normal) {
  constexpr double kLeast = 1e-5;
  const Point corners[] = {a, b, c};
  const double longest = LongestEdge(corners), length = PointLength(normal);
  return !(length > 0 && length >= kLeast * std::min(longest * longest, 1.0) && std::isfinite(length));
}

static Vec3 MeanDirection(const Point& a, const Point& b) {
  Point sum{a.x + b.x, a.y + b.y, a.z + b.z};
  Normalize3d(sum.x, sum.y, sum.z);
  Vec3 mean;
  return Vec3FromPoint(mean, sum);
}

static Point VertexNormals(const FacetRec& polygon) {
  Point sum;
  for (int i = 0; i < 3; ++i) {
    const Vec3& normal = polygon.vertex[i]->At<Vec3>(polygon.group->normalPlace);
    sum = {sum.x + normal.x, sum.y + normal.y, sum.z + normal.z};
  }
  return sum;
}

void MeshLightFacet::FindMiddle() {
  const Point(&v)[4] = vertices;
  longestEdge = float(LongestEdge(Corners()));
  const auto mean = [&](double Point::*axis) {
    return isQuad ? (v[0].*axis + v[2].*axis) / 2 : (v[0].*axis + v[1].*axis + v[2].*axis) / 3;
  };
  center = {mean(&Point::x), mean(&Point::y), mean(&Point::z)};
}

bool MeshLightFacet::FromPolygon(FacetRec& polygon, bool normalsAreTurned) {
  *this = {};
  source[0] = &polygon;
  for (int i = 0; i < polygon.VertexCount(); ++i) vertices[i] = polygon.vertex[i]->InSpace();

  const Point(&v)[4] = vertices;
  Point first = TriangleNormal(v[0], v[1], v[2]), second;
  const bool firstIsFlat = IsFlat(v[0], v[1], v[2], first);
  if (polygon.VertexCount() == 4) {
    second = TriangleNormal(v[0], v[2], v[3]);
    isQuad = !IsFlat(v[0], v[2], v[3], second);
  }
  if (firstIsFlat) {
    if (!isQuad) return false;
    // The other half is a triangle.
    isQuad = false;
    vertices[1] = vertices[2];
    vertices[2] = vertices[3];
    lastVertex[0] = 3;
    first = second;
  }

  const double firstArea = PointLength(first) / 2;
  area = float(firstArea);
  Normalize3d(first.x, first.y, first.z);
  if (polygon.group->flags & kGroupHasNormals) {
    const double side = PointDot(first, VertexNormals(polygon));
    if (normalsAreTurned ? side > 0 : side < 0) PointScale(first, first, -1);
  }
  Vec3FromPoint(normal, first);
  if (isQuad) {
    const double secondArea = PointLength(second) / 2;
    area = float(firstArea + secondArea);
    firstShare = float(firstArea / (firstArea + secondArea));
    if (PointDot(first, second) < 0) PointScale(second, second, -1);
    Normalize3d(second.x, second.y, second.z);
    normal = MeanDirection(first, second);
  }
  FindMiddle();
  return true;
}

void MeshLightFacet::MergeTriangle(const MeshLightFacet& neighbor, int ownEdge, int neighborEdge) {
  // The edge between the triangles goes from vertex 2 to vertex 0.
  std::rotate(vertices, vertices + (ownEdge + 1) % 3, vertices + 3);
  vertices[3] = neighbor.vertices[(neighborEdge + 2) % 3];
  source[1] = neighbor.source[0];
  lastVertex[1] = neighbor.lastVertex[0];
  firstShare = area / (area + neighbor.area);
  area += neighbor.area;
  normal = MeanDirection(PointFromVec3(normal), PointFromVec3(neighbor.normal));
  isQuad = true;
  FindMiddle();
}

}  // namespace engine
