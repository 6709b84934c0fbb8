#pragma once

#include "engine/maps/map_records.h"
#include "engine/runtime/error_state.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

// Takes the group's maps and shaders in their order. What each kind does is up to the walk, which has a
// function for each.
template <class Walk>
void WalkMaps(const GroupRec& group, Walk&& walk) {
  for (MapListEntry* entry = group.maps; entry && !errors.AbortFlag; entry = entry->next) {
    switch (entry->kind) {
      case MapListEntry::kTextureMap:
        walk.Texture(static_cast<MapLayerRec&>(*entry));
        break;
      case MapListEntry::kReflectionMap:
        walk.Reflection(static_cast<MapLayerRec&>(*entry));
        break;
      case MapListEntry::kSurfaceGradients:
        walk.Gradients();
        break;
      case MapListEntry::kFinishedMaterial:
        walk.Finish();
        break;
      case MapListEntry::kShader:
        walk.Shader(static_cast<ShaderRec&>(*entry));
        break;
    }
  }
}

// ---- Who lights the sample ----

// Its light is worked out once: by the first shader that takes it over, or else by the lights when the walk
// has ended. The flag tells whether it is still missing.

using ShadeFunction = void (*)(ShaderRec& shader, ShadingSampleRec& sample);
void RunShader(ShadeFunction shade, ShaderRec& shader, ShadingSampleRec& sample, bool& needsLight);
void FinishWithoutLight(ShadingSampleRec& sample, bool& needsLight);

}  // namespace engine
