#include "engine/lighting/indirect_light/gi_settings.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/light_record.h"

namespace engine {

static void ReadField(GiSettings::Highlights& highlights) {
  ReadFields(highlights.enabled, highlights.scale, highlights.coneScale, highlights.exponent);
}

static void ReadField(GiSettings& settings) {
  ReadFields(settings.enabled, settings.directions, settings.hitDirections, settings.coneAngle,
             settings.gridLevel, settings.normalTolerance, settings.colorPrecision,
             settings.interpolationThreshold, settings.showsSamples, settings.marker, settings.isSurrounded,
             settings.surroundingsIntensity, settings.surroundings, settings.plainColor,
             settings.hasOcclusionDistance, settings.occlusionDistance);
  ReadField(settings.highlights);
  ReadFields(settings.bounces, settings.diffuseFactor, settings.luminousFactor, settings.saturationFactor);
}

static void LimitSettings(GiSettings& settings) {
  constexpr float kEndless = 1e30f;
  const auto limit = [](auto& value, auto least, auto most) { value = std::clamp(value, least, most); };
  for (int32_t* count : {&settings.directions, &settings.hitDirections}) limit(*count, 0, INT32_MAX);
  limit(settings.coneAngle, 1.0f, 176.0f);
  limit(settings.gridLevel, 0, 5);
  limit(settings.normalTolerance, 1.0f, 180.0f);
  limit(settings.colorPrecision, 0.001f, kEndless);
  limit(settings.interpolationThreshold, 0.0f, 1.0f);
  limit(settings.surroundings, 0, 2);
  limit(settings.bounces, 0, 5);
  for (float* value : {&settings.surroundingsIntensity, &settings.occlusionDistance, &settings.diffuseFactor,
                       &settings.luminousFactor, &settings.saturationFactor}) {
    limit(*value, 0.0f, kEndless);
  }
  if (settings.hasOcclusionDistance <= 0) settings.occlusionDistance = 0;
}

static bool SomeLightIsGlobal() {
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (light->flags3 & kLightGlobal) return true;
  }
  return false;
}

// False when they leave nothing to do.
static bool GillValidateSettings(GiSettings& settings) {
  if (settings.enabled == 0) return false;
  LimitSettings(settings);
  if (settings.surroundings != GiSettings::plain && !surroundings.illumination) settings.isSurrounded = 0;
  if (settings.directions == 0 && settings.hitDirections == 0) settings.isSurrounded = settings.bounces = 0;
  return settings.isSurrounded || settings.bounces > 0 || SomeLightIsGlobal();
}

void GillReadSettings() {
  if (BfioPeekLong(control.file) != FourCC("cgil")) return;
  BfioReadLong(control.file);
  ReadField(gi.settings);
  ReadSurroundings();
  frame.globalIllumination =
      !errors.AbortFlag && frame.settings.rayTracing && GillValidateSettings(gi.settings);
  if (frame.globalIllumination) {
    frame.needsRayTracer = true;
  } else {
    surroundings.illumination = nullptr;  // so that its maps are not loaded
  }
}

}  // namespace engine
