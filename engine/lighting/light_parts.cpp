#include "engine/lighting/light_parts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/four_char_code.h"
#include "engine/lighting/light_map.h"
#include "engine/lighting/light_volume_reader.h"
#include "engine/lighting/shadow_settings_reader.h"
#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/plugins/flare_plugin.h"
#include "engine/plugins/running_plugin.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/sized_records.h"

namespace engine {

// A negative range stands for a light that falls off with the square of the distance, and has its full
// strength at that range.
static void ReadRange(LightRec& light) {
  ReadField(light.range);
  if (light.range > 0) return;
  light.flags &= ~kLightRange;
  if (light.range == 0) return;
  light.flags2 |= kLightInverseSquare;
  light.inverseSquareReference = light.range * light.range;
}

static void ReadShadowRange(LightRec& light) {
  float range;
  ReadField(range);
  if (range > 0) {
    light.shadowRange = range;
    light.inverseShadowRange = 1 / range;
  } else {
    light.flags &= ~kLightShadowRange;
  }
}

static void ReadDisc(LightRec& light) {
  float radius;
  uint16_t grid, unused;
  ReadFields(radius, grid, unused);
  if (radius > 0 && grid != 0 && !(light.flags & kLightParallel)) {
    light.radius = radius;
    light.sampleGrid = grid;
  } else {
    light.flags &= ~kLightSampledShadows;
  }
}

static void ReadTranslucency(LightRec& light) {
  uint16_t isOn;
  ReadField(isOn);
  if (isOn) light.flags2 |= kLightTranslucency;
}

// Light fades from the inner cone to the outer one. An exponent below 1 shapes the dark end, by its
// reciprocal. A cone that shows in the air is narrower than half of the space.
static void ReadCone(LightRec& light) {
  constexpr double kWidestVisible = 179.9 / 360 * std::numbers::pi;
  float outer, inner, exponent;
  ReadFields(outer, inner, exponent);
  double angle = outer * frame.camera.angleFactor;
  if (light.flags & (kLightVolume | kLightGlow)) angle = std::min(angle, kWidestVisible);
  light.outerCosine = float(std::cos(angle));
  light.innerCosine = float(std::cos(std::min(inner * frame.camera.angleFactor, angle)));
  if (exponent != 1) light.flags2 |= kLightConeShaped;
  if (exponent >= 1) light.flags2 |= kLightConeSoft;
  light.coneExponent = exponent >= 1 ? exponent : 1 / exponent;
}

static void ReadAimPoint(LightRec& light) {
  float x, y, z;
  ReadFields(x, y, z);
  if (light.flags & kLightParallel) return;
  Point aim = {light.reference.x + x, light.reference.y + y, light.reference.z + z};
  TransformPoint4d(aim.x, aim.y, aim.z, frame.camera.world);
  PointSubtract(light.axis, light.position, aim);
  const double length = PointLength(light.axis);
  light.axisLength = float(length);
  light.flags |= kLightNoSpecular;
  if (length > 0) {
    PointScale(light.axis, light.axis, 1 / length);
  } else {
    light.flags &= ~kLightLine;
  }
}

static bool CanBeStreak(const LightVolumeRec* visible, double length) {
  constexpr double kLeastShare = 1e-3;  // of its radius: nobody sees a shorter one, and rounding makes some
  return !visible ||
         (!(visible->flags & (kVolumeNoise | kVolumeShadows)) && length > kLeastShare * visible->outerRadius);
}

// In a frame with motion blur, what only shows in the air leaves a streak where it moves. Streaks have
// neither cones nor clouds nor shadows.
static void StretchAlongMotion(LightRec& light) {
  constexpr uint32_t kLightsNothing = kLightNoDiffuse | kLightNoSpecular,
                     kVisible = kLightVolume | kLightGlow,
                     kOtherShapes = kLightLine | kLightParallel | kLightSpot | kLightProjectedMap;
  if (!frame.settings.vectorBlur || !(light.flags & kVisible) || light.flags & kOtherShapes ||
      (light.flags & kLightsNothing) != kLightsNothing)
    return;
  Point way;
  const double wayLength = PointLength(PointSubtract(way, light.position, light.motionPosition));
  const double length = wayLength * frame.motionFactor;
  if (!(length > 0) || !CanBeStreak(light.volume, length) || !CanBeStreak(light.glow, length)) return;
  PointScale(light.axis, way, 1 / wayLength);
  light.axisLength = float(length);
  light.flags |= kLightLine;
}

void ReadLightParts(LightRec& light) {
  const uint32_t flags = light.flags;
  constexpr int64_t kUnusedSize = 6 * 4;
  if (flags & kLightRange) ReadRange(light);
  if (flags & kLightShadowRange) ReadShadowRange(light);
  if (flags & kLightSampledShadows) ReadDisc(light);
  if (flags & kLightRayTracedShadows) ReadTranslucency(light);
  if (flags & (kLightSpot | kLightParallel)) BfioSkip(control.file, kUnusedSize);
  if (flags & kLightSpot) ReadCone(light);
  if (flags & kLightVolume) ReadLightVolume(light);
  if (flags & kLightGlow) ReadLightGlow(light);
  if (flags & kLightShadowBuffer) ReadShadowSettings(light);
  if (flags & kLightProjectedMap) ReadLightMap(light);
  if (flags & kLightLine) ReadAimPoint(light);
  StretchAlongMotion(light);
}

// Depths and line drawings show no light, nor does the glow pass of a group flares. Lights that the near
// plane cuts away have none.
static bool MayShowFlare(const LightRec& light) {
  const FrameSettings& settings = frame.settings;
  return !(light.flags2 & kLightAmbient) && !settings.singleSample && !settings.lineMode &&
         frame.pass.glowGroup == 0 && light.position.z >= frame.camera.nearDistance;
}

void ReadLensFlare(LightRec& light) {
  constexpr uint32_t kTag = FourCC("CTRL");
  FlareRec flare;
  uint32_t unused;
  if (light.flags & kLightFlareScaled) ReadField(flare.distanceScale);
  ReadFields(flare.library, unused);
  if (!MayShowFlare(light)) {
    OpenSizedRecord();  // steps over the plug-in's data
    return;
  }
  const DataBlock parameters = GrprReadDataBlock(kTag, 6);
  if (!errors.AbortFlag) TakeParameters(flare.header, parameters, kTag, 6);
  light.flare = EngineNew<FlareRec>();
  if (!light.flare) return ReportOutOfMemory(kTag, 5, sizeof flare);
  *light.flare = flare;
}

}  // namespace engine
