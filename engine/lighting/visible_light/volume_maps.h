#pragma once

#include "engine/lighting/visible_light/volume_geometry.h"

// The colour that a light's projected map gives to its volume. Beside the map and behind the light it is
// black.
namespace engine {

Color3 VolumeMapAtPoint(const MapLayerRec& layer, const Point& point);

// The mean of so many places where the segment crosses the map's light, or the colour in their middle.
Color3 VolumeMapAlongSegment(const MapLayerRec& layer, const VolumeSegment& segment, uint32_t steps);

}  // namespace engine
