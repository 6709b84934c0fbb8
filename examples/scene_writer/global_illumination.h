#pragma once

#include <cstdint>
#include <optional>

#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/sky.h"

namespace scene_writer {

// Light that comes over other surfaces, and from all around the scene. Few places of the picture look for it
// themselves, and share it with those between them.
struct GlobalIllumination {
  // In one colour, from maps, or from a picture that is cut into lights.
  struct Surroundings {
    float intensity = 1;
    std::optional<Color> color = std::nullopt;  // in place of the layers
    SkyLayers layers = {};
    bool areLights = false;       // of the first map
    float highlights = 0;         // that those lights make on shining surfaces
    float occlusionDistance = 0;  // what is this far away hides nothing; 0: everything does
  };

  int32_t directions = 300;    // in which a place looks,
  int32_t hitDirections = 60;  // and one that is seen in mirrors and glass
  float coneAngle = 176;       // degrees
  uint32_t gridLevel = 4;      // 2 to this power: pixels between places that always look
  float normalTolerance = 30;  // degrees between places that share
  float colorPrecision = 1;    // the higher, the less they may differ
  float interpolationThreshold = 0;
  std::optional<Color> marker = std::nullopt;  // shows the places that look
  int32_t bounces = 1;
  std::optional<Surroundings> surroundings = std::nullopt;
  float diffuseFactor = 1, luminousFactor = 1, saturation = 1;
};

// With the surroundings that rays see. Nothing when there are neither.
void AddGlobalIllumination(ByteWriter& out, const std::optional<GlobalIllumination>& settings,
                           const std::optional<Sky>& sky, const std::optional<Placement>& camera,
                           SharedParts& shared);

}  // namespace scene_writer
