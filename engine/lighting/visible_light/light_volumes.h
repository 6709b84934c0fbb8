#pragma once

#include "engine/runtime/noise_texture.h"
#include "engine/scene/light_record.h"

// Lights that show in the space that they shine through.
namespace engine {

enum VolumeFlag : uint32_t {
  kVolumeLengthLimit = 1u << 20,  // a short way through it shows less
  kVolumeShadowPower = 1u << 21,  // the shadow exponent is not 1
  kVolumeNoise = 1u << 22,
  kVolumeShadows = 1u << 23,        // the light's shadow buffer cuts it
  kVolumeEndsAtSurface = 1u << 24,  // a view ray's way through it ends where the ray does
  kVolumeSpill = 1u << 25,          // shows on surfaces only,
  kVolumeRing = 1u << 26,           // as a ring
  kVolumePower = 1u << 27,          // the exponent is not 1
  kVolumePowerAbove1 = 1u << 28,    // else the exponent is stored as its reciprocal
  kVolumeMixesRgb = 1u << 29,       // else hues
  kVolumeAdds = 1u << 31,           // to the other lights of a view ray, which otherwise show their maximum
};

struct LightVolumeRec {
  NoiseTextureRec noise;  // in camera space
  float inverseLengthLimit = 0, squaredLengthLimit = 0;
  float outerRadius = 0, innerRadius = 0;  // dark from the one on, full up to the other
  float exponent = 1;
  float intensity = 1;  // opacity where it is full
  float shadowExponent = 1;
  Color3 innerColor, outerColor;
  struct Hsv {
    float hue = 0, saturation = 0, value = 0;
  } innerHsv, outerHsv;  // hues from 0 to 6, and on beyond where the way between the two is shorter
  uint32_t shadowSteps = 0;
  uint32_t flags = 0;  // VolumeFlag
};

enum class VolumeRay : uint32_t { view, traced };

// What the volume adds to a ray between two points. False, and the results unchanged, when it adds nothing.
bool VolumeLightAlongRay(const LightRec& light, const LightVolumeRec& volume, VolumeRay ray, float& opacity,
                         Color3& color, const Point& start, const Point& end);

}  // namespace engine
