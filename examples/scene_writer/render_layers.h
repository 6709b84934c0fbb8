#pragma once

#include <string>
#include <vector>

#include "examples/scene_writer/shader.h"

namespace scene_writer {

// Shaders that fill layers from the groups of the set, and the folder of the document that they make.
struct LayerSet {
  std::string name;
  std::vector<Shader> shaders = {};
};

struct RenderLayers {
  FileName document;
  std::vector<LayerSet> sets = {};
  bool isWritten = true;  // or kept for a later command, which writes it with its own layers
};

void AddRenderLayers(ByteWriter& out, const RenderLayers& layers, SharedParts& shared);
void AddLayerSets(ByteWriter& out, const std::vector<uint32_t>& sets);  // of a group

}  // namespace scene_writer
