#include "examples/scene_writer/global_illumination.h"

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {

static void AddLightOfSurroundings(ByteWriter& out,
                                   const std::optional<GlobalIllumination::Surroundings>& given) {
  enum Mode : uint32_t { kPainted, kPlain, kImage };
  constexpr float kConeScale = 10, kExponent = 1;
  const auto surroundings = given.value_or(GlobalIllumination::Surroundings());
  const bool isFaint = surroundings.occlusionDistance > 0;
  out.Add(uint32_t(given.has_value()), surroundings.intensity);
  out.Add(uint32_t(surroundings.color ? kPlain : surroundings.areLights ? kImage : kPainted));
  AddColor(out, surroundings.color.value_or(Color()));
  out.Add(uint32_t(isFaint), surroundings.occlusionDistance);
  out.Add(uint32_t(surroundings.highlights > 0), surroundings.highlights, kConeScale, kExponent);
}

static void AddSettings(ByteWriter& out, const std::optional<GlobalIllumination>& given) {
  const GlobalIllumination settings = given.value_or(GlobalIllumination());
  out.Add(uint32_t(given.has_value()), settings.directions, settings.hitDirections, settings.coneAngle);
  out.Add(settings.gridLevel, settings.normalTolerance, settings.colorPrecision);
  out.Add(settings.interpolationThreshold, uint32_t(settings.marker.has_value()));
  AddColor(out, settings.marker.value_or(Color()));
  AddLightOfSurroundings(out, settings.surroundings);
  out.Add(settings.bounces, settings.diffuseFactor, settings.luminousFactor, settings.saturation);
}

void AddGlobalIllumination(ByteWriter& out, const std::optional<GlobalIllumination>& settings,
                           const std::optional<Sky>& sky, const std::optional<Placement>& camera,
                           SharedParts& shared) {
  if (!settings && !sky) return;
  out.Add(FourCC("cgil"));
  AddSettings(out, settings);
  const bool isPainted = settings && settings->surroundings;
  const Sky seen = sky.value_or(Sky());
  AddSurroundings(out, isPainted ? settings->surroundings->layers : SkyLayers(), camera, shared);
  AddSurroundings(out, seen.inGlass, camera, shared);
  AddSurroundings(out, seen.inMirrors, camera, shared);
}

}  // namespace scene_writer
