#include "engine/output/layers/layer_frame.h"

#include "common/four_char_code.h"
#include "engine/output/layers/layer_definitions.h"
#include "engine/output/layers/layer_file.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/layer_samples.h"

namespace engine {

// Pictures of depths and of lines shade no samples.
static bool MayHaveLayers() {
  const FrameSettings& settings = frame.settings;
  return !settings.singleSample && !settings.lineMode && frame.pass.glowGroup == 0;
}

// ---- Definitions ----

static bool InitializeShaders(const LayerSetRec& set) {
  for (MapListEntry* entry = set.shaders->maps; entry; entry = entry->next) {
    ScalInitializeShader(*set.shaders, static_cast<ShaderRec&>(*entry));
    if (!CheckHostCallback()) return false;
  }
  return true;
}

static bool ForEachSet(bool (*work)(LayerSetRec&)) {
  for (LayerSetRec& set : layerSets) {
    if (!work(set)) return false;
  }
  return true;
}

// ---- What lies behind surfaces ----

// Their layers show what lies behind them, however opaque the groups are.
static void ShowBehind(GroupRec& group) {
  group.flags |= kGroupTransparencyPass;
  ForEachRecord<FacetRec>(group.facets, [](FacetRec& facet) {
    facet.flags |= kFacetTransparent;
    return true;
  });
  if (!GrprSurfacesComeLate(group)) ++frame.counters.transparentGroups;
}

// Also where the frame has none: an empty place looks the same whatever else is in view.
static bool LookBehindSurfaces() {
  if (!frame.settings.transparencies) return true;
  frame.layeredSamples = true;
  for (GroupRec* group = groups.first; group; group = group->next) {
    if (LayrGroupHasLayers(*group) && !(group->flags & kGroupTransparencyPass)) ShowBehind(*group);
  }
  if (AddTransparencyLayers()) return true;
  ReportOutOfMemory(FourCC("LAYR"), 111, 0);
  return false;
}

// ---- LayrBeginFrame ----

void LayrBeginFrame() {
  layerStore.isActive = false;
  if (!MayHaveLayers() || !ForEachSet([](LayerSetRec& set) { return InitializeShaders(set); }) ||
      !ForEachSet(DefineLayers) || layerStore.folders.count == 0)
    return;
  layerStore.isActive = LookBehindSurfaces() && LayOutRecords() && CreateLayerFile();
}

}  // namespace engine
