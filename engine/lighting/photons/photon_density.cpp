#include "engine/lighting/photons/photon_density.h"

#include <cmath>
#include <numbers>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/irradiance.h"
#include "engine/scene/light_record.h"

namespace engine {

constexpr double kHalfSphere = 2 * std::numbers::pi;

// Polygons are like a square from afar. Under a falloff curve that is as large as all of them, and those that
// stay dark take light away; without one they give the same light however few of them shine.
static double SolidAngleOfSurface(const LightRec& light, double distance) {
  const AreaLightSampler& sampler = *light.sampler;
  if (light.flags3 & kLightMesh && !light.falloff) {
    const double side = std::sqrt(sampler.emittingArea);
    return RectangleSolidAngleOnAxis(side, side, distance);
  }
  return RectangleSolidAngleOnAxis(sampler.shape->width, sampler.shape->height, distance);
}

// Every part of the surface sends its photons evenly to all directions before it.
static double DensityBeforeSurface(const LightRec& light, double count, double distance) {
  const double before = light.sampler->shape->isTwoSided ? 0.5 : 1;
  return before * SolidAngleOfSurface(light, distance) / kHalfSphere * count / light.sampler->emittingArea;
}

// Into which the light sends its photons. A cone comes before everything else that it may have.
static double SolidAngle(const LightPhotonSettings& settings) {
  const LightRec& light = *settings.light;
  if (light.flags & kLightSpot) return (1 - light.outerCosine) * kHalfSphere;
  if (settings.Has(kPhotonsThroughWindow)) return settings.window.SolidAngle();
  return light.flags & kLightParallel ? kHalfSphere : 2 * kHalfSphere;
}

double PhotonDensity(const LightPhotonSettings& settings) {
  const LightRec& light = *settings.light;
  const double distance = settings.referenceDistance;
  if (!(distance > 0)) return 0;
  const bool isPoint = light.flags & kLightSpot || settings.Has(kPhotonsThroughWindow);
  if (!isPoint && light.sampler && light.sampler->shape) {
    return DensityBeforeSurface(light, settings.count, distance);
  }
  return settings.count / (SolidAngle(settings) * distance * distance);
}

}  // namespace engine
