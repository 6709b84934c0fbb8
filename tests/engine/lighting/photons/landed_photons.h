#pragma once

#include <algorithm>
#include <functional>
#include <numbers>
#include <random>

#include "engine/lighting/photons/photon_estimates.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

// Photons of white lamps at the origin, which shine along z, on a wall before them.
class LandedPhotons {
 public:
  LandedPhotons() {
    InitHeaps(1 << 30);
    photonMap = {};
    photonSearch = {};
  }
  ~LandedPhotons() {
    photonMap = {};
    photonSearch = {};
    FreeAllHeaps();
  }
  LandedPhotons(const LandedPhotons&) = delete;

  LightPhotonSettings& AddLamp(LightRec& light) {
    light.photonSettings = int32_t(photonMap.lights.count);
    LightPhotonSettings settings;
    settings.light = &light;
    settings.flags = kPhotonsInView | kPhotonsAreDirect;
    settings.count = 1'000'000;
    settings.referenceDistance = 10;
    std::ranges::fill(settings.radius, 1.0f);
    photonMap.lights.Append(settings);
    return photonMap.lights[light.photonSettings];
  }

  struct Start {
    Vec3 place, direction;
  };
  // All photons of the light, of which those are kept that land near the middle.
  void Shine(const LightRec& light, double distance, const std::function<Start()>& send) {
    const Vec3 facing{0, 0, -1};
    const double nearby = distance / 4;
    for (int32_t i = 0; i < photonMap.lights[light.photonSettings].count; ++i) {
      const auto [from, direction] = send();
      if (!(direction.z > 0)) continue;
      const double way = distance / direction.z;
      const Vec3 place{float(from.x + direction.x * way), float(from.y + direction.y * way), float(distance)};
      if (std::fabs(place.x) < nearby && std::fabs(place.y) < nearby) Land(light, place, direction, facing);
    }
  }
  void Land(const LightRec& light, const Vec3& place, const Vec3& direction, const Vec3& facing,
            uint32_t kind = Photon::kIsDirect) {
    photonMap.photons.Append({.place = place,
                              .path = PackDirection(direction) | uint32_t(light.photonSettings) | kind,
                              .normal = PackDirection(facing),
                              .power = PackPower({1, 1, 1})});
  }

  // Evenly spread over the part of the sphere around z where z is above the least cosine.
  Vec3 Direction(double leastCosine) {
    const double cosine = leastCosine + (1 - leastCosine) * Share();
    const double angle = 2 * std::numbers::pi * Share(), sine = std::sqrt(1 - cosine * cosine);
    return {float(std::cos(angle) * sine), float(std::sin(angle) * sine), float(cosine)};
  }
  double Share() { return std::uniform_real_distribution<>()(random); }

 private:
  std::mt19937 random{1};
};

}  // namespace engine
