#pragma once

#include "engine/runtime/progress.h"
#include "engine/scene/record_stores.h"

namespace engine {

// Moves every vertex of the group by what wayOf(vertex) gives, in camera space. Where the blur shows its way,
// that moves with it.
template <class WayOf>
void DisplaceVertices(const GroupRec& group, WayOf wayOf) {
  const uint32_t count = group.vertices.count;
  const bool isBlurred = group.flags & kGroupVectorBlur;
  BeginProgress(TempPString("Calculating displacement"), TempPString("Coordinate"), 0, int32_t(count), 0,
                count, 0);
  uint32_t done = 0;
  ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
    const Vec3 way = wayOf(vertex);
    Point& position = vertex.position;
    position = {position.x + way.x, position.y + way.y, position.z + way.z};
    if (isBlurred) {
      Vec3& motion = vertex.At<Vec3>(group.motionPlace);
      motion = {motion.x + way.x, motion.y + way.y, motion.z + way.z};
    }
    ++done;
    return WorkStep(done, int32_t(done));
  });
  EndProgress();
}

}  // namespace engine
