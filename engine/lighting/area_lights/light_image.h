#pragma once

#include "engine/lighting/area_lights/area_light_sampler.h"

// The gel of a rectangle, which colours its nodes.
namespace engine {

// False without memory. Nodes that follow the bright parts of a picture, if the light has one.
bool BuildImageNodes(const LightRec& light, int64_t count);

Color3 NodeColor(const LightRec& light, const AreaLightNode& node);

// A picture only says where the light comes from: its own exposure cancels out. Without the light's
// intensity.
Color3 ImageColour(const AreaLightSampler& sampler, const Color3& color, float normalizer);

}  // namespace engine
