#include "engine/frame/frame_loading.h"

#include <cmath>
#include <utility>

#include "common/four_char_code.h"
#include "engine/frame/frame_preparation.h"
#include "engine/frame/frame_settings.h"
#include "engine/frame/group_list.h"
#include "engine/lighting/indirect_light/gi_settings.h"
#include "engine/lighting/light_reader.h"
#include "engine/lighting/sky/sky.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/sized_records.h"
#include "engine/surfaces/projection.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

// ---- The header ----

// Points nearer than the near distance are cut away. A negative one stands for its size, and brings a plane
// that cuts away what lies on one side of it.
static void ReadNearPlane(bool perspective) {
  Camera& camera = frame.camera;
  double distance;
  ReadField(distance);
  camera.hasClipPlane = distance < 0;
  if (camera.hasClipPlane) {
    distance = -distance;
    ReadFields(camera.clipA, camera.clipB, camera.clipC);
    camera.clipSide = camera.clipC < 0;
    const double slack = 5e-6 * distance;  // keeps what touches the plane
    camera.clipC += camera.clipSide ? slack : -slack;
  }
  if (distance == 0) distance = 0.1f;
  constexpr double kNothingIsNearer = -1e99;
  camera.nearDistance = perspective ? distance : kNothingIsNearer;
  camera.nearDepthLimit = perspective ? -1 / distance : kNothingIsNearer;
}

static void ReadPlacement(Camera& camera) {
  uint32_t place;
  ReadField(place);
  if (errors.AbortFlag) return;
  if (place >= control.poolSize) return ReportInternalError(kTag, 1, int32_t(place));
  TransformPairRec placement;
  RecordReader in = OpenPooledRecord(place);
  Decode(in, placement);
  camera.world = placement.transform;
  camera.motionWorld = placement.motionTransform;
  camera.inverseWorld = MatrixInvert4d(camera.world);
}

struct StoredProjection {
  double perspective, scale, x, y, offsetX, offsetY;
};

// Errors are numbered on from the first.
static Projection MakeProjection(const StoredProjection& stored, int32_t firstError) {
  const auto require = [](bool good, int32_t error, double value) {
    if (!good) ReportInternalError(kTag, error, RoundToInt(value));
  };
  require(stored.perspective >= 0, firstError, stored.perspective);
  require(stored.scale >= 0, firstError + 1, stored.scale);
  require(stored.x != 0, firstError + 2, stored.x);
  require(stored.y != 0, firstError + 3, stored.y);
  if (errors.AbortFlag) return {};

  const int32_t samples = frame.settings.raster.samplesPerSide;
  Projection projection;
  projection.perspective = stored.perspective > 0;
  projection.plainScale = stored.scale;
  projection.scale = stored.scale * samples * stored.x;
  if (projection.perspective) projection.scale *= stored.perspective;
  projection.aspect = stored.y / stored.x;
  projection.offsetX = stored.offsetX * samples;
  projection.offsetY = stored.offsetY * samples;
  FinishProjection(projection);
  return projection;
}

void CtrlReadFrameHeader() {
  Camera& camera = frame.camera;
  StoredProjection now, before;
  BfioSkipChunk(control.file);
  ReadFields(frame.number, frame.time, frame.duration, now.perspective, now.scale);
  ReadNearPlane(now.perspective != 0);
  ReadFields(now.x, now.y, now.offsetX, now.offsetY, camera.angleFactor);
  ReadFields(before.perspective, before.scale, before.x, before.y, before.offsetX, before.offsetY);
  ReadFields(frame.motionFactor, frame.motionSampleLimit);
  ReadPlacement(camera);
  ReadFields(frame.sceneGamma, frame.pictureGamma);
  for (float* gamma : {&frame.sceneGamma, &frame.pictureGamma}) {
    if (*gamma <= 0) *gamma = 1;
  }
  camera.projection = MakeProjection(now, 31);
  camera.motionProjection = MakeProjection(before, 35);
}

// ---- The environment ----

static void ReadFog(Environment& environment) {
  float start, end, startAmount, endAmount;
  ReadFields(environment.fogKind, environment.fogColor, start, end, startAmount, endAmount,
             environment.fogExponent);
  if (end < start) {
    std::swap(start, end);
    std::swap(startAmount, endAmount);
  }
  environment.fogStart = start;
  environment.fogEnd = end;
  environment.fogStartAmount = startAmount;
  environment.fogAmountRange = endAmount - startAmount;
  environment.fogInverseLength = 1 / (end - start);
  if (!(environment.fogExponent > 1)) environment.fogExponent = 1;
}

static void ReadGradient(Gradient& gradient) {
  Color3 end;
  ReadFields(gradient.value, end, gradient.base);
  const Color3& base = gradient.base;
  gradient.difference = {end.red - base.red, end.green - base.green, end.blue - base.blue};
}

static void MapPicture(Environment& environment) {
  const FrameSettings& settings = frame.settings;
  const Projection& projection = frame.camera.projection;
  const int32_t samples = settings.raster.samplesPerSide;
  const double scaleX = projection.inverseScale, scaleY = projection.inverseScale * projection.inverseAspect;
  environment.gradientCenterX =
      -(settings.raster.imageRect.width * samples / 2 + projection.offsetX) * scaleX;
  environment.gradientCenterY =
      -(settings.raster.imageRect.height * samples / 2 + projection.offsetY) * scaleY;
  environment.gradientStepX = scaleX * samples;
  environment.gradientStepY = scaleY * samples;
  const double* up = frame.camera.world[1];
  environment.gradientUpX = environment.gradientStepX * up[0];
  environment.gradientUpY = environment.gradientStepY * up[1];
}

static void FinishBackground(Environment& environment) {
  ColorARGB& color = environment.background;
  color.alpha = 255;
  environment.backgroundGrey = uint8_t(GreyOfColor(color));
  if (!gammaTables.converts) return;
  for (uint8_t* value : {&color.red, &color.green, &color.blue, &environment.backgroundGrey}) {
    *value = gammaTables.conversion[*value];
  }
}

void CtrlReadEnvironment() {
  Environment& environment = frame.environment;
  FrameSettings& settings = frame.settings;
  ReadField(environment.background);
  if (frame.pass.glowGroup != 0) environment.background = {};  // pictures without alpha would glow all over
  ReadFog(environment);
  if (settings.gradient1) ReadGradient(environment.gradient[0]);
  if (settings.gradient2) ReadGradient(environment.gradient[1]);

  if (frame.pass.glowGroup != 0 || !frame.camera.projection.perspective) {
    settings.gradient1 = settings.gradient2 = false;
  }
  frame.keepsTransmission = settings.gradient1 || settings.gradient2;
  MapPicture(environment);
  FinishBackground(environment);
}

// ---- The whole frame ----

// Each frame draws the same random numbers whenever it is rendered.
static void SeedRandomNumbers() { tables.EngineRandomState = uint32_t(frame.number); }

void CtrlLoadFrame() {
  constexpr void (*kBlocks[])() = {
      CtrlLoadDataPool, CtrlReadFrameHeader, SeedRandomNumbers, RfrmReadGamma,
      CtrlReadLights,   CtrlReadEnvironment, SkyReadChunk,      LensSetupFlares,
      GillReadSettings, ReadLayersChunk,     CtrlReadGroups,
  };
  for (const auto read : kBlocks) {
    if (!errors.AbortFlag) read();
  }
  CtrlReleaseDataPool();
  if (!errors.AbortFlag) RfrmPrepareFrame();
}

}  // namespace engine
