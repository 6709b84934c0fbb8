#pragma once

#include "engine/output/layers/layer_store.h"
#include "engine/shading/band_record.h"

// Shaders that look at the layers of a whole band at once, and change them.
namespace engine {

void CallSlabShaders(const BandRec& band, int32_t pass, bool before, bool isLast);

// Given to these shaders.
int32_t LayrSlabReadCallback(const plugin_protocol::LayerRect* part, int32_t count,
                             const plugin_protocol::LayerId* layers, void* values);
int32_t LayrSlabWriteCallback(const plugin_protocol::LayerRect* part, int32_t count,
                              const plugin_protocol::LayerId* layers, void* values);

}  // namespace engine
