#pragma once

#include "engine/maps/texels/map_coordinates.h"

// Averages of a map over a footprint, laid over a value.
namespace engine {

void LerpMapAlpha(const MapImageRec& image, const MapFootprint& footprint, float amount, float& alpha);
void LerpMapColor(const MapImageRec& image, const MapFootprint& footprint, float amount, Color3& color);
void LerpMapARGB(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value);
void LerpMapMatted(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value);

// Gives the coverage. For BackgroundForRay, which is to lay pictures behind the scene over its colours as
// soon as a control file can bring some.
float CompositeMapLookup(const MapImageRec& image, const MapFootprint& footprint, float amount,
                         AlphaColor& value);

float MapLayerHeight(const MapLayerRec& layer, float x, float y);  // at the layer's own footprint

}  // namespace engine
