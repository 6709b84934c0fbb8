#include "engine/lighting/shadow_settings_reader.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/control_fields.h"

namespace engine {

// As the control file has it.
struct StoredShadow {
  uint32_t file = 0;
  float strength = 1;
  float red = 0, green = 0, blue = 0;  // of full shadow
  float bias = 0, softness = 0;
  float footprintScale = 1, minimumFootprint = 0;
  int32_t mostSamples = 0;  // negative: what lies outside the buffer is in shadow
  int32_t fewestSamples = 0;
};

static StoredShadow ReadStored() {
  StoredShadow shadow;
  ReadFields(shadow.file, shadow.strength, shadow.red, shadow.green, shadow.blue, shadow.bias,
             shadow.softness, shadow.footprintScale, shadow.minimumFootprint, shadow.mostSamples,
             shadow.fewestSamples);
  return shadow;
}

static void SetColor(ShadowSettingsRec& settings, const StoredShadow& shadow) {
  const auto taken = [&](float channel) { return std::clamp((1 - channel) * shadow.strength, 0.0f, 1.0f); };
  const Color3 color = settings.shadowed = {taken(shadow.red), taken(shadow.green), taken(shadow.blue)};
  settings.passing = {1 - color.red, 1 - color.green, 1 - color.blue};
  settings.isColored = color.red != 1 || color.green != 1 || color.blue != 1;
}

static void SetFilter(ShadowSettingsRec& settings, const StoredShadow& shadow) {
  const auto samples = [](int64_t count) { return uint32_t(std::clamp<int64_t>(count, 1, 64)); };
  settings.bias = std::abs(shadow.bias);
  settings.softness = std::abs(shadow.softness);
  settings.footprintScale = shadow.footprintScale < 0 ? 1 : shadow.footprintScale;
  settings.minimumFootprint = std::max(shadow.minimumFootprint, 1.01f);
  settings.fewestSamples = samples(shadow.fewestSamples);
  settings.mostSamples = std::max(samples(std::abs(int64_t{shadow.mostSamples})), settings.fewestSamples);
}

// Parallel lights have no cone, whatever their flags say.
static bool HasCone(const LightRec& light) {
  return (light.flags & (kLightSpot | kLightParallel)) == kLightSpot;
}

void ReadShadowSettings(LightRec& light) {
  const StoredShadow shadow = ReadStored();
  if (errors.AbortFlag) return;
  if (!frame.settings.shadows || light.flags2 & kLightAmbient) {
    light.flags &= ~kLightShadowBuffer;
    return;
  }
  auto* settings = EngineNew<ShadowSettingsRec>();
  if (!settings) return ReportOutOfMemory(FourCC("CTRL"), 2, sizeof(ShadowSettingsRec));
  light.shadow = settings;
  AnioResolveReference(control.file, shadow.file, &settings->file);
  SetColor(*settings, shadow);
  SetFilter(*settings, shadow);
  settings->outsideIsLit = shadow.mostSamples > 0 && !HasCone(light);
}

}  // namespace engine
