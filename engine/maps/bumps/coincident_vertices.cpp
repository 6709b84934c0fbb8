#include "engine/maps/bumps/coincident_vertices.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"

namespace engine {
namespace {

struct SortedVertex {
  Point position;  // before displacement
  VertexRec* vertex;
  bool joinsPrevious;  // at the same place as the one before it
};

// Of the group that is being displaced.
struct CoincidentVertices {
  SortedVertex* vertices = nullptr;
  uint32_t count = 0;
};
CoincidentVertices coincident;

bool IsSamePlace(const Point& a, const Point& b) {
  constexpr double kSquaredDistance = 2.2500000000000005e-10;
  Point way;
  PointSubtract(way, a, b);
  return PointDot(way, way) < kSquaredDistance;
}

void AverageRun(const SortedVertex* vertices, uint32_t count, const int32_t* motionPlace) {
  Point position;
  Vec3 motion;
  for (uint32_t i = 0; i < count; ++i) {
    const VertexRec& vertex = *vertices[i].vertex;
    position.x += vertex.position.x, position.y += vertex.position.y, position.z += vertex.position.z;
    if (!motionPlace) continue;
    const Vec3& moved = vertex.At<Vec3>(*motionPlace);
    motion.x += moved.x, motion.y += moved.y, motion.z += moved.z;
  }
  position = {position.x / count, position.y / count, position.z / count};
  const auto divisor = float(count);
  motion = {motion.x / divisor, motion.y / divisor, motion.z / divisor};
  for (uint32_t i = 0; i < count; ++i) {
    vertices[i].vertex->position = position;
    if (motionPlace) vertices[i].vertex->At<Vec3>(*motionPlace) = motion;
  }
}

}  // namespace

bool SortCoincidentVertices(GroupRec& group) {
  coincident = {};
  const uint32_t count = group.vertices.count;
  if (count == 0) return true;
  auto* vertices = static_cast<SortedVertex*>(EngineAlloc(count * sizeof(SortedVertex)));
  if (!vertices) return false;
  coincident = {vertices, count};

  ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
    *vertices++ = {vertex.position, &vertex, false};
    return true;
  });
  std::stable_sort(coincident.vertices, vertices, [](const SortedVertex& a, const SortedVertex& b) {
    return std::tie(a.position.x, a.position.y, a.position.z) <
           std::tie(b.position.x, b.position.y, b.position.z);
  });
  for (SortedVertex* next = coincident.vertices + 1; next < vertices; ++next) {
    next->joinsPrevious = IsSamePlace(next[-1].position, next->position);
  }
  return true;
}

void AverageCoincidentVertices(GroupRec& group) {
  const int32_t* motionPlace = group.flags & kGroupVectorBlur ? &group.motionPlace : nullptr;
  const auto [vertices, count] = std::exchange(coincident, {});
  for (uint32_t first = 0, end; first < count; first = end) {
    for (end = first + 1; end < count && vertices[end].joinsPrevious;) ++end;
    if (end > first + 1) AverageRun(vertices + first, end - first, motionPlace);
  }
  EngineFree(vertices);
}

}  // namespace engine
