#include "engine/lighting/indirect_light/hdr_light.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/lighting/indirect_light/face_energies.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

// Cuts lights from the faces of a map.
class LightCutter {
 public:
  explicit LightCutter(const MapLayerRec& layer) : energies(layer), directions(layer) {}
  ~LightCutter() {
    regions.Free();
    parts.Free();
    samples.Free();
  }
  LightCutter(const LightCutter&) = delete;

  bool Measure() { return energies.Measure(); }

  // False without memory; the light may have some already.
  bool Cut(HdriLight& light) {
    samples.count = parts.count = 0;
    directionCount = 0;
    const FaceEnergies::Shares shares = energies.ShareLightsAmongFaces(light.count);
    for (int32_t face = 0; face < int32_t(shares.size()); ++face) {
      if (shares[size_t(face)] > 0 && !CutFace(face, shares[size_t(face)])) return false;
    }
    light.count = int32_t(samples.count);
    return light.count == 0 || (FillDirections(light) && FindMostLight(light));
  }

 private:
  struct Part {
    int32_t face;
    SplitRegion region;
  };

  bool CutFace(int32_t face, int64_t lights) {
    constexpr float kMeanDirections = 32, kFewest = 4, kMost = 128;
    if (!energies.Split(face, lights, regions)) return false;
    const int64_t first = samples.count;
    double room = 0;
    for (const SplitRegion& region : regions) {
      const AlphaColor sum = energies.SumOf(face, region);
      if (errors.AbortFlag) return false;
      room += sum.alpha;
      if (!parts.Append({face, region}) || !samples.Append({.color = sum.color, .weight = sum.alpha}))
        return false;
    }
    const double mean = room / double(regions.count);
    for (int64_t i = first; i < samples.count; ++i) {
      if (!CheckHostNowAndThen(i)) return false;
      HdriLightSample& sample = samples[i];
      sample.weight = mean > 0 ? float(sample.weight / mean) : 0;
      sample.directionCount = uint32_t(std::clamp(kMeanDirections * sample.weight, kFewest, kMost));
      directionCount += sample.directionCount;
    }
    return true;
  }

  bool FillDirections(HdriLight& light) {
    auto* next = static_cast<Vec3*>(EngineAlloc(directionCount * sizeof(Vec3)));
    if (!next) return false;
    for (int64_t i = 0; i < samples.count; ++i) {
      if (!CheckHostNowAndThen(i)) return false;
      samples[i].directions = next;
      next += samples[i].directionCount;
      Scatter(samples[i], parts[i], uint32_t(i));
    }
    light.samples = samples.items;
    samples = {};
    return true;
  }

  void Scatter(HdriLightSample& sample, const Part& part, uint32_t number) const {
    constexpr uint32_t kFirstSeed = 2184;
    const SplitRegion& region = part.region;
    const double x = (region.left + region.right) / 2.0, y = (region.top + region.bottom) / 2.0;
    RandomSteps random{number + kFirstSeed};
    sample.directions[0] = directions.At(part.face, x, y);
    for (uint32_t i = 1; i < sample.directionCount; ++i) {
      const double across = random.Offset() * region.Width() / 2,
                   down = random.Offset() * region.Height() / 2;
      sample.directions[i] = directions.At(part.face, x + across, y + down);
      sample.coneCosine = std::min(sample.coneCosine, Vec3Dot(sample.directions[0], sample.directions[i]));
    }
    sample.coneSine = std::sqrt(std::max(1 - sample.coneCosine * sample.coneCosine, 0.0f));
  }

  // Tries surfaces that face a light. Those near one that has been tried get about as much.
  bool FindMostLight(HdriLight& light) {
    constexpr float kNear = 0.9659258f;  // cosine of 15 degrees
    GrowArray<bool> isTried;
    if (!isTried.Reserve(light.count)) return false;
    isTried.count = light.count;
    std::ranges::fill(isTried, false);
    double most = 0;
    for (int32_t i = 0; i < light.count; ++i) {
      if (isTried[i]) continue;
      if (!CheckHostCallback()) return false;
      double sum = 0;
      for (int32_t j = 0; j < light.count; ++j) {
        const float cosine = Vec3Dot(light.samples[i].directions[0], light.samples[j].directions[0]);
        if (cosine < light.acceptanceCosine) continue;
        sum += cosine * HighestPart(light.samples[j].color);
        if (cosine > kNear) isTried[j] = true;
      }
      most = std::max(most, sum);
    }
    light.overlapMaximum = most > 0 ? float(most) : 1;
    isTried.Free();
    return true;
  }

  FaceEnergies energies;
  const MapDirections directions;
  GrowArray<SplitRegion> regions;  // of a face
  GrowArray<Part> parts;           // of all faces, with a sample for each
  GrowArray<HdriLightSample> samples;
  uint64_t directionCount = 0;  // of all samples
};

void FreeLight(HdriLight& light) {
  if (light.samples) EngineFree(light.samples[0].directions);
  EngineFree(light.samples);
  EngineFree(const_cast<ToneCurveRec*>(light.curve));
  light.samples = nullptr;
  light.curve = nullptr;
  light.count = 0;
}

}  // namespace

bool SplitHdriIntoLights(const MapLayerRec& layer, const GiSettings& settings,
                         std::span<HdriLight* const> lights) {
  const auto wantsSamples = [](const HdriLight* light) { return light->count > 0; };
  if (std::ranges::none_of(lights, wantsSamples)) return true;
  LightCutter cutter(layer);
  bool isDone = cutter.Measure();
  for (HdriLight* light : lights) {
    if (!isDone || !wantsSamples(light)) continue;
    light->normaliser = settings.surroundingsIntensity;
    light->acceptanceCosine = float(std::cos(settings.coneAngle * std::numbers::pi / 360));
    isDone = MakeLightCurve(layer.image.toneCurve, light->curve) && cutter.Cut(*light);
  }
  if (isDone) return true;
  for (HdriLight* light : lights) FreeLight(*light);
  return false;
}

// ---- On a surface ----

bool HdriLight::Reaches(const HdriLightSample& sample, const Vec3& normal) const {
  return Vec3Dot(normal, sample.directions[0]) >= acceptanceCosine;
}

void HdriLight::Illuminate(const HdriLightSample& sample, const GlossyCone& cone, const Color3& light,
                           Color3& color) const {
  const float farthest = sample.coneCosine * cone.cosine - sample.coneSine * cone.sine;
  if (Vec3Dot(sample.directions[0], cone.mirrored) < farthest) return;
  float sum = 0;
  for (const Vec3& direction : std::span(sample.directions, sample.directionCount)) {
    const float inside = Vec3Dot(direction, cone.mirrored) - cone.cosine;
    const float height = Vec3Dot(direction, cone.normal);
    if (inside < 0 || height < 0) continue;
    sum += std::sqrt(inside / (1 - cone.cosine)) * CurvePower(height, cone.settings->exponent);
  }
  const float share = cone.settings->scale * cone.strength / float(sample.directionCount);
  color += light * (sum * share / (normaliser > 0 ? normaliser : 1));
}

}  // namespace engine
