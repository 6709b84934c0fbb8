#pragma once

#include <algorithm>
#include <iterator>

#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/scene/group_records.h"
#include "engine/scene/shading_sample.h"

// Render layers keep more of a sample than its colour. While a frame has some, shading says here what it has
// found, and the floor above puts it into the layers. Without any this costs a test for each sample.
namespace engine {

using plugin_protocol::LayerDesc;

// The sets of layers that a group belongs to. Their numbers follow the record.
struct GroupLayerList {
  int32_t place = -1;       // of the group in the frame's list, once somebody has asked for it
  uint32_t isCaptured = 0;  // otherwise the group is left out of its sets
  int32_t count = 0;

  int32_t* Sets() { return reinterpret_cast<int32_t*>(this + 1); }
  const int32_t* Sets() const { return reinterpret_cast<const int32_t*>(this + 1); }
};
inline bool LayrGroupHasLayers(const GroupRec& group) {
  return group.renderLayers && group.renderLayers->isCaptured;
}

struct LayerSampleServices {
  void (*begin)() = nullptr;
  // Whether some layer still shows what a group's light does at a place that the picture has finished.
  bool (*needLight)(const GroupRec& group, int32_t column, int32_t row) = nullptr;
  void (*shade)(ShadingSampleRec& sample) = nullptr;      // is done
  void (*repeat)(int32_t column, int32_t row) = nullptr;  // this place shows the sample shaded last
  int32_t (*query)(int32_t request, int32_t number, void* data) = nullptr;
};

struct LayerSamples {
  const LayerSampleServices* services = nullptr;  // while layers are captured

  static constexpr int32_t kSlots = LayerDesc::kMotion + 1;  // by channel; the first has no meaning
  AlphaColor colors[kSlots] = {};
  bool isSet[kSlots] = {};
};
inline LayerSamples layerSamples;

inline bool CapturesLayers() { return layerSamples.services; }

inline void LayrClearColourSlots() {
  if (!CapturesLayers()) return;
  std::fill(std::begin(layerSamples.isSet), std::end(layerSamples.isSet), false);
  layerSamples.services->begin();
}

// 0, or -1 when there is no such slot or nobody to see it.
inline int32_t LayrSetColourSlot(int32_t slot, const AlphaColor& color) {
  if (!CapturesLayers() || slot < 1 || slot >= LayerSamples::kSlots) return -1;
  layerSamples.colors[slot] = color;
  layerSamples.isSet[slot] = true;
  return 0;
}

// What rays hit is no part of the layers.
inline void KeepForLayers(const ShadingSampleRec& sample, LayerDesc::Channel slot, const AlphaColor& color) {
  if (CapturesLayers() && !sample.parent) LayrSetColourSlot(slot, color);
}

}  // namespace engine
