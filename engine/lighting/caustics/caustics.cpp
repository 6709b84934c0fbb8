#include "engine/lighting/caustics/caustics.h"

#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"

namespace engine {

static bool SomeLightMakesCaustics() {
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (light->causticStrength != 0) return true;
  }
  return false;
}

bool CausticsNeeded() {
  if (!SomeLightMakesCaustics()) return false;
  struct Partners {
    bool source = false, receiver = false;
    void Add(const MaterialRec::Caustic& caustic) {
      source |= caustic.source > 0;
      receiver |= caustic.receiver > 0;
    }
  } refraction, reflection;
  for (const GroupRec* group = groups.first; group; group = group->next) {
    refraction.Add(group->material.refractionCaustic);
    reflection.Add(group->material.reflectionCaustic);
  }
  return (refraction.source && refraction.receiver) || (reflection.source && reflection.receiver);
}

void BuildCaustics() {}
Color3 CausticLight(const ShadingSampleRec&) { return {}; }

}  // namespace engine
