#pragma once

#include "engine/lighting/area_lights/mesh_facet.h"

namespace engine {

// What the facet's surface shines by itself, as the mean of so many of its points. The surface may be uneven
// through maps, shaders and colours of vertices. Needs the ray tracer.
Color3 MeshLightEmission(const MeshLightFacet& facet, double sampleCount);

}  // namespace engine
