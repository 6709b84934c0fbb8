#pragma once

#include "engine/maps/map_records.h"

// Lookups in a map. x runs to the right from its first column and y upwards from its bottom row; texel (x, y)
// covers the square from there to (x + 1, y + 1).
namespace engine {

// ---- Single texels. What lies off the map gives false ----

bool MapTexelAddress(const MapImageRec& image, int32_t& x, int32_t& y);  // to a column and row of the pages
bool CubeTexelAddress(const MapImageRec& image, int32_t& face, int32_t& x, int32_t& y);
bool FetchTexelAlpha(const MapImageRec& image, int32_t x, int32_t y, float& alpha);
bool FetchTexelColor(const MapImageRec& image, int32_t x, int32_t y, Color3& color);
bool FetchTexel(const MapImageRec& image, int32_t x, int32_t y, AlphaColor& texel);
bool FetchCubeTexel(const MapImageRec& image, int32_t x, int32_t y, int32_t face, AlphaColor& texel);
void BlendTexelOverMatte(AlphaColor& texel, const MapImageRec& image);
void DecodeTexel(const MapImageRec& image, const uint8_t* bytes, AlphaColor& texel);  // as it lies in a page

void MapPointToImageCoords(const MapImageRec& image, float& u, float& v);  // for video sources

// ---- Averages over a footprint ----

struct MapFootprint {
  float x, y;           // its centre
  float width, height;  // in texels
};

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

// The share of the footprint that reaches the threshold.
void MapAlphaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                          float& value);
void MapLumaClipCoverage(const MapImageRec& image, const MapFootprint& footprint, float threshold,
                         float& value);

// ---- Averages blended over a value ----

void LerpMapAlpha(const MapImageRec& image, const MapFootprint& footprint, float amount, float& alpha);
void LerpMapColor(const MapImageRec& image, const MapFootprint& footprint, float amount, Color3& color);
void LerpMapARGB(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value);
void LerpMapMatted(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value);
float CompositeMapLookup(const MapImageRec& image, const MapFootprint& footprint, float amount,
                         AlphaColor& value);  // gives the coverage

float MapLayerHeight(const MapLayerRec& layer, float x, float y);  // at the layer's own footprint

}  // namespace engine
