#include "engine/lighting/light_reader.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/light_chunks.h"
#include "engine/lighting/light_map.h"
#include "engine/lighting/light_parts.h"
#include "engine/lighting/light_preparation.h"
#include "engine/lighting/light_volume_reader.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/light_answers.h"
#include "engine/scene/sized_records.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

enum class LightKind : uint32_t { atEye = 0, ambient = 1, parallel = 3 };  // others stand in the scene

static void ReadColor(LightRec& light) {
  uint16_t unused, red, green, blue;
  ReadFields(unused, red, green, blue, light.intensity);
  const auto channel = [&](uint16_t stored) { return float(stored) / 65535 * light.intensity; };
  light.color = {channel(red), channel(green), channel(blue)};
  light.colorBytes = {255, uint8_t(red >> 8), uint8_t(green >> 8), uint8_t(blue >> 8)};
}

static void Place(const Matrix4d& transform, Point& position, Point& direction) {
  const double* axis = transform[2];
  position = {transform[3][0], transform[3][1], transform[3][2]};
  direction = {-axis[0], -axis[1], -axis[2]};
  Normalize3d(direction.x, direction.y, direction.z);
}

// Everything that all lights have.
static void ReadBody(LightRec& light) {
  TransformPairRec placement;
  GrprReadSizedRecord(placement);
  float x, y, z, others[3];
  uint32_t kind, options;
  ReadFields(x, y, z, others[0], others[1], others[2], light.lastValue, kind, options, light.flags);
  ReadColor(light);

  light.flags2 = options << 6 & kLightPassMode;
  light.flags &= ~kLightParallel;
  if (LightKind(kind) == LightKind::ambient) light.flags2 |= kLightAmbient;
  if (LightKind(kind) == LightKind::parallel) light.flags |= kLightParallel;
  if (LightKind(kind) != LightKind::atEye) {
    light.transform = MatrixProduct(placement.transform, frame.camera.world);
    light.motionTransform = MatrixProduct(placement.motionTransform, frame.camera.motionWorld);
    light.reference = {x, y, z};
    std::copy(others, std::end(others), light.otherValues);
  }
  Place(light.transform, light.position, light.direction);
  Place(light.motionTransform, light.motionPosition, light.motionDirection);
}

// Clears the flags of all that does not show in this frame.
static void DropUnusedParts(LightRec& light) {
  const FrameSettings& settings = frame.settings;
  if (light.flags & kLightParallel) {
    light.flags &= ~(kLightRange | kLightSpot | kLightVolume | kLightGlow | kLightLine);
  }
  if (settings.lineMode || settings.singleSample) light.flags &= ~(kLightVolume | kLightGlow);
  if (!settings.rayTracedShadows || light.flags & kLightShadowBuffer) light.flags &= ~kLightRayTracedShadows;
}

// A light shines from a ball when its shadows can be soft. Parallel light has no place to come from.
static void ChooseSurface(LightRec& light) {
  constexpr uint32_t kSoftRays = kLightRayTracedShadows | kLightSampledShadows;
  if (light.flags & kLightParallel) {
    light.sampler = nullptr;
    light.flags3 &= ~(kLightArea | kLightMesh);
  } else if (!(light.flags3 & kLightArea)) {
    const bool isBall = (light.flags & kSoftRays) == kSoftRays;
    if (!isBall) light.sampler = nullptr;
    if (isBall && !light.sampler && !(light.sampler = EngineNew<AreaLightSampler>())) {
      ReportOutOfMemory(kTag, 48, sizeof(AreaLightSampler));
    }
  }
}

// What the light asks of the frame.
static void CountLight(LightRec& light) {
  if (light.flags & (kLightVolume | kLightGlow)) frame.visibleVolumes = frame.layeredSamples = true;
  if (light.flags & (kLightShadowBuffer | kLightRayTracedShadows)) ++frame.counters.shadowLights;
  if (light.flags & kLightRayTracedShadows) {
    frame.needsRayTracer = true;
    light.subSampleIndex = frame.counters.tracedShadowLights++;
  }
}

static void AddAmbientLight(const Color3& color) {
  Color3& total = frame.environment.ambientTotal;
  total = {total.red + color.red, total.green + color.green, total.blue + color.blue};
}

static void ReadLight(LightRec& light) {
  ReadLightChunks(light);
  ReadBody(light);
  ReadLightParts(light);
  DropUnusedParts(light);
  ChooseSurface(light);
  if (light.flags & kLightSpot) SetConeQuadric(light);
  if (!(light.flags2 & kLightAmbient)) CountLight(light);
  if (light.flags & kLightFlare) ReadLensFlare(light);
  if (!light.flare) light.flags &= ~(kLightFlare | kLightFlareHideable);
}

void CtrlReadLights() {
  uint32_t count;
  ReadField(count);
  // Lights with shadow buffers come last.
  LightRec *plain = nullptr, *buffered = nullptr;
  LightRec **plainEnd = &plain, **bufferedEnd = &buffered;
  for (uint32_t number = 0; number < count && CheckHostCallback(); ++number) {
    ++frame.counters.lights;
    LightRec light;
    light.number = number;
    ReadLight(light);
    if (light.flags2 & kLightAmbient) {
      AddAmbientLight(light.color);
      continue;
    }
    auto* stored = EngineNew<LightRec>();
    if (!stored) return ReportOutOfMemory(kTag, 8, sizeof light);
    *stored = light;
    if (light.map) AddToLightMaps(*stored);
    LightRec**& end = light.shadow ? bufferedEnd : plainEnd;
    *end = stored;
    end = &stored->next;
  }
  *plainEnd = buffered;
  lights.first = plain;
  ShdwBuildLightList();
  lights.answers = NewLightAnswers();
  PrepareLightsForFlatFacets();
  ReadField(frame.environment.ambient);
}

}  // namespace engine
