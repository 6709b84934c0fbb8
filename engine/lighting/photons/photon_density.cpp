#include "engine/lighting/photons/photon_density.h"

#include <numbers>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/irradiance.h"
#include "engine/scene/light_record.h"

namespace engine {

constexpr double kHalfSphere = 2 * std::numbers::pi;

// Every part of the rectangle sends its photons evenly to all directions before it.
static double DensityBeforeArea(const AreaLightSampler& sampler, double count, double distance) {
  const AreaLightShape& shape = *sampler.shape;
  const double before = shape.isTwoSided ? 0.5 : 1;
  return before * RectangleSolidAngleOnAxis(shape.width, shape.height, distance) / kHalfSphere * count /
         sampler.emittingArea;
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
    return DensityBeforeArea(*light.sampler, settings.count, distance);
  }
  return settings.count / (SolidAngle(settings) * distance * distance);
}

}  // namespace engine
