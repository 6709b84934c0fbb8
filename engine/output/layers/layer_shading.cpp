#include "engine/output/layers/layer_shading.h"

#include <algorithm>
#include <cstring>

#include "engine/output/layers/layer_capture.h"
#include "engine/output/layers/layer_channels.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/kept.h"
#include "engine/shading/layer_samples.h"

// What layers do while a sample is shaded.
namespace engine {

static struct ShadingState {
  const ShadingSampleRec* sample = nullptr;  // while its layer shaders are called
  bool hasValues = false;                    // some layer has one for the sample
} shading;

// ---- What shaders ask ----

static uint64_t ValueSize(const LayerRec& layer) { return std::max(layer.Size(), 16u); }

static int32_t GetChannel(int32_t channel, void* data) {
  AlphaColor value;
  if (!shading.sample || !EvaluateLayerChannel(channel, *shading.sample, value)) return -1;
  std::memcpy(data, &value, sizeof value);
  return 0;
}

static int32_t GetValue(const LayerRec& layer, void* data) {
  if (!layer.hasValue) return GetChannel(layer.desc.channel, data);
  std::memcpy(data, layer.value, ValueSize(layer));
  return 0;
}

static int32_t SetValue(LayerRec& layer, const void* data) {
  std::memcpy(layer.value, data, ValueSize(layer));
  layer.hasValue = shading.hasValues = true;
  return 0;
}

static int32_t GetStoredValue(const LayerRec& layer, void* data) {
  const uint8_t* record = shading.sample ? StoredLayerRecord(*shading.sample) : nullptr;
  if (!record) return -1;
  std::memcpy(data, record + layer.offset, layer.Size());
  return 0;
}

static int32_t SetSlot(int32_t slot, const void* data) {
  AlphaColor color;
  std::memcpy(&color, data, sizeof color);
  return LayrSetColourSlot(slot, color);
}

static int32_t LayrQueryCallback(int32_t request, int32_t number, void* data) {
  using namespace plugin_protocol;
  if (request == kGetChannel) return GetChannel(number, data);
  if (request == kSetColorSlot) return SetSlot(number, data);
  LayerRec* layer = FindLayer(LayerId(number));
  if (!layer) return -1;
  switch (request) {
    case kGetLayerValue:
      return GetValue(*layer, data);
    case kSetLayerValue:
      return SetValue(*layer, data);
    case kGetStoredValue:
      return GetStoredValue(*layer, data);
  }
  return -1;
}

// ---- A sample ----

static void BeginSample() {
  for (LayerFolderRec& folder : layerStore.folders) {
    folder.isTouched = false;
    if (!shading.hasValues) continue;
    for (LayerRec& layer : folder.layers) layer.hasValue = false;
  }
  shading.hasValues = false;
  BeginLayerSample();
}

static void FillLayers(const LayerSetRec& set, ShadingSampleRec& sample) {
  ForEachLayerShader(set, kShaderFillsLayers, &ShaderModule::fillLayers, [&](ShaderRec& shader) {
    ScalCallLayerShader(shader, sample);
    return true;
  });
}

static void LayrShadeSample(ShadingSampleRec& sample) {
  if (!LayrGroupHasLayers(*sample.group)) return;
  const Kept outer(shading.sample);
  shading.sample = &sample;
  ForEachSetOf(*sample.group->renderLayers, [&](const LayerSetRec& set) {
    if (set.folder == LayerSetRec::kNoFolder) return;
    layerStore.folders[set.folder].isTouched = true;
    FillLayers(set, sample);
  });
  CaptureLayerSample(sample);
}

// Shaders that fill layers see the light of every sample.
static bool TakesLight(const LayerSetRec& set, int32_t column, int32_t row) {
  if (set.folder == LayerSetRec::kNoFolder) return false;
  const bool isFilled = !ForEachLayerShader(set, kShaderFillsLayers, &ShaderModule::fillLayers,
                                            [](const ShaderRec&) { return false; });
  return isFilled || FolderTakesLight(set.folder, column, row);
}

static bool NeedLight(const GroupRec& group, int32_t column, int32_t row) {
  bool needsLight = false;
  if (!LayrGroupHasLayers(group)) return false;
  ForEachSetOf(*group.renderLayers,
               [&](const LayerSetRec& set) { needsLight = needsLight || TakesLight(set, column, row); });
  return needsLight;
}

// ---- LayrBeginCapture ----

static void NumberGroups() {
  int32_t place = 0;
  for (const GroupRec* group = groups.first; group; group = group->next, ++place) {
    if (group->renderLayers) group->renderLayers->place = place;
  }
}

void LayrBeginCapture() {
  static constexpr LayerSampleServices kServices = {BeginSample, NeedLight, LayrShadeSample, LayrCaptureSpan,
                                                    LayrQueryCallback};
  if (!LayrIsActive()) return;
  NumberGroups();
  layerSamples.services = &kServices;
}

}  // namespace engine
