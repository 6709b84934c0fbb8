#pragma once

#include "engine/scene/group_records.h"

// Which way surfaces look that keep light. It is the same from wherever they are seen.
namespace engine {

// To the side from which the corners of a polygon run one way round. Points and lines look at the camera.
Vec3 OuterNormal(const FacetRec& facet);

// That of the vertex, if there is one. Its side is the front.
Vec3 FrontNormal(const FacetRec& facet, int corner);

}  // namespace engine
