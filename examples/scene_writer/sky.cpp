#include "examples/scene_writer/sky.h"

#include "examples/scene_writer/stored_values.h"

namespace scene_writer {

static Shader SeenFrom(const std::optional<Placement>& camera, Shader shader) {
  Placement turn = camera.value_or(Placement());
  turn.origin = {};
  shader.purpose = Map::reflection;
  shader.placement = shader.placement.value_or(Placement()) * Inverse(turn);
  return shader;
}

static void AddLayers(ByteWriter& out, const SkyLayers& layers, const std::optional<Placement>& camera,
                      SharedParts& shared) {
  for (const SkyMap& map : layers.maps) AddSkyMap(out, map, shared);
  for (const Shader& shader : layers.shaders) AddShader(out, SeenFrom(camera, shader), shared);
}

void AddSky(ByteWriter& out, const Sky& sky, const std::optional<Placement>& camera, SharedParts& shared) {
  out.Add(sky.samplesOnASide);
  for (const SkyLayers* layers : {&sky.background, &sky.foreground}) {
    out.Add(uint32_t(layers->maps.size() + layers->shaders.size()));
    AddLayers(out, *layers, camera, shared);
  }
}

void AddSurroundings(ByteWriter& out, const SkyLayers& layers, const std::optional<Placement>& camera,
                     SharedParts& shared) {
  constexpr uint32_t kEnd = 0;
  out.Add(uint32_t(!layers.IsEmpty()));
  if (layers.IsEmpty()) return;
  AddLayers(out, layers, camera, shared);
  out.Add(kEnd);
}

}  // namespace scene_writer
