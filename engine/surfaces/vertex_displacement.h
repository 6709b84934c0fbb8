#pragma once

#include "engine/surfaces/surface_walks.h"

namespace engine {

// Moves every vertex of the group by what wayOf(vertex) gives, in camera space. Where the blur shows its way,
// that moves with it.
template <class WayOf>
void DisplaceVertices(const GroupRec& group, WayOf wayOf) {
  constexpr uint32_t kRound = 1;  // shaders may take their time over each vertex
  const bool isBlurred = group.flags & kGroupVectorBlur;
  ForEachVertex<kRound>(&group, "Calculating displacement", [&](VertexRec& vertex) {
    const Vec3 way = wayOf(vertex);
    Point& position = vertex.position;
    position = {position.x + way.x, position.y + way.y, position.z + way.z};
    if (!isBlurred) return;
    Vec3& motion = vertex.At<Vec3>(group.motionPlace);
    motion = {motion.x + way.x, motion.y + way.y, motion.z + way.z};
  });
}

}  // namespace engine
