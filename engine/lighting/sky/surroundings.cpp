#include "engine/lighting/sky/surroundings.h"

#include "engine/lighting/sky/map_stack.h"
#include "engine/raytracing/ray_context.h"
#include "engine/runtime/control_input.h"

namespace engine {

static GroupRec* ReadObject() {
  const bool isPresent = BfioReadLong(control.file) != 0;
  if (!isPresent || errors.AbortFlag) return nullptr;
  GroupRec* object = SkyNewEnvironmentObject();
  while (!errors.AbortFlag) {
    const uint32_t id = BfioReadLong(control.file);
    if (id == 0) break;
    SkyReadLayer(*object, id);  // others have no content
  }
  return object && object->maps ? object : nullptr;
}

void ReadSurroundings() {
  for (GroupRec** object : {&surroundings.illumination, &surroundings.refraction, &surroundings.reflection}) {
    *object = ReadObject();
  }
}

AlphaColor GillEnvironmentForRay(uint32_t rayKind, const Vec3& direction) {
  if (rayKind & kReflectionRay) {
    if (!surroundings.reflection) return {};
    return SkyEvaluateEnvironment(*surroundings.reflection, direction, StackUse::reflected);
  }
  if (!(rayKind & kRefractionRay) || !surroundings.refraction) return {};
  return SkyEvaluateEnvironment(*surroundings.refraction, direction, StackUse::refracted);
}

}  // namespace engine
