#include "engine/lighting/indirect_light/indirect_illumination.h"

#include "engine/lighting/diffuse_light_sum.h"
#include "engine/lighting/indirect_light/light_lookup.h"
#include "engine/runtime/frame_state.h"

namespace engine {

// All light passes it, but for what its edges mirror.
static bool IsClear(const ShadingSampleRec& sample) {
  const Color3& passing = sample.transmission;
  const float all = sample.transmissionScale;
  return passing.red == all && passing.green == all && passing.blue == all;
}

bool GillAddIrradiance(ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  if (!frame.globalIllumination || material.flags & kMaterialNoIndirectLight) return true;
  if (sample.facet->VertexCount() < 3 || IsClear(sample)) return true;

  GatheredLight light;
  if (!GillLookupIrradiance(sample, light)) {
    sample.alpha = material.alpha;
    sample.color = gi.settings.marker;
    return false;
  }
  ShdwAddAmbientLight(sample, light.diffuse);
  sample.specularSum += light.specular;
  return true;
}

}  // namespace engine
