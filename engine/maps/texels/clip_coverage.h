#pragma once

#include "engine/maps/texels/map_coordinates.h"

namespace engine {

// The share of the footprint that reaches the threshold.
void MapAlphaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                          float& value);
void MapLumaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                         float& value);

}  // namespace engine
