#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// The surface of a group in floats. Shading works on a copy that maps change from sample to sample; shader
// plug-ins see that copy.
struct MaterialRec {
  Color3 surface;
  Color3 ambientReflectance;
  Color3 specular;
  Color3 transparency;
  Color3 reflectivity;
  Color3 edgeTransparency;  // reached at grazing angles
  Color3 addedColor;
  Color3 diffuseFactors;
  Color3 translucency;
  Color3 luminous;

  float alpha = 1;
  float opacity = 1;
  float edgeOpacity = 1;
  float diffuseKnee = 1;  // light above it is no longer tinted by the surface
  float colorMix = 0;
  float luminousThreshold = 0;
  float visibility = 1;  // the scalar of the transparency colour: 1 is opaque, 0 hides the group
  float specularExponent = 200;
  float diffuseExponent = 1;
  float specularIntensity = 1;
  float refractionIndex = 1;
  float falloffWeight = 0, falloffPower = 0;

  // Falloff by the viewing angle of: diffuse factors, specular colour, reflectivity, ambient reflectance,
  // added colour, translucency.
  float termWeight[6] = {};
  float termPower[6] = {};

  uint32_t flags = 0;
  uint32_t flags2 = 0;

  struct Glossy {
    float blur = 0;
    uint32_t flags = 0;  // bit 0: jitter seeded from the screen position
    uint32_t rays = 8;
    float coneAngle = 5;  // degrees
  };
  Glossy glossyReflection, glossyRefraction;

  Color3 absorptionLogarithm;  // natural logarithms of the colour left after one thickness
  float absorptionThickness = 0;
  float volumeScale = 0;
  float shadowNormalizer = 1;

  struct Caustic {
    float source = 0, spread = 0, exponent = 0, receiver = 0;
  };
  Caustic refractionCaustic, reflectionCaustic;
};
static_assert(offsetof(MaterialRec, surface) == 0 && offsetof(MaterialRec, addedColor) == 72,
              "shader plug-ins read these two in place");

}  // namespace engine
