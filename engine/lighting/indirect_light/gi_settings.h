#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Global illumination, as a scene asks for it: the light that places get over other surfaces and from all
// around the scene.
namespace engine {

struct GiSettings {
  enum Surroundings : int32_t {
    painted,  // as mirrors show them
    plain,    // one colour
    image     // lights cut from a picture
  };
  struct Highlights {  // that an image makes on shining surfaces
    uint32_t enabled = 0;
    float scale = 0, coneScale = 0, exponent = 0;
  };

  uint32_t enabled = 0;
  int32_t directions = 0;     // in which a place in the picture looks for light,
  int32_t hitDirections = 0;  // and one that a ray has hit
  float coneAngle = 0;        // degrees; they lie within it, around the normal
  int32_t gridLevel = 0;      // 2 to this power: the distance of the places that always look, in pixels
  float normalTolerance = 0;  // degrees; between places that may share their light
  float colorPrecision = 0;   // the higher, the less their light may differ
  float interpolationThreshold = 0;
  uint32_t showsSamples = 0;  // places that have looked get the marker's colour
  Color3 marker;

  uint32_t isSurrounded = 0;  // light comes from all around the scene
  float surroundingsIntensity = 0;
  int32_t surroundings = painted;
  Color3 plainColor;
  int32_t hasOcclusionDistance = 0;
  float occlusionDistance = 0;  // what is this far away no longer hides the surroundings; 0: it always does
  Highlights highlights;

  int32_t bounces = 0;         // surfaces on the light's way
  float diffuseFactor = 0;     // of what these surfaces scatter,
  float luminousFactor = 0;    // and of what they shine by themselves
  float saturationFactor = 0;  // see AccumulationSetParameters
};

// At the control file's position; nothing when there are none. Behind them the file has the surroundings of
// the scene, which rays see also without global illumination.
void GillReadSettings();

}  // namespace engine
