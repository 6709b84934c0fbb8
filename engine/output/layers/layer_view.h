#pragma once

#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/shading/band_record.h"

namespace engine {

// What a shader is told of the frame, and of the band or slice that it works on.
plugin_protocol::LayerView LayerViewOf(const BandRec& band);

}  // namespace engine
