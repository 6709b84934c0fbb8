#pragma once

#include <cstdint>
#include <span>

#include "engine/lighting/indirect_light/gi_settings.h"
#include "engine/lighting/indirect_light/glossy_cone.h"
#include "engine/maps/map_records.h"

// The surroundings of a scene as lights that are cut from an image: the brighter a part of it, the more of
// them shine there.
namespace engine {

// A region of the image.
struct HdriLightSample {
  Color3 color;      // summed over its texels, each by the room that it takes in space
  float weight = 0;  // its room in space, in means of all regions of its face
  uint32_t directionCount = 0;
  Vec3* directions = nullptr;          // within it; the first goes through its middle
  float coneCosine = 1, coneSine = 0;  // around the first one; it holds all others
};

struct HdriLight {
  int32_t count = 0;  // samples wanted, and then those there are: a small image has no more
  HdriLightSample* samples = nullptr;
  float normaliser = 1;                 // intensity of the surroundings
  float acceptanceCosine = 0;           // places look no further from their normal
  float overlapMaximum = 1;             // light that falls on the surface that gets most; 1 when all is dark
  const ToneCurveRec* curve = nullptr;  // for shares of that light

  // Whether places with this normal look there.
  bool Reaches(const HdriLightSample& sample, const Vec3& normal) const;
  // Adds what a surface mirrors of it.
  void Illuminate(const HdriLightSample& sample, const GlossyCone& cone, const Color3& light,
                  Color3& color) const;
};

// False without memory. Lights that want no samples get none.
bool SplitHdriIntoLights(const MapLayerRec& layer, const GiSettings& settings,
                         std::span<HdriLight* const> lights);

}  // namespace engine
