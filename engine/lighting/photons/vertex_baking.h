#pragma once

#include "engine/lighting/photons/baked_light.h"
#include "engine/lighting/photons/baked_mesh.h"

namespace engine {

extern const BakingTarget kVertexBaking;

Color3 VertexLightAt(const FacetRec& facet, const PlaceOnFacet& place);

}  // namespace engine
