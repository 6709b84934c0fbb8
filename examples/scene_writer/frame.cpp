#include "examples/scene_writer/frame.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_matrix.h"

namespace scene_writer {

static void AddColor(Bytes& out, const Color& color, uint8_t first = 0) {
  out.Add(first, color.red, color.green, color.blue);
}

static void AddVector(Bytes& out, const Vector& vector) {
  out.Add(float(vector.x), float(vector.y), float(vector.z));
}

// As a record that stands for its place now and at the previous point in time; nothing means the origin.
static std::string StoredPlacement(const std::optional<Placement>& placement) {
  Bytes out;
  if (placement) AddMatrix(out, *placement);
  return out.Content();
}

static void AddSettings(Bytes& out, const RenderSettings& settings) {
  out.Add(settings.flags, settings.format, settings.quality, settings.width, settings.height,
          settings.lineWidth, settings.lowLevel, settings.highLevel);
}

static void AddHeader(Bytes& out, const Frame& frame, SharedParts& shared) {
  constexpr double kAngleFactor = 1, kMotionFactor = 0.5;
  constexpr uint32_t kNoSampleLimit = 0;
  constexpr float kGamma = 1;
  const Camera& camera = frame.camera;
  const Projection &now = camera.projection, &before = camera.motionProjection;
  std::optional<Placement> worldToCamera;
  if (camera.placement) worldToCamera = Inverse(*camera.placement);

  out.Add(0, frame.number, frame.time, frame.duration);
  out.Add(now.perspective, now.scale, camera.nearDistance, now.x, now.y, now.offsetX, now.offsetY);
  out.Add(kAngleFactor);
  out.Add(before.perspective, before.scale, before.x, before.y, before.offsetX, before.offsetY);
  out.Add(kMotionFactor, kNoSampleLimit, shared.Pool(StoredPlacement(worldToCamera)), kGamma, kGamma);
}

static void AddLight(Bytes& out, const Light& light, SharedParts& shared) {
  constexpr uint32_t kInEveryPass = 1;
  constexpr uint32_t kDistance = 1, kCone = 2, kLine = 32, kSlide = 256;

  const float distance = light.range > 0 ? light.range : -light.referenceDistance;
  const uint32_t flags = (distance != 0 ? kDistance : 0) | (light.cone ? kCone : 0) |
                         (light.lineTo ? kLine : 0) | (light.slide ? kSlide : 0);
  const std::string placement = StoredPlacement(light.placement);

  out.Add(0, uint32_t(placement.size()));  // no chunks
  out.AddText(placement);
  AddVector(out, light.placement ? light.placement->origin : Vector());
  out.Add(0.f, 0.f, 0.f, 0.f);
  out.Add(uint32_t(light.kind), kInEveryPass, flags);
  out.Add(uint16_t(0), light.red, light.green, light.blue, light.intensity);
  if (flags & kDistance) out.Add(distance);
  if (light.cone || light.kind == Light::parallel) out.Add(0.f, 0.f, 0.f, 0.f, 0.f, 0.f);  // unused
  if (light.cone) out.Add(light.cone->outer, light.cone->inner, light.cone->exponent);
  if (light.slide) AddSlide(out, *light.slide, shared);
  if (light.lineTo) AddVector(out, *light.lineTo);
}

static void AddLights(Bytes& out, const Frame& frame, SharedParts& shared) {
  out.Add(uint32_t(frame.lights.size()));
  for (const Light& light : frame.lights) AddLight(out, light, shared);
  AddColor(out, frame.ambient);
}

static void AddGradient(Bytes& out, const Gradient& gradient) {
  out.Add(gradient.exponent);
  AddColor(out, gradient.horizon);
  AddColor(out, gradient.pole);
}

static void AddEnvironment(Bytes& out, const Frame& frame) {
  const Fog& fog = frame.environment.fog;
  const bool hasFog = fog.kind != Fog::none;

  AddColor(out, frame.environment.background);
  out.Add(uint32_t(fog.kind));
  AddColor(out, fog.color);
  out.Add(fog.start, fog.end, fog.startAmount, hasFog ? fog.endAmount : 0, 0.f);
  if (frame.settings.quality & kSkyGradient) AddGradient(out, frame.environment.sky);
  if (frame.settings.quality & kGroundGradient) AddGradient(out, frame.environment.ground);
}

static void AddBox(Bytes& out, const Box& box) {
  for (const float value : box.minimum) out.Add(value);
  for (const float value : box.maximum) out.Add(value);
}

// The short form stops behind the box; the compact one leads with the placement.
static void AddGroupInfo(Bytes& out, const Group& group) {
  constexpr uint32_t kShortSize = 36, kCompactSize = 196, kNameSize = 32;
  if (!group.placement && group.info == kPlainGroup) {
    out.Add(FourCC("GINF"), kShortSize, 0, 0, 0);
    AddBox(out, group.box);
    return;
  }
  out.Add(FourCC("GIMN"), kCompactSize);
  AddMatrix(out, group.placement.value_or(Placement()));
  AddBox(out, group.box);
  out.Add(group.info);
  out.AddText(std::string(kNameSize, '\0'));
  out.Add(0, 0);  // no plug-in that waits for children
}

// The record stops where defaults do.
static void AddSurface(Bytes& out, const Surface& surface) {
  constexpr Color kWhite{255, 255, 255}, kBlack{};
  constexpr uint8_t kOne = 255;
  constexpr float kRefractionIndex = 1, kLineWidth = 0, kUsual = 1;
  constexpr uint16_t kPlainSurface = 0x2200, kGlazed = 0x30;

  Bytes record;
  record.Add(kPlainSurface);
  AddColor(record, kWhite, kOne);  // replaced by the facets' colours
  AddColor(record, kWhite, kOne);  // all of the ambient light
  AddColor(record, surface.specular, kOne);
  record.Add(surface.specularExponent);
  AddColor(record, surface.transparency, surface.opacity);
  record.Add(kRefractionIndex);
  AddColor(record, surface.reflectivity, kOne);
  AddColor(record, surface.addedColor);
  // Glazed surfaces close towards their edge with a negative power; a positive one would dissolve them.
  record.Add(kLineWidth, surface.glazed ? -surface.edgePower : surface.edgePower);
  AddColor(record, kBlack, surface.edgeOpacity);
  AddColor(record, surface.diffuse, kOne);
  for (int i = 0; i < 7; ++i) record.Add(kUsual);  // strengths and falloffs
  record.Add(surface.glazed ? kGlazed : uint16_t(0));
  out.Add(FourCC("GATR"), record.Size());
  out.AddText(record.Content());
}

static void AddGroups(Bytes& out, const Frame& frame, SharedParts& shared) {
  constexpr uint32_t kNoPlugin = 0, kEnd = 0;
  out.Add(uint32_t(frame.groups.size()));
  for (const Group& group : frame.groups) {
    out.Add(0, group.formOffset, shared.Reference(group.geometry), kNoPlugin);
    AddGroupInfo(out, group);
    if (group.surface) AddSurface(out, *group.surface);
    for (const Map& map : group.maps) AddMap(out, map, shared);
    if (group.reflection) AddReflection(out, *group.reflection, shared);
    out.Add(kEnd);
  }
}

void AddFrame(Bytes& out, const Frame& frame, SharedParts& shared) {
  AddSettings(out, frame.settings);
  AddHeader(out, frame, shared);
  AddLights(out, frame, shared);
  AddEnvironment(out, frame);
  AddGroups(out, frame, shared);
}

Box BoxOf(const Mesh& mesh) {
  Box box;
  for (int axis = 0; axis < 3; ++axis) {
    constexpr double Vector::*kAxes[] = {&Vector::x, &Vector::y, &Vector::z};
    const auto [least, most] = std::ranges::minmax_element(mesh.vertices, {}, kAxes[axis]);
    if (least == mesh.vertices.end()) break;
    box.minimum[axis] = float((*least).*kAxes[axis]);
    box.maximum[axis] = float((*most).*kAxes[axis]);
  }
  return box;
}

}  // namespace scene_writer
