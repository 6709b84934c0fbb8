#pragma once

#include "engine/maps/map_records.h"

// Single texels. What lies off the map gives false.
namespace engine {

bool FetchTexelAlpha(const MapImageRec& image, int32_t x, int32_t y, float& alpha);
bool FetchTexelColor(const MapImageRec& image, int32_t x, int32_t y, Color3& color);
bool FetchTexel(const MapImageRec& image, int32_t x, int32_t y, AlphaColor& texel);
bool FetchCubeTexel(const MapImageRec& image, int32_t x, int32_t y, int32_t face, AlphaColor& texel);
void BlendTexelOverMatte(AlphaColor& texel, const MapImageRec& image);

// For those who have read a texel's bytes from a page. Whole rows are better read by a TexelReader, as
// FaceEnergies does it.
void DecodeTexel(const MapImageRec& image, const uint8_t* bytes, AlphaColor& texel);

}  // namespace engine
