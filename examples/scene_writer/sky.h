#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "examples/scene_writer/map.h"
#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/shader.h"
#include "examples/scene_writer/shared_parts.h"

namespace scene_writer {

struct SkyLayers {
  std::vector<SkyMap> maps = {};     // each over those before it,
  std::vector<Shader> shaders = {};  // and these over all; their coordinates are directions
  bool IsEmpty() const { return maps.empty() && shaders.empty(); }
};

struct Sky {
  uint32_t samplesOnASide = 2;                 // of a pixel
  SkyLayers background = {}, foreground = {};  // behind everything, and over the finished picture
  SkyLayers inMirrors = {}, inGlass = {};      // what rays see in place of the plain background
};

// Shaders see directions as the camera does.
void AddSky(ByteWriter& out, const Sky& sky, const std::optional<Placement>& camera, SharedParts& shared);
void AddSurroundings(ByteWriter& out, const SkyLayers& layers, const std::optional<Placement>& camera,
                     SharedParts& shared);

}  // namespace scene_writer
