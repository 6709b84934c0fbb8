#include "examples/scene_writer/render_layers.h"

#include "common/four_char_code.h"

namespace scene_writer {

void AddRenderLayers(ByteWriter& out, const RenderLayers& layers, SharedParts& shared) {
  constexpr uint32_t kWritten = 1 << 0, kHasSets = 1 << 1;
  const uint32_t flags = (layers.isWritten ? kWritten : 0) | (layers.sets.empty() ? 0 : kHasSets);
  out.Add(FourCC("layr"), flags, shared.Reference(layers.document));
  if (layers.sets.empty()) return;
  out.Add(uint32_t(layers.sets.size()));
  for (const LayerSet& set : layers.sets) {
    out.Add(uint8_t(set.name.size()));
    out.AddText(set.name);
    out.Add(uint32_t(set.shaders.size()));
    for (const Shader& shader : set.shaders) AddShader(out, shader, shared);
  }
}

void AddLayerSets(ByteWriter& out, const std::vector<uint32_t>& sets) {
  constexpr uint32_t kCaptured = 1;
  out.Add(FourCC("layr"), kCaptured, uint32_t(sets.size()));
  for (const uint32_t set : sets) out.Add(set);
}

}  // namespace scene_writer
