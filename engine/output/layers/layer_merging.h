#pragma once

#include "engine/output/layers/layer_store.h"

// A sample's place has one record, and surfaces reach it from the front to the back, pass after pass.
namespace engine {

// How a layer takes what the current pass brings.
struct LayerMerge {
  // From a sample's own record into the one of its place.
  void (*put)(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) = nullptr;
  uint32_t offset = 0, size = 0;
  uint32_t transparencyOffset = 0;  // of the layer that says how much passes this one

  void operator()(uint8_t* stored, const uint8_t* fresh) const { put(*this, stored, fresh); }

  // Whether the light of the surfaces behind what is stored can change it.
  bool TakesLight(const uint8_t* stored) const;

  // Makes one copy of two that lie side by side. False when they don't.
  bool Join(const LayerMerge& next);
};

// Post-processed layers have a size of their own, which can make any type plain bytes.
inline bool IsColor(const LayerRec& layer) {
  return layer.desc.type == LayerDesc::kColor && layer.Size() == 4;
}
inline bool IsOpaqueColor(const LayerRec& layer) {
  return layer.desc.type == LayerDesc::kOpaqueColor && layer.Size() == 3;
}

// Passes are counted from 1.
inline bool IsInPass(const LayerRec& layer, uint32_t pass) {
  const LayerDesc& desc = layer.desc;
  return desc.firstPass == 0 || (pass >= desc.firstPass && (desc.lastPass == 0 || pass <= desc.lastPass));
}

// For layers that have bytes. Nothing to put when the pass leaves the layer as it is.
LayerMerge LayerMergeInPass(const LayerRec& layer, uint32_t pass);

}  // namespace engine
