#pragma once

#include "engine/maps/texels/map_coordinates.h"

// Averages of a map over a footprint.
namespace engine {

void SetFilterSamples(MapImageRec& image, uint32_t sampleCount);  // 0 stands for 5

// `coverage` comes in as an amount and goes out times the share of the footprint that lies on the map.
float MapFootprintCoverage(const MapImageRec& image, const MapFootprint& footprint, float value);
void FilterMapAlpha(const MapImageRec& image, const MapFootprint& footprint, float& alpha, float& coverage);
void FilterMapARGB(const MapImageRec& image, const MapFootprint& footprint, AlphaColor& result,
                   float& coverage);

// The alpha of the result is the coverage times the value; Premultiplied weights texels by their alpha.
AlphaColor FilterMapColor(const MapImageRec& image, const MapFootprint& footprint, float value);
AlphaColor FilterMapPremultiplied(const MapImageRec& image, const MapFootprint& footprint, float value);

// What comes in as the result stands for texels off the map.
void MapBoxFilter(const MapImageRec& image, const MapFootprint& footprint, AlphaColor& result);
void CubeMapBoxFilter(const MapImageRec& image, int32_t face, const MapFootprint& footprint,
                      AlphaColor& result);

}  // namespace engine
