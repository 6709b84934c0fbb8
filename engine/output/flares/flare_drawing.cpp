#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/plugins/flare_plugin.h"
#include "engine/plugins/group_description.h"
#include "engine/plugins/host_services.h"
#include "engine/plugins/protocol/flare_protocol.h"
#include "engine/plugins/running_plugin.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/surfaces/projection.h"

namespace engine {

using namespace plugin_protocol;

namespace {

// ---- What the plug-in is told ----

PixelRect PictureRect() {
  const Rect& image = frame.settings.raster.imageRect;
  return {image.top, image.left, image.bottom, image.right};
}

SeenPoint SeenOnScreen(const Point& point) {
  const RasterSettings& raster = frame.settings.raster;
  Point place = point;
  ClcsProjectPoint(place.x, place.y, place.z);
  return {place.x / raster.samplesPerSide + raster.imageRect.width / 2.0,
          place.y / raster.samplesPerSide + raster.imageRect.height / 2.0, PointLength(point)};
}

void DescribeFrame(SetFlareRecord& record) {
  const Camera& camera = frame.camera;
  const Projection& projection = camera.projection;
  const Rect& image = frame.settings.raster.imageRect;
  const double samples = frame.settings.raster.samplesPerSide;
  record.frameNumber = uint32_t(frame.number);
  record.time = frame.time;
  record.frameDuration = frame.duration;
  record.picture = PictureRect();
  record.width = uint32_t(image.width);
  record.height = uint32_t(image.height);
  record.cameraScale = projection.plainScale;
  record.cameraScaleY = projection.plainScale * projection.aspect;
  record.angleFactor = camera.angleFactor;
  record.camera = ToProtocol(camera.world);
  record.cameraRotation = ToProtocol(Rotation(camera.world));
  record.previousCamera = ToProtocol(camera.motionWorld);
  record.perspective = projection.perspective;
  record.projectionScale = projection.scale / samples;
  record.pixelAspect = projection.aspect;
  record.offsetX = projection.offsetX / samples;
  record.offsetY = projection.offsetY / samples;
  record.centerX = record.offsetX + image.width / 2.0;
  record.centerY = record.offsetY + image.height / 2.0;
}

double ShownIntensity(const FlareRec& flare) {
  return flare.pointCount > 0 ? double(flare.intensity) * flare.seenCount / flare.pointCount
                              : flare.intensity;
}

// Beside the axis at the light's depth.
double RadiusOnScreen(const LightRec& light) {
  Point side{light.radius, 0, light.position.z};
  ClcsProjectPoint(side.x, side.y, side.z);
  return (side.x - frame.camera.projection.offsetX) / frame.settings.raster.samplesPerSide;
}

void DescribeLight(SetFlareRecord& record, const LightRec& light) {
  const auto set = [](double* values, const Point& point) {
    values[0] = point.x, values[1] = point.y, values[2] = point.z;
  };
  set(record.lightValues, light.reference);
  std::copy(std::begin(light.otherValues), std::end(light.otherValues), record.lightValues + 3);
  record.light = SeenOnScreen(light.position);
  record.previousLight = SeenOnScreen(light.motionPosition);
  set(record.direction, light.direction);
  set(record.previousDirection, light.motionDirection);
  record.color = WordOfColor(light.colorBytes);
  record.intensity = ShownIntensity(*light.flare);
  record.range = light.range;
  record.radius = light.radius;
  if (light.radius > 0) record.radiusOnScreen = RadiusOnScreen(light);
  record.innerCosine = light.innerCosine;
  record.outerCosine = light.outerCosine;
  record.coneExponent = light.coneExponent;
  record.object = ToProtocol(light.transform);
  record.objectRotation = ToProtocol(Rotation(light.transform));
  record.previousObject = ToProtocol(light.motionTransform);
}

// ---- The calls ----

struct FlareCall : RunningPlugin {
  PluginRecordHeader& header;

  template <class Record>
  bool Ask(uint32_t selector, Record record, int32_t errorNumber,
           std::initializer_list<int32_t> accepted = {kDone}) {
    const int32_t answer = CallOutside(entry, selector, sizeof record, &record);
    const bool isAccepted = std::ranges::find(accepted, answer) != accepted.end();
    if (!isAccepted) ReportRefusal(*this, header, errorNumber, answer);
    return isAccepted;
  }
};

bool LensSetFlarePlugin(FlareCall& call, const LightRec& light) {
  SetFlareRecord record;
  record.header = call.header;
  DescribeFrame(record);
  DescribeLight(record, light);
  return call.Ask(Code("SETF"), record, 4, {kDone, kUnsupported, kNotAvailable});
}

void GenerateFlare(FlareCall& call, uint32_t* picture) {
  const Rect& image = frame.settings.raster.imageRect;
  GenerateFlareRecord record;
  record.header = call.header;
  record.pixels = picture;
  record.rowBytes = uint32_t(image.width) * sizeof *picture;
  record.picture = PictureRect();
  record.width = uint32_t(image.width);
  record.height = uint32_t(image.height);
  call.Ask(Code("GENF"), record, 7);
}

void DrawWith(FlareCall& call, const LightRec& light, uint32_t* picture) {
  if (!call.Ask(Code("INIT"), call.header, 3)) return;
  if (LensSetFlarePlugin(call, light) && !errors.AbortFlag) GenerateFlare(call, picture);
  call.Ask(Code("FINI"), call.header, 5);
}

}  // namespace

void LensRunFlarePlugin(LightRec& light, uint32_t* picture) {
  PluginRecordHeader& header = light.flare->header;
  header.callback = HostDispatchFlare;
  header.hostReference = &light;
  FlareCall call = {{.module = FourCC("LENS")}, header};
  FindPlugin(call, light.flare->library, {.unresolved = 6, .missing = 10});
  if (!errors.AbortFlag) {
    LoadPlugin(call);
    if (!errors.AbortFlag) DrawWith(call, light, picture);
    UnloadPlugin(call);
  }
  AnioFreeFileSpec(call.file);
}

}  // namespace engine
