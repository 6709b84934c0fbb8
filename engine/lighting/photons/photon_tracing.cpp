#include "engine/lighting/photons/photon_tracing.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/photons/photon_directions.h"
#include "engine/lighting/photons/photon_memory.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/illumination.h"

namespace engine {

constexpr float kFaintest = 1.0f / 255;

namespace {

// One photon on its way.
class PhotonPath {
 public:
  PhotonPath(RayContextRec& ray, int32_t place, uint32_t seed, const Color3& power)
      : ray(ray),
        place(place),
        settings(photonMap.lights[place]),
        light(*settings.light),
        random{seed},
        power(power) {}

  // What becomes of it at the surface that it has come to. False when it ends there.
  bool Meet() {
    const ShadingSampleRec& sample = ray.sample;
    way += ray.hit.distance;
    if (sample.opacity == 0) {
      GoThrough(ray, ray.direction);
      return ++crossings < kMostCrossings;
    }
    if ((light.map || light.gel) && !std::exchange(isFiltered, true)) {  // at the first surface only
      FilterLight(ray, light, power);
      if (!IsVisible()) return false;
    }
    const float taken = sample.opacity * (1 - MeanPart(sample.transmission));
    return Takes(taken) ? Reflect() : Transmit();
  }

 private:
  // Total reflection would keep it in clear glass for ever, and each one counts as many surfaces.
  static constexpr int kMostCrossings = 1000, kCrossingsOfReflection = 20;

  // Into the surface or on behind it: the photon stands for those that went the other way.
  bool Takes(float share) {
    constexpr float kRarest = 0.1f;  // or else a few photons would be very bright
    const bool takes = share > random.Fraction();
    power *= 1 / std::max(takes ? share : 1 - share, kRarest);
    return takes;
  }

  bool IsVisible() const { return HighestPart(power) >= kFaintest; }

  bool Transmit() {
    power *= ray.sample.transmission;
    if (!(ray.sample.flags & kFeatureRefractsRays)) {
      GoThrough(ray, ray.direction);
    } else if (!GoBent(ray)) {
      crossings += kCrossingsOfReflection;
    }
    return ++crossings < kMostCrossings;
  }

  bool Reflect() {
    constexpr float kBlack = 0.001f;
    const float opacity = ray.sample.opacity;
    const Color3 mirrored = ray.sample.material->reflectivity * opacity,
                 scattered = ReflectedColor(ray.sample) * opacity;
    const float mirrors = MeanPart(mirrored), scatters = MeanPart(scattered);
    if (!(mirrors + scatters >= kBlack)) return false;
    if (mirrors / (mirrors + scatters) > random.Fraction()) {
      power *= mirrored;
      Leave(Mirrored(ray.direction, PointFromVec3(ray.sample.normal)));
    } else if (!Scatter(scattered)) {
      return false;
    }
    isDirect = false;
    return ++bounces <= settings.mostBounces && IsVisible();
  }

  bool Scatter(const Color3& color) {
    if (!(HighestPart(color) >= kFaintest)) return false;
    ApplyFalloff();
    if (!isDirect || settings.Has(kPhotonsAreDirect)) Land();
    const float survival =
        settings.Has(kPhotonsAskSurface) ? ray.sample.group->photonReflectance : settings.survival;
    if (survival < random.Fraction()) return false;
    Dim(Desaturated(color, 1 - std::max(photonMap.saturation, 0.0f)));
    Leave(ScatteredDirection(random, ray.sample.normal));
    way = 0;
    return true;
  }

  // The curve says how brightly the light shines on surfaces. What they scatter thins out by itself.
  void ApplyFalloff() {
    if (light.falloff && !hasScattered) falloff = float(FalloffRelative(*light.falloff, way));
    hasScattered = true;
  }

  // What the surface shines by itself goes with the photon.
  void Dim(const Color3& color) {
    if (!(ray.sample.flags & kFeatureAddedColor)) {
      power *= color;
      return;
    }
    const Color3& added = ray.sample.material->addedColor;
    power = Min(power * (added + color), Max(power, added));
  }

  // Smooth and bumpy normals may send it into the surface.
  void Leave(const Point& direction) {
    const Point side = PointFromVec3(ray.sample.facetNormal);
    GoBack(ray, PointDot(direction, side) < 0 ? Mirrored(direction, side) : direction);
  }

  // Close to the light they lie so densely that some stand for all.
  float ShareThatStays() const {
    constexpr double kGrazing = 0.0001, kLeast = 0.1, kNear = 0.25;
    const double near = kNear * settings.referenceDistance;
    if (!(way < near)) return 1;
    const double cosine = std::fabs(PointDot(ray.direction, PointFromVec3(ray.sample.baseNormal)));
    return float(std::clamp(way / std::max(cosine, kGrazing) / near, kLeast, 1.0));
  }

  void Land() {
    const float share = ShareThatStays();
    if (share < 1 && share <= random.Fraction()) return;
    const Color3 landed = power * (falloff / share);
    if (!std::isfinite(landed.red + landed.green + landed.blue)) return;  // maps and shaders hold anything

    Photon photon{.place = Vec3Of(ray.hit.point)};
    photon.path = PackDirection(Vec3Of(ray.direction)) | uint32_t(place);
    if (isDirect) photon.path |= Photon::kIsDirect;
    photon.normal = PackDirection(ray.sample.baseNormal);
    photon.power = PackPower(landed);
    AddTo(photonMap.photons, photon);
  }

  RayContextRec& ray;
  const int32_t place;
  const LightPhotonSettings& settings;
  const LightRec& light;
  RandomSteps random;
  Color3 power;
  double way = 0;  // since the light, or the last surface that scattered it
  bool isFiltered = false, isDirect = true, hasScattered = false;
  float falloff = 1;
  int bounces = 0, crossings = 0;
};

}  // namespace

PhotonTracing::PhotonTracing(int32_t light) : light(light), ray(*RaytPushContextClamped()) {}
PhotonTracing::~PhotonTracing() { RaytPopContext(); }

void PhotonTracing::PhmpTracePhoton(uint32_t seed, const Point& from, const Point& direction,
                                    const Color3& power, FacetRec* facet) {
  SendParticle(ray, source, from, direction, facet);
  PhotonPath path(ray, light, seed, power);
  while (CheckHostCallback() && FindSurface(ray) && path.Meet()) continue;
}

}  // namespace engine
