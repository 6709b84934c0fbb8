#include "engine/lighting/photons/photon_emission.h"

#include <cmath>
#include <string>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/photons/photon_source.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"

namespace engine {

// ---- One photon after the other ----

PhotonSource::PhotonSource(int32_t place)
    : settings(photonMap.lights[place]),
      light(*settings.light),
      axes(AxesOf(light.transform)),
      unit(1 / light.intensity),
      random{uint32_t(settings.count)},
      tracing(place) {
  const std::string which =
      "Light " + std::to_string(place + 1) + " of " + std::to_string(photonMap.lights.count);
  BeginProgress("Emitting photons", which.c_str(), uint32_t(settings.count));
}
PhotonSource::~PhotonSource() { EndProgress(); }

void PhotonSource::Send(const PhotonFan& fan, const Point& direction, const Color3& power) {
  constexpr uint32_t kStep = 1000;
  tracing.PhmpTracePhoton(random.Step(), fan.from, direction, power, fan.facet);
  if (++sent % kStep == 0) WorkStep(sent, 0);
}

// ---- Lights that shine from a point ----

static PhotonFan FanOf(const PhotonSource& source, double leastCosine) {
  return {source.light.position, source.axes, leastCosine, double(source.settings.count)};
}

static void EmitThroughWindow(PhotonSource& source, const Color3& power) {
  const PhotonWindow& window = source.settings.window;
  const double solidAngle = window.SolidAngle();
  if (!(solidAngle > 0)) return;
  const double x = window.width / 2, y = window.height / 2, z = window.Distance();
  PhotonFan fan = FanOf(source, window.OuterCosine());
  constexpr double kWholeTurn = 2 * std::numbers::pi_v<float>;
  fan.count = TruncateToInt((1 - fan.leastCosine) * kWholeTurn / solidAngle * fan.count);
  source.Send(fan, power, [=](const Point& towards) {
    const bool passes =
        std::fabs(z * towards.x) <= x * towards.z && std::fabs(z * towards.y) <= y * towards.z;
    return passes ? 1 : -1;
  });
}

static void EmitSpot(PhotonSource& source, const Color3& power) {
  const double outer = source.light.outerCosine, inner = source.light.innerCosine;
  source.Send(FanOf(source, outer), power, [=](const Point& towards) {
    return towards.z < inner ? (towards.z - outer) / (inner - outer) : 1;
  });
}

static void PhmpEmitPointLight(PhotonSource& source) {
  const Color3 power = source.light.color * source.unit;
  const bool isParallel = source.light.flags & kLightParallel;
  if (source.light.flags & kLightSpot && !isParallel) return EmitSpot(source, power);
  if (source.settings.Has(kPhotonsThroughWindow)) return EmitThroughWindow(source, power);
  source.Send(FanOf(source, isParallel ? kForwards : kAllAround), power);
}

// ---- All lights ----

static void PhmpEmitSamplerLight(PhotonSource& source) {
  const LightRec& light = source.light;
  if (light.flags & kLightSpot) return EmitFromDisc(source);
  if (!light.sampler->shape) return EmitFromBall(source);
  light.flags3& kLightMesh ? EmitFromMesh(source) : EmitFromRectangle(source);
}

bool PhmpEmitPhotons(int32_t place) {
  const LightPhotonSettings& settings = photonMap.lights[place];
  const LightRec& light = *settings.light;
  if (settings.count <= 0) return true;
  if (!(settings.referenceDistance > 0) || !(LargestPart(light.color) > 0) ||
      !std::isfinite(light.intensity)) {
    return false;
  }
  PhotonSource source(place);
  const bool shinesFromPoint = !light.sampler || settings.Has(kPhotonsThroughWindow);
  shinesFromPoint ? PhmpEmitPointLight(source) : PhmpEmitSamplerLight(source);
  return source.HasSent();
}

}  // namespace engine
