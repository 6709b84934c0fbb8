#include "engine/lighting/photons/baking_normals.h"

#include <limits>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/surface_values.h"

namespace engine {

static Vec3 TowardsCamera(const Point& from) {
  Vec3 way{float(-from.x), float(-from.y), float(-from.z)};
  const bool hasWay =
      frame.camera.projection.perspective && Vec3Normalize(way, std::numeric_limits<float>::min());
  return hasWay ? way : Vec3{0, 0, -1};
}

Vec3 OuterNormal(const FacetRec& facet) {
  if (facet.VertexCount() < 3) return TowardsCamera(facet.vertex[0]->InSpace());
  const Vec3 shown = PlaneNormal(facet);
  return facet.flags & kFacetFlipped ? Opposite(shown) : shown;
}

Vec3 FrontNormal(const FacetRec& facet, int corner) {
  const GroupRec& group = *facet.group;
  if (!(group.flags & kGroupHasNormals)) return OuterNormal(facet);
  Vec3 normal = facet.vertex[corner]->At<Vec3>(group.normalPlace);
  return Vec3Normalize(normal, std::numeric_limits<float>::min()) ? normal : OuterNormal(facet);
}

}  // namespace engine
