#include "engine/maps/light_maps.h"

#include <algorithm>

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/maps/texels/footprint_walks.h"
#include "engine/runtime/color_math.h"
#include "engine/scene/light_answers.h"

namespace engine {

static bool TintsLight(const MapLayerRec& layer) { return (layer.target & kTargetCode) == kTargetLight; }

static void LookUpTint(const MapLayerRec& layer, LightMapSlot& slot) {
  slot.value = {1, {}};  // beside the map it is dark
  MapBoxFilter(layer.image, {slot.x, slot.y, slot.width, slot.height}, slot.value);
  slot.waits = false;
}

// Many samples lie in shadow. A lookup that draws no random numbers waits until the light reaches one.
void SampleLightMap(ShadingSampleRec& sample, const LightRec& light) {
  const MapLayerRec& layer = *light.map;
  LightMapSlot& slot = sample.lightSlots[light.mapSlot];
  if (!TintsLight(layer)) {
    slot = {LookUpLayer(layer, layer.baseAmount)};
    return;
  }
  const MapFootprint footprint = FootprintOf(layer);
  slot = {{}, true, footprint.x, footprint.y, footprint.width, footprint.height};
  if (!IsExact(layer.image, Limited(footprint))) LookUpTint(layer, slot);
}

void ApplyLightMap(ShadingSampleRec& sample, const LightRec& light) {
  const MapLayerRec& layer = *light.map;
  LightMapSlot& slot = sample.lightSlots[light.mapSlot];
  if (slot.waits) LookUpTint(layer, slot);
  AlphaColor value = slot.value;
  LightSampleState& state = AnswerOf(sample, light);
  if (TintsLight(layer)) {
    state.color *= value.color;
    if (state.color.red == 0 && state.color.green == 0 && state.color.blue == 0) state.lit = 0;
    return;
  }
  // The light paints the surface in place of lighting it, weaker where it is weaker itself.
  value.alpha = std::min(value.alpha * state.factor, 1.0f);
  ApplyMapToMaterial(sample, value, layer.target);
  state.lit = 0;
}

}  // namespace engine
