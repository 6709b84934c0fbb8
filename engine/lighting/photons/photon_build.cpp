#include "engine/lighting/photons/photon_build.h"

#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/photons/light_baking.h"
#include "engine/lighting/photons/photon_emission.h"
#include "engine/lighting/photons/photon_estimates.h"
#include "engine/lighting/photons/photon_file.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/error_state.h"
#include "engine/scene/light_record.h"

namespace engine {

static void FindLights() {
  for (LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (light->photonSettings < 0) continue;
    LightPhotonSettings& settings = photonMap.lights[light->photonSettings];
    settings.light = light;
    if (!settings.Has(kPhotonsBake)) continue;
    photonMap.bakedFlags |= settings.flags & (kPhotonsInRays | kPhotonsInView);
    TakePhotonAccumulation(*light);
  }
}

template <class Visit>
static void ForEachLight(bool bakes, Visit visit) {
  for (int32_t i = 0; i < photonMap.lights.count && !errors.AbortFlag; ++i) {
    const LightPhotonSettings& settings = photonMap.lights[i];
    if (settings.light && settings.Has(kPhotonsBake) == bakes) visit(i);
  }
}

// A file tells how the light was to send its photons, but not whether it did. One without any would keep the
// light dark for good.
static void BakeLight(int32_t light) {
  if (PhmpReadFile(light)) return;
  const bool fitsFile = PhmpEmitPhotons(light);
  PhmpBalanceKdTree();
  if (!errors.AbortFlag) PhmpBakeLight(light, fitsFile);
  PhmpForgetPhotons();
}

static void CollectPhotons(int32_t light) {
  if (PhmpReadFile(light)) return;
  const int64_t first = photonMap.photons.count;
  const bool fitsFile = PhmpEmitPhotons(light);
  if (fitsFile && !errors.AbortFlag && photonMap.lights[light].file) PhmpStoreLightPhotons(light, first);
}

// Light after light, and first those that bake: their photons are gone before others come.
static void PhmpBuildLightMaps() {
  ForEachLight(true, BakeLight);
  ForEachLight(false, CollectPhotons);
  PhmpBalanceKdTree();
}

void BuildPhotonMaps() {
  if (photonMap.lights.count == 0) return;
  FindLights();
  PhmpBuildLightMaps();
  photonMap.isBuilt = !errors.AbortFlag;
}

}  // namespace engine
