#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// Bits of MaterialRec::flags, how the surface is shaded.
enum MaterialFlag : uint32_t {
  kMaterialFresnelTransmission = 1u << 0,
  kMaterialTintReflectivity = 1u << 1,  // by the surface colour
  kMaterialTintSpecular = 1u << 2,
  kMaterialSurfaceTransparency = 1u << 3,
  kMaterialPremultiplied = 1u << 4,
  kMaterialRestTransparency = 1u << 5,
  kMaterialTintAddedColor = 1u << 6,
  kMaterialBoostTransmission = 1u << 7,
  kMaterialCausticTint = 1u << 8,              // mirrored caustics take the material's tint
  kMaterialCausticFresnel = 1u << 9,           // light on its way through glass is mirrored too
  kMaterialVisibilityTranslucency = 1u << 10,  // translucency follows the group's opacity
  kMaterialFresnelReflection = 1u << 11,
  kMaterialPlainOpacity = 1u << 12,    // no falloff by angle
  kMaterialDullInside = 1u << 13,      // no highlights where it is seen from inside
  kMaterialOpacityApplied = 1u << 14,  // absorbs inside; the opacity is in the other terms already
  kMaterialNoIndirectLight = 1u << 15,
};

// Bits of MaterialRec::attributeFlags, how the group as a whole is rendered. In the attributes of a texture
// map they say instead which terms the map replaces.
enum AttributeFlag : uint32_t {
  kAttributePlaneShadows = 1u << 0,
  kAttributeUnshadowed = 1u << 1,  // takes no shadows
  kAttributeNoShadow = 1u << 2,    // casts none, and hides no lens flares
  kAttributeShadowCatcher = 1u << 3,
  kAttributeAlphaOpacity = 1u << 5,
  kAttributeOpaque = 1u << 6,
  kAttributeOwnColor = 1u << 7,
  kAttributeFacingTest = 1u << 13,
  kAttributeLowerKnee = 1u << 14,
};
constexpr int kAttributeLevelShift = 8;  // four bits: the rendering level less one

// Parts of a material that need work at each sample, since maps, shaders or the viewing angle change them.
enum MaterialChannel : uint32_t {
  kChannelSurface = 1u << 0,
  kChannelAmbient = 1u << 1,
  kChannelSpecular = 1u << 2,
  kChannelTransparency = 1u << 3,
  kChannelReflectivity = 1u << 4,
  kChannelAddedColor = 1u << 5,
  kChannelDiffuseFactors = 1u << 6,
  kChannelTranslucency = 1u << 7,
  kChannelEdgeTransparency = 1u << 8,
  kChannelTransparencyWeight = 1u << 9,
  kChannelTermWeight =
      1u << 10,  // and the next five: diffuse, specular, reflective, ambient, added, translucent
  kChannelSpecularShape = 1u << 16,
  kChannelRefractionIndex = 1u << 17,
  kChannelReflectionBlur = kChannelRefractionIndex,  // they change and return together
  kChannelDiffuseExponent = 1u << 18,
  kChannelLuminous = 1u << 19,
  kChannelLuminousThreshold = 1u << 20,
  kChannelAlpha = 1u << 21,
  kChannelOpacity = 1u << 22,
  kChannelDiffuseKnee = 1u << 23,
  kChannelColorMix = 1u << 24,
  kChannelTransparencyPower = 1u << 25,
  kChannelTermPower = 1u << 26,  // and the next five, as the weights
};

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
  float opacity = 1;         // 0 hides the group
  float initialOpacity = 1;  // of a sample, if the group is transparent
  float edgeOpacity = 1;
  float diffuseKnee = 1;  // light above it is no longer tinted by the surface
  float colorMix = 0;
  float luminousThreshold = 0;
  float specularExponent = 200;
  float diffuseExponent = 1;
  float specularIntensity = 1;
  float refractionIndex = 1;
  float falloffWeight = 0, falloffPower = 0;

  // Falloff by the viewing angle of: diffuse factors, specular colour, reflectivity, ambient reflectance,
  // added colour, translucency.
  float termWeight[6] = {};
  float termPower[6] = {};

  uint32_t flags = 0;           // MaterialFlag
  uint32_t attributeFlags = 0;  // AttributeFlag

  struct Glossy {
    float blur = 0;
    uint32_t flags = 0;  // bit 0: jitter seeded from the screen position
    uint32_t rays = 8;
    float coneAngle = 5;  // degrees
  };
  Glossy glossyReflection, glossyRefraction;

  float absorptionThickness = 0;

  // See AttributeRec.
  float volumeTransmission = 0;
  float volumeScale = 0;
  Color3 absorptionLogarithm;  // natural logarithms of the colour left after the volume's scale
  float scattering = 0, scatteringDepth = 0;

  struct Caustic {
    float source = 0, spread = 1, exponent = 1, receiver = 1;
  };
  Caustic refractionCaustic, reflectionCaustic;
  Color3 causticTint{1, 1, 1};
};
static_assert(offsetof(MaterialRec, surface) == 0 && offsetof(MaterialRec, addedColor) == 72,
              "shader plug-ins read these two in place");

}  // namespace engine
