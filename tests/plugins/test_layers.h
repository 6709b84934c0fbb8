#pragma once

#include <string>
#include <vector>

#include "engine/plugins/protocol/layer_protocol.h"

using plugin_protocol::LayerNamed;

// What the layer shader for tests is told: the layers that it defines, and who fills each of them.
struct TestLayer {
  enum Filler : uint32_t {
    kEngine,      // from the layer's channel
    kFillLayers,  // the negative of the channel; bytes beyond the colour are kFurtherByte
    kSlabLayers,  // the negative of what the engine has put there
    kProcLayers,  // red grows across the picture and green down; for layers with kPostProcessed
  };
  static constexpr uint8_t kFurtherByte = 0x5A;

  plugin_protocol::LayerDesc desc;
  Filler filler = kEngine;
};

// As the shader's parameters.
inline std::string StoredLayers(const std::vector<TestLayer>& layers) {
  return {reinterpret_cast<const char*>(layers.data()), layers.size() * sizeof(TestLayer)};
}
