#include "examples/scene_writer/sky.h"

#include "common/four_char_code.h"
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

// They follow the settings of global illumination, which stays off.
void AddSurroundings(ByteWriter& out, const Sky& sky, const std::optional<Placement>& camera,
                     SharedParts& shared) {
  constexpr int kSettings = 24;
  constexpr uint32_t kEnd = 0;
  constexpr SkyLayers kNoLight;
  out.Add(FourCC("cgil"));
  for (int i = 0; i < kSettings; ++i) out.Add(0);
  for (const SkyLayers* layers : {&kNoLight, &sky.inGlass, &sky.inMirrors}) {
    out.Add(uint32_t(!layers->IsEmpty()));
    if (layers->IsEmpty()) continue;
    AddLayers(out, *layers, camera, shared);
    out.Add(kEnd);
  }
}

}  // namespace scene_writer
