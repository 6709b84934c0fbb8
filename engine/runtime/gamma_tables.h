#pragma once

#include <cstdint>

// A frame has two gammas. The first is that of the scene's colours: bytes of facets, maps and the background.
// The second is that of the finished picture. Light adds up in between, where values are linear: as floats
// from 0 to 1, or as integers on a scale of 4080 (16 × 255), whose low four bits leave room for dithering.
namespace engine {

inline constexpr uint32_t kLinearOne = 4080;

struct GammaTables {
  bool mapGamma = false;      // the first gamma is not 1
  bool outputGamma = false;   // the second gamma is not 1
  bool converts = false;      // they differ
  float logarithmScale = -1;  // first gamma / ln 10, -1 without it

  float mapDecode[256] = {};  // a byte of the scene as linear light; without gamma a plain fraction
  uint32_t mapExpand[256] = {};
  uint32_t mapEncode[4097] = {};  // linear to a byte

  float outputDecode[256] = {};
  uint32_t SampleToLinear[256] = {};
  uint32_t SampleFromLinear[4097] = {};  // linear to 16 times a byte

  uint8_t conversion[256] = {};  // a byte of the scene as one of the picture
};
inline GammaTables gammaTables;

}  // namespace engine
