#pragma once

#include "engine/maps/map_records.h"

// Places on a map. x runs to the right from its first column and y upwards from its bottom row; texel (x, y)
// covers the square from there to (x + 1, y + 1).
namespace engine {

struct MapFootprint {
  float x, y;           // its centre
  float width, height;  // in texels
};

// To a column and row of the pages. What lies off the map gives false.
bool MapTexelAddress(const MapImageRec& image, int32_t& x, int32_t& y);
bool CubeTexelAddress(const MapImageRec& image, int32_t& face, int32_t& x, int32_t& y);

void MapPointToImageCoords(const MapImageRec& image, float& u, float& v);  // for video sources

}  // namespace engine
