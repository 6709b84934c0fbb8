#pragma once

#include <cstdint>

namespace plugins {

// How a material rounds its edges, as the scene stores it: 14 words, the most significant byte first.
struct EdgrelParameters {
  uint32_t magic, version;
  uint32_t isColored;       // blends the bevel's colour into the surface
  uint8_t color[4];         // red, green and blue behind a byte that is not used
  uint8_t olderColor[4];    // the same; for hosts that are too old for bevels
  int32_t weightSource;     // which part of the surface's colour weakens the bevel; see EdgrelWeightSource
  float exponent;           // of the way from the bevel's border to the edge
  uint32_t bendsNormals;    // as if the edge were round
  float normalStrength;     // below 1 bends them less
  float normalLimit;        // the higher, the further away from the eye they may be bent
  float edgeWidth;          // of the bevel,
  float cornerWidth;        // and near corners
  float cornerRadius;       // where corners round all edges together
  float cornerBlendRadius;  // where one width passes into the other
};

// False for data that is none of Edgrel's.
bool EdgrelParseParameters(const void* data, uint32_t size, EdgrelParameters& out);

}  // namespace plugins
