#include "engine/lighting/photons/photon_light.h"

#include "engine/lighting/diffuse_light_sum.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/photons/light_baking.h"
#include "engine/lighting/photons/photon_estimates.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// `flags`: of a light, or of all that bake.
static bool PhotonsShow(const ShadingSampleRec& sample, uint32_t flags) {
  return frame.pass.Gathers() || flags & kPhotonsInView || (flags & kPhotonsInRays && sample.parent);
}

static Color3 BakedLight(const ShadingSampleRec& sample) {
  if (!PhotonsShow(sample, photonMap.bakedFlags)) return {};
  Color3 light = BakedIlluminationAt(sample);
  if (indirectLight.ofPhotons && !frame.pass.Gathers()) ApplyPhotonAccumulationCurve(light);
  return light;
}

static PhotonQuery QueryAt(const ShadingSampleRec& sample) {
  constexpr float kClear = 0.0001f, kSameNormal = 0.00001f;
  PhotonQuery query{.place = Vec3Of(sample.point), .normal = sample.baseNormal};
  if (HighestPart(sample.material->translucency) >= kClear) query.sides = PhotonSides::both;
  if (frame.pass.Gathers()) {
    query.gatheredFrom = sample.eyeDistance;
    return query;
  }
  Vec3 turn;
  Vec3Subtract(turn, sample.normal, sample.baseNormal);
  if (LargestPart({turn.x, turn.y, turn.z}) > kSameNormal) query.shadingNormal = sample.normal;
  return query;
}

static bool MayLight(const ShadingSampleRec& sample, const LightPhotonSettings& settings) {
  return settings.light && !settings.Has(kPhotonsBake) && PhotonsShow(sample, settings.flags) &&
         LightActiveInPass(*settings.light) && MayShineOn(*settings.light, *sample.group);
}

void AddPhotonLight(ShadingSampleRec& sample) {
  if (!photonMap.isBuilt || sample.hasPhotonLight) return;
  sample.hasPhotonLight = true;
  Color3 sum = BakedLight(sample);
  const PhotonQuery query = QueryAt(sample);
  for (int32_t i = 0; i < photonMap.lights.count; ++i) {
    const LightPhotonSettings& settings = photonMap.lights[i];
    if (!MayLight(sample, settings)) continue;
    const auto& [front, back] = PhmpEstimate(i, query);
    sum += (front + back * sample.material->translucency) * settings.light->intensity;
  }
  sample.photonLight = sum;
  ShdwAddAmbientLight(sample, sum);
}

bool PhmpLightContribution(const ShadingSampleRec& sample, const LightRec& light) {
  if (!photonMap.isBuilt) return false;
  if (light.flags3 & kLightOwnsGroups) return true;  // it shines by photons only
  const LightPhotonSettings& settings = photonMap.lights[light.photonSettings];
  const bool bakes = settings.Has(kPhotonsBake);
  if (bakes && settings.Has(kPhotonsInView)) return true;
  const bool isIndirect = frame.globalIllumination && light.flags3 & kLightGlobal && !light.map;
  if (!PhotonsShow(sample, bakes ? photonMap.bakedFlags : settings.flags)) return isIndirect;
  return settings.Has(kPhotonsAreDirect) || (bakes && isIndirect && !frame.pass.Gathers());
}

}  // namespace engine
