#include "examples/scene_writer/frame.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {

static void AddSettings(ByteWriter& out, const Frame& frame) {
  constexpr uint32_t kSky = 1 << 6;
  const RenderSettings& settings = frame.settings;
  const uint32_t quality = settings.quality | (frame.sky ? kSky : 0);
  out.Add(settings.flags, settings.format, quality, settings.width, settings.height, settings.lineWidth,
          settings.lowLevel, settings.highLevel);
}

// A negative distance announces a plane.
static void AddNearPlane(ByteWriter& out, const Camera& camera) {
  constexpr double kUsualDistance = 0.1;
  if (!camera.clipPlane) return out.Add(camera.nearDistance);
  const auto [a, b, c] = *camera.clipPlane;
  out.Add(-(camera.nearDistance > 0 ? camera.nearDistance : kUsualDistance), a, b, c);
}

static std::string StoredView(const Camera& camera) {
  if (!camera.placement && !camera.placementBefore) return StoredPlacement({});
  const Placement now = camera.placement.value_or(Placement());
  const std::string view = StoredPlacement(Inverse(now));
  return camera.placementBefore ? view + StoredPlacement(Inverse(*camera.placementBefore)) : view;
}

static void AddHeader(ByteWriter& out, const Frame& frame, SharedParts& shared) {
  constexpr double kAngleFactor = 1, kMotionFactor = 0.5;
  const Camera& camera = frame.camera;
  const Projection &now = camera.projection, &before = camera.motionProjection;

  out.Add(0, frame.number, frame.time, frame.duration);
  out.Add(now.perspective, now.scale);
  AddNearPlane(out, camera);
  out.Add(now.x, now.y, now.offsetX, now.offsetY);
  out.Add(kAngleFactor);
  out.Add(before.perspective, before.scale, before.x, before.y, before.offsetX, before.offsetY);
  out.Add(kMotionFactor, frame.smearSteps, shared.Pool(StoredView(camera)), frame.gamma, frame.gamma);
}

static void AddLights(ByteWriter& out, const Frame& frame, SharedParts& shared) {
  out.Add(uint32_t(frame.lights.size()));
  for (const Light& light : frame.lights) AddLight(out, light, shared);
  AddColor(out, frame.ambient);
}

static void AddGradient(ByteWriter& out, const Gradient& gradient) {
  out.Add(gradient.exponent);
  AddColor(out, gradient.horizon);
  AddColor(out, gradient.pole);
}

static void AddEnvironment(ByteWriter& out, const Frame& frame) {
  const Fog& fog = frame.environment.fog;
  const bool hasFog = fog.kind != Fog::none;

  AddColor(out, frame.environment.background);
  out.Add(uint32_t(fog.kind));
  AddColor(out, fog.color);
  out.Add(fog.start, fog.end, fog.startAmount, hasFog ? fog.endAmount : 0, 0.f);
  if (frame.settings.quality & kSkyGradient) AddGradient(out, frame.environment.sky);
  if (frame.settings.quality & kGroundGradient) AddGradient(out, frame.environment.ground);
}

static void AddBox(ByteWriter& out, const Box& box) {
  for (const float value : box.minimum) out.Add(value);
  for (const float value : box.maximum) out.Add(value);
}

// The short form stops behind the box; the compact one leads with the placement.
static void AddGroupInfo(ByteWriter& out, const Group& group) {
  constexpr uint32_t kShortSize = 36, kCompactSize = 196, kNameSize = 31;
  const uint32_t info = group.info | (group.surface ? RaysOf(*group.surface) : 0);
  const GeometryPlugin plugin = group.plugin.value_or(GeometryPlugin());
  if (!group.placement && info == kPlainGroup && plugin.children == 0 && group.name.empty()) {
    out.Add(FourCC("GINF"), kShortSize, 0, 0, 0);
    AddBox(out, group.box);
    return;
  }
  out.Add(FourCC("GIMN"), kCompactSize);
  AddMatrix(out, group.placement.value_or(Placement()));
  AddBox(out, group.box);
  out.Add(info);
  std::string name = group.name;
  name.resize(kNameSize);
  out.Add(uint8_t(std::min<size_t>(group.name.size(), kNameSize)));
  out.AddText(name);
  out.Add(plugin.children, plugin.descendants);
}

static void AddMovement(ByteWriter& out, const Group& group) {
  constexpr uint32_t kSize = 140, kMoves = 1u << 31, kSmears = 1u << 28;
  out.Add(FourCC("GBMN"), kSize, group.isSmeared ? kMoves | kSmears : kMoves, 0.0f, 0);
  AddMatrix(out, *group.placementBefore);
}

static void AddParameters(ByteWriter& out, const GeometryPlugin& plugin) {
  out.Add(uint32_t(plugin.parameters.size()));
  out.AddText(plugin.parameters);
}

static void AddOutline(ByteWriter& out, const Outline& outline) {
  constexpr uint32_t kSize = 28;
  const std::optional<Outline::Line> lines[] = {outline.edges, outline.borders, outline.silhouette};
  uint32_t drawn = 0;
  for (int i = 0; i < 3; ++i) drawn |= uint32_t(lines[i].has_value()) << (31 - i);
  out.Add(FourCC("GOUT"), kSize, drawn);
  for (const auto& line : lines) {
    const auto [color, width] = line.value_or(Outline::Line());
    AddColor(out, color, 255);
    out.Add(width);
  }
}

static void AddDeformation(ByteWriter& out, const Deformation& deformation) {
  const std::string block = StoredDeformation(deformation);
  out.Add(FourCC("DEFM"), uint32_t(block.size()));
  out.AddText(block);
}

// Light n is bit 7 - n mod 8 of byte n / 8.
static void AddLightSet(ByteWriter& out, const std::vector<uint32_t>& lights) {
  std::string set(*std::ranges::max_element(lights) / 8 + 1, '\0');
  for (const uint32_t light : lights) set[light / 8] = char(set[light / 8] | 128 >> light % 8);
  out.Add(FourCC("PORT"), uint32_t(set.size()));
  out.AddText(set);
}

static void AddGroups(ByteWriter& out, const Frame& frame, SharedParts& shared) {
  constexpr uint32_t kEnd = 0;
  out.Add(uint32_t(frame.groups.size()));
  for (const Group& group : frame.groups) {
    out.Add(0, group.formOffset, shared.Reference(group.geometry), uint32_t(group.plugin.has_value()));
    if (group.plugin) AddParameters(out, *group.plugin);
    AddGroupInfo(out, group);
    if (group.placementBefore) AddMovement(out, group);
    if (group.surface) AddSurface(out, *group.surface);
    if (group.glowGroup != 0) out.Add(FourCC("GLYR"), uint32_t(sizeof group.glowGroup), group.glowGroup);
    if (group.outline) AddOutline(out, *group.outline);
    for (const Map& map : group.maps) AddMap(out, map, shared);
    if (group.reflection) AddReflection(out, *group.reflection, shared);
    if (group.deformation) AddDeformation(out, *group.deformation);
    for (const Shader& shader : group.shaders) AddShader(out, shader, shared);
    if (!group.lights.empty()) AddLightSet(out, group.lights);
    if (!group.layerSets.empty()) AddLayerSets(out, group.layerSets);
    out.Add(kEnd);
  }
}

void AddFrame(ByteWriter& out, const Frame& frame, SharedParts& shared) {
  AddSettings(out, frame);
  AddHeader(out, frame, shared);
  AddLights(out, frame, shared);
  AddEnvironment(out, frame);
  if (frame.sky) AddSky(out, *frame.sky, frame.camera.placement, shared);
  AddGlobalIllumination(out, frame.globalIllumination, frame.sky, frame.camera.placement, shared);
  if (frame.layers) AddRenderLayers(out, *frame.layers, shared);
  AddGroups(out, frame, shared);
}

Frame LightView(const Frame& frame, const Light& light, uint32_t size) {
  constexpr double kMargin = 1.05;  // what a pixel looks at may reach beyond the cone
  Frame view = frame;
  view.settings = {.flags = kDepthPicture, .width = size, .height = size};
  view.camera.placement = light.placement;
  view.camera.projection = {.scale = size / (2 * kMargin * std::tan(light.cone->outer))};
  view.camera.motionProjection = view.camera.projection;
  view.lights = {};
  view.environment = {};
  view.sky = {};
  view.globalIllumination = {};
  view.layers = {};
  return view;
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
