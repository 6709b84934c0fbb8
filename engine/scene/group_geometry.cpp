#include "engine/scene/group_geometry.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformation.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/projection.h"

namespace engine {

static constexpr uint32_t kModule = FourCC("RRTN");

// ---- Adding ----

VertexRec* RrtnAddVertex(GroupRec* group, double x, double y, double z) {
  VertexRec* vertex = ClcsAppendVertex(group);
  if (!vertex || errors.AbortFlag) return nullptr;
  vertex->position = {x, y, z};
  if (group->flags & kGroupHasTextures) {
    vertex->At<Vec3>(group->texturePlace) = {float(x), float(y), float(z)};
    if (group->mapFlags & (kMapsDisplace | kMapsBump)) vertex->At<Matrix3f>(group->bumpPlace) = Matrix3f();
  }
  return vertex;
}

static void StoreFacet(FacetRec& facet, uint32_t vertexCount) {
  facet.flags = (facet.flags & ~kFacetKind) | (vertexCount - 1);
  if (vertexCount <= 2) {
    float& widest = facet.group->widestStroke;
    widest = std::max({widest, facet.line.width[0], facet.line.width[1]});
  }
  ClcsAppendFacet(facet);
}

static void StoreOutline(const FacetRec& facet, uint32_t vertexCount) {
  FacetRec line = facet;
  line.line.width[0] = line.line.width[1] = facet.group->lineWidth;
  for (uint32_t i = 0; i < vertexCount; ++i) {
    line.line.end[0] = facet.vertex[i];
    line.line.end[1] = facet.vertex[(i + 1) % vertexCount];
    StoreFacet(line, 2);
  }
}

// The fourth place of each triangle keeps the corner that it lost, unless the triangles are to be plain.
static void RrtnSplitQuad(const FacetRec& quad, bool plain) {
  const auto [a, b, c, d] = quad.vertex;
  const auto store = [&](VertexRec* first, VertexRec* second, VertexRec* third, VertexRec* lost) {
    FacetRec triangle = quad;
    triangle.vertex[0] = first;
    triangle.vertex[1] = second;
    triangle.vertex[2] = third;
    triangle.vertex[3] = plain ? nullptr : lost;
    StoreFacet(triangle, 3);
  };
  store(c, d, a, b);
  store(a, b, c, d);
  ++frame.counters.bentFacets;
}

// How far the corners of a flat facet may lie beside its plane. Many files end with the sixth decimal, and
// single precision grows coarser with the way from the origin of the object, or from the viewer, around whom
// plug-ins build. A thousandth of the facet's size does not show.
static double FlatnessAt(const GroupRec& group, const Point& place, double size) {
  const double* const row = group.transform[3];
  const double reach = std::max(PointLength(place), PointDistance(place, {row[0], row[1], row[2]}));
  return std::min(std::max(1e-6, 2e-7 * reach), 1e-3 * size);
}

static bool RrtnQuadIsPlanar(const FacetRec& quad) {
  const Point &a = quad.vertex[0]->position, &b = quad.vertex[1]->position, &c = quad.vertex[2]->position,
              &d = quad.vertex[3]->position;
  const Point normal = Cross(Difference(b, a), Difference(c, b)), diagonal = Difference(d, b);
  const double bend = std::fabs(PointDot(normal, diagonal)) / PointLength(normal),
               size = PointLength(diagonal);
  return std::ranges::any_of(quad.vertex, [&](const VertexRec* corner) {
    return bend < FlatnessAt(*quad.group, corner->position, size);
  });
}

// By its first three corners, which coincide or lie in a line at the poles of many balls. Where they do so
// but for their last digits, their plane may have any direction and leave the fourth corner far away.
static bool RrtnQuadHasPlane(const FacetRec& quad) {
  constexpr double kLeastSine = 1e-5, kLeastHeight = 1e-3, kFarAway = 10;
  const Point &a = quad.vertex[0]->position, &b = quad.vertex[1]->position, &c = quad.vertex[2]->position,
              &d = quad.vertex[3]->position;
  const Point first = Difference(b, a), second = Difference(c, b), diagonal = Difference(d, b);
  const double firstLength = PointLength(first), secondLength = PointLength(second);
  const Point normal = Cross(first, second);
  const double area = PointLength(normal);
  if (!(area > kLeastSine * firstLength * secondLength)) return false;
  const double height = area / std::max({firstLength, secondLength, PointLength(Difference(c, a))});
  const double distance = std::fabs(PointDot(normal, diagonal)) / area;
  return height > kLeastHeight * PointLength(diagonal) || distance < kFarAway * height;
}

void RrtnAddFacet(GroupRec* group, FacetRec& facet, uint32_t vertexCount, QuadSplit split) {
  facet.group = group;
  facet.relation = 0;
  const bool wireframe = (group->flags & (kGroupWireframe | kGroupPluginGeometry)) == kGroupWireframe;
  if (vertexCount > 2 && wireframe) return StoreOutline(facet, vertexCount);
  if (vertexCount == 4) {
    if (group->flags & kGroupSplitQuads) split = QuadSplit::plain;
    if (split == QuadSplit::plain) return RrtnSplitQuad(facet, true);
    if (split == QuadSplit::keepCorner || !RrtnQuadHasPlane(facet) ||
        (frame.settings.rayTracing && !RrtnQuadIsPlanar(facet))) {
      return RrtnSplitQuad(facet, false);
    }
  }
  StoreFacet(facet, vertexCount);
}

// ---- Streaks ----

// A vertex where the given one was. It has no motion of its own.
static VertexRec* RrtnDuplicateVertex(GroupRec* group, const VertexRec& vertex) {
  VertexRec* copy = ClcsAppendVertex(group);
  if (!copy) return nullptr;
  std::memcpy(static_cast<void*>(copy), &vertex, group->vertices.stride);
  Vec3& motion = copy->At<Vec3>(group->motionPlace);
  copy->position = PointFromVec3(motion);
  motion.x = std::numeric_limits<float>::quiet_NaN();
  return copy;
}

// Where the way from a point beyond the near distance to one before it crosses that distance.
static Point AtNearDistance(const Point& beyond, const Point& before) {
  const double t = (beyond.z - frame.camera.nearDistance) / (beyond.z - before.z);
  return {beyond.x + t * (before.x - beyond.x), beyond.y + t * (before.y - beyond.y),
          frame.camera.nearDistance};
}

static bool RrtnStreakScreenLength(Point previous, Point current, double& length) {
  const double nearDistance = frame.camera.nearDistance;
  if (previous.z < nearDistance && current.z < nearDistance) return false;
  if (current.z < nearDistance) current = AtNearDistance(previous, current);
  if (previous.z < nearDistance) previous = AtNearDistance(current, previous);
  ClcsProjectPoint(current.x, current.y, current.z);
  ClcsProjectPointAlt(previous.x, previous.y, previous.z);
  length = std::hypot(current.x - previous.x, current.y - previous.y);
  return true;
}

// By a factor for linear light. Streak factors come from files, so a result may lie anywhere.
static void ScaleColor(ColorARGB& color, double factor) {
  if (factor == 1) return;
  const int64_t scale = RoundToInt(factor * 1024);
  const auto scaled = [scale](int64_t value, int64_t maximum) {
    return std::clamp<int64_t>((scale * value + 512) >> 10, 0, maximum);
  };
  for (uint8_t* channel : {&color.red, &color.green, &color.blue}) {
    *channel = gammaTables.mapGamma
                   ? uint8_t(gammaTables.mapEncode[scaled(gammaTables.mapExpand[*channel], kLinearOne)])
                   : uint8_t(scaled(*channel, 255));
  }
}

// The light of the point is spread over the streak. What is too much for its brightest channel widens it.
static void SpreadLight(FacetRec& facet, double streakFactor, double length) {
  const double size = 2.0 * facet.line.width[0];
  const uint8_t brightest = std::max({facet.color.red, facet.color.green, facet.color.blue});
  const double light = gammaTables.mapGamma ? gammaTables.mapDecode[brightest] : brightest / 255.0;
  const double share = size * size * streakFactor / (size * (size + length));
  if (light * share > 1) {
    facet.line.width[0] = facet.line.width[1] = float(size * std::sqrt(light * share));
    ScaleColor(facet.color, 1 / light);
  } else {
    ScaleColor(facet.color, share);
  }
}

static bool SamePlace(const VertexRec* a, const VertexRec* b) {
  return a->position.x == b->position.x && a->position.y == b->position.y && a->position.z == b->position.z;
}

void RrtnMakeStreak(GroupRec* group, FacetRec& facet, uint32_t& vertexCount) {
  if (vertexCount > 1 && !SamePlace(facet.vertex[0], facet.vertex[1])) return;
  VertexRec* before = RrtnDuplicateVertex(group, *facet.vertex[0]);
  if (!before) return;
  facet.vertex[1] = before;
  if (vertexCount > 2) facet.line.width[0] = facet.line.width[1] = group->lineWidth;
  facet.flags |= kFacetStreak;
  vertexCount = 2;

  const bool isBlack = !facet.color.red && !facet.color.green && !facet.color.blue;
  double length;
  if (!(group->flags & kGroupStreaks) || isBlack || facet.line.width[0] == 0) return;
  if (RrtnStreakScreenLength(before->position, facet.vertex[0]->position, length)) {
    SpreadLight(facet, group->streakFactor, length);
  }
}

// ---- Into camera space ----

static Point Transformed(Point point, const Matrix4d& matrix) {
  TransformPoint4d(point.x, point.y, point.z, matrix);
  return point;
}

// Normals go with the transposed inverse of the matrix that moves their points.
static void TurnNormal(Vec3& normal, const Matrix4d& inverse) {
  const auto along = [old = normal](const double* row) {
    return float(old.x * row[0] + old.y * row[1] + old.z * row[2]);
  };
  normal = {along(inverse[0]), along(inverse[1]), along(inverse[2])};
}

static Vec3* NormalOf(const GroupRec* group, VertexRec& vertex) {
  return group->flags & kGroupHasNormals ? &vertex.At<Vec3>(group->normalPlace) : nullptr;
}

// Points that fail to deform stay where they are.
static void RrtnDeformPoints(Deformation& deformation, int32_t firstVertex, std::span<Point> points,
                             std::span<Point> normals) {
  if (!deformation) return;
  const int32_t error = ApplyDeformations(deformation, firstVertex, points, normals);
  if (error) ReportInternalError(kModule, normals.empty() ? 1 : 2, error);
}

struct Place {
  Point object, camera;  // in object space and in camera space
};

// Where a vertex comes from as the blur shows it: a share of its way since the previous point in time.
static Vec3 MotionPosition(const GroupRec* mover, bool vectorBlur, const Place& now, const Place& previous) {
  Point way;
  PointSubtract(way, previous.camera, now.camera);
  double share = frame.motionFactor;
  if (vectorBlur) {
    const auto onward = [](double from, double to) { return 2 * to - from; };
    const Point next =
        Transformed({onward(previous.object.x, now.object.x), onward(previous.object.y, now.object.y),
                     onward(previous.object.z, now.object.z)},
                    mover->motionTransform);
    Point step;
    const double stepLength = PointLength(PointSubtract(step, now.camera, next));
    const double wayLength = PointLength(PointSubtract(way, previous.camera, next));
    share = float(wayLength) + 1.0f == 1.0f ? 0 : share * stepLength / wayLength;
  }
  return {float(now.camera.x + share * way.x), float(now.camera.y + share * way.y),
          float(now.camera.z + share * way.z)};
}

namespace {

// Some vertices on their way into camera space. They move together, so that a deformer sets itself up once.
class VertexBatch {
 public:
  explicit VertexBatch(GroupRec* group) : group(group), deformations(*group) {}

  void Add(VertexRec& vertex) {
    vertices[count] = &vertex;
    now[count] = vertex.position;
    if (const Vec3* normal = NormalOf(group, vertex)) normals[count] = PointFromVec3(*normal);
    if (group->flags & kGroupHasMotion) {
      const bool hasMorphed = group->morphCount > 0;
      previous[count] = hasMorphed ? PointFromVec3(vertex.At<Vec3>(group->motionPlace)) : vertex.position;
    }
    if (++count == kSize) Finish();
  }

  void Finish() {
    const bool hasNormals = group->flags & kGroupHasNormals, hasMotion = group->flags & kGroupHasMotion;
    RrtnDeformPoints(deformations.now, firstVertex, {now, count}, {normals, hasNormals ? count : 0});
    if (hasMotion) RrtnDeformPoints(deformations.previous, firstVertex, {previous, count}, {});
    for (size_t i = 0; i < count; ++i) Transform(i);
    firstVertex += int32_t(count);
    count = 0;
  }

 private:
  static constexpr size_t kSize = 256;

  void Transform(size_t i) {
    VertexRec& vertex = *vertices[i];
    vertex.position = Transformed(now[i], group->transform);
    if (group->flags & kGroupHasMotion) {
      Vec3& motion = vertex.At<Vec3>(group->motionPlace);
      const Point before = Transformed(previous[i], group->previousTransform);
      if (group->flags & kGroupPluginGeometry) {
        Vec3FromPoint(motion, before);  // until the plug-in is done with the group
      } else {
        motion = MotionPosition(group, group->flags & kGroupVectorBlur, {now[i], vertex.position},
                                {previous[i], before});
      }
    }
    if (Vec3* normal = NormalOf(group, vertex)) {
      TurnNormal(Vec3FromPoint(*normal, normals[i]), group->inverseTransform);
    }
  }

  GroupRec* group;
  GroupDeformations deformations;
  size_t count = 0;
  int32_t firstVertex = 0;
  VertexRec* vertices[kSize];
  Point now[kSize], previous[kSize], normals[kSize];
};

}  // namespace

void RrtnTransformVertices(GroupRec* group) {
  VertexBatch batch(group);
  ForEachRecord<VertexRec>(group->vertices, [&](VertexRec& vertex) {
    batch.Add(vertex);
    return CheckHostCallback();
  });
  batch.Finish();
}

// ---- Vertices of plug-ins ----

void RrtnDeformViewSpacePoint(const GroupRec* plugin, GroupDeformations& deformations, GroupRec* group,
                              VertexRec* vertex) {
  constexpr int32_t kNoStoredVertex = -1;
  Vec3* normal = NormalOf(group, *vertex);
  Point turned;
  if (normal) {
    TurnNormal(*normal, plugin->transform);
    turned = PointFromVec3(*normal);
  }
  Point object = Transformed(vertex->position, plugin->inverseTransform);
  RrtnDeformPoints(deformations.now, kNoStoredVertex, {&object, 1}, {&turned, size_t(normal ? 1 : 0)});
  if (normal) TurnNormal(Vec3FromPoint(*normal, turned), plugin->inverseTransform);
  vertex->position = Transformed(object, plugin->transform);

  if (deformations.previous && group->flags & kGroupHasMotion) {
    Vec3& motion = vertex->At<Vec3>(group->motionPlace);
    Point previous = Transformed(PointFromVec3(motion), plugin->inversePreviousTransform);
    RrtnDeformPoints(deformations.previous, kNoStoredVertex, {&previous, 1}, {});
    Vec3FromPoint(motion, Transformed(previous, plugin->previousTransform));
  }
}

void RrtnSetMotionPosition(const GroupRec* plugin, const GroupRec* group, VertexRec* vertex) {
  Vec3& motion = vertex->At<Vec3>(group->motionPlace);
  const Point previous = PointFromVec3(motion);
  motion = MotionPosition(plugin, group->flags & kGroupVectorBlur,
                          {Transformed(vertex->position, plugin->inverseTransform), vertex->position},
                          {Transformed(previous, plugin->inversePreviousTransform), previous});
}

}  // namespace engine
