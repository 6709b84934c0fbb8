#include "examples/scene_writer/frame.h"

#include "common/four_char_code.h"

namespace scene_writer {

static void AddColor(Bytes& out, const Color& color) {
  out.Add(uint8_t(0), color.red, color.green, color.blue);
}

static void AddSettings(Bytes& out, const RenderSettings& settings) {
  out.Add(settings.flags, settings.format, settings.quality, settings.width, settings.height,
          settings.lineWidth, settings.lowLevel, settings.highLevel);
}

static void AddHeader(Bytes& out, const Frame& frame, SharedParts& shared) {
  const std::string cameraAtOrigin;  // a placement without matrices
  constexpr double kAngleFactor = 1, kMotionFactor = 0.5;
  constexpr uint32_t kNoSampleLimit = 0;
  constexpr float kGamma = 1;
  const Camera& camera = frame.camera;
  const Projection &now = camera.projection, &before = camera.motionProjection;

  out.Add(0, frame.number, frame.time, frame.duration);
  out.Add(now.perspective, now.scale, camera.nearDistance, now.x, now.y, now.offsetX, now.offsetY);
  out.Add(kAngleFactor);
  out.Add(before.perspective, before.scale, before.x, before.y, before.offsetX, before.offsetY);
  out.Add(kMotionFactor, kNoSampleLimit, shared.Pool(cameraAtOrigin), kGamma, kGamma);
}

static void AddLights(Bytes& out, const Frame& frame) {
  constexpr uint32_t kParallel = 3, kInEveryPass = 1;

  out.Add(uint32_t(frame.lights.size()));
  for (const ParallelLight& light : frame.lights) {
    out.Add(0, 0);                               // no chunks, no placement
    out.Add(0.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f);  // no reference points
    out.Add(kParallel, kInEveryPass, 0);
    out.Add(uint16_t(0), light.red, light.green, light.blue, light.intensity);
    out.Add(0.f, 0.f, 0.f, 0.f, 0.f, 0.f);  // unused by the renderer
  }
  AddColor(out, frame.ambient);
}

static void AddEnvironment(Bytes& out, const Frame& frame) {
  AddColor(out, frame.background);
  out.Add(0, 0, 0.f, 0.f, 0.f, 0.f, 0.f);  // no fog
}

static void AddGroups(Bytes& out, const Frame& frame, SharedParts& shared) {
  out.Add(uint32_t(frame.groups.size()));
  for (const Group& group : frame.groups) {
    out.Add(0, group.formOffset, shared.Reference(group.geometry), 0);
    out.Add(FourCC("GINF"), 36, 0, 0, 0);  // the length covers the words and the box
    for (const float value : group.box.minimum) out.Add(value);
    for (const float value : group.box.maximum) out.Add(value);
    out.Add(0);
  }
}

void AddFrame(Bytes& out, const Frame& frame, SharedParts& shared) {
  AddSettings(out, frame.settings);
  AddHeader(out, frame, shared);
  AddLights(out, frame);
  AddEnvironment(out, frame);
  AddGroups(out, frame, shared);
}

}  // namespace scene_writer
