#include <algorithm>
#include <cmath>

#include "engine/lighting/indirect_light/indirect_illumination.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/map_records.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/illumination.h"
#include "engine/shading/shaders/shader_state.h"
#include "engine/surfaces/facet_sample.h"

// A shader reads its call record, which points at the sample, and leaves its results there.
namespace engine {

using plugin_protocol::Float3;
using plugin_protocol::ShaderCallRecord;

static Vec3 ToVec3(const Float3& v) { return {v.x, v.y, v.z}; }
static Float3 ToFloat3(const Vec3& v) { return {v.x, v.y, v.z}; }
static Color3 ToColor(const Float3& v) { return {v.x, v.y, v.z}; }

ShaderRec* ScalCurrentShader() { return shaderHost.shader; }

// ---- One call ----

enum PassKind : uint32_t { kPicture, kDepthPass, kGroupPass, kIndirectPass = 7, kGathering, kMirrored = 10 };

static uint32_t ScalRenderPassKind() {
  if (frame.pass.Gathers()) return kGathering;
  if (frame.pass.indirectLight) return kIndirectPass;
  if (frame.settings.singleSample) return kDepthPass;
  return frame.pass.glowGroup != 0 ? kGroupPass : kPicture;
}

static void SetNeeds(ShaderCallRecord& call, uint32_t needs, uint32_t passKind) {
  call.needFlags = (needs & ~kShaderPassKind) | passKind << kShaderPassKindShift;
}

static void ShowSample(ShaderCallRecord& call, ShadingSampleRec& sample) {
  call.point = reinterpret_cast<const plugin_protocol::ShadedPoint*>(&sample.point);
  call.surface = reinterpret_cast<plugin_protocol::ShadedSurface*>(sample.material);
  call.group = sample.group;
  call.facet = sample.facet ? sample.facet->self : 0;
}

static void CallShade(ShaderRec& shader, ShadingSampleRec& sample) {
  ShowSample(shader.call, sample);
  shader.call.coverage = 1;
  const ShaderCallScope scope(shader, &sample);
  CallOutside(shader.module->shade, &shader.call);
}

static bool CanShade(const ShaderRec& shader) {
  if (!shader.call.initialized || !shader.module->shade) return false;
  return !frame.pass.indirectLight || !(IsMirrored(shader) || shader.call.needFlags & kShaderTraces);
}

static float ShareInBox(const ShaderRec& shader, const ShadingSampleRec& sample) {
  if (!shader.call.fadesInBox || IsMirrored(shader)) return 1;
  return BoxFade(ToVec3(shader.call.boxFade), ObjectPosition(sample));
}

static float AmountAt(const ShaderRec& shader, const ShadingSampleRec& sample) {
  return shader.call.amount * ShareInBox(shader, sample);
}

float ShaderShare(const ShaderRec& shader, const ShadingSampleRec& sample) {
  return CanShade(shader) && shader.call.amount > 0 ? ShareInBox(shader, sample) : 0;
}

// ---- Coordinates ----

Vec3 ShaderCoordinates(const ShaderRec& shader, const Vec3& position) {
  const float* m = shader.call.transform.m;
  const auto [x, y, z] = position;
  const auto row = [=](int i) { return m[i] * x + m[4 + i] * y + m[8 + i] * z + m[12 + i]; };
  const float w = row(3), scale = w == 0 ? 0 : 1 / w;
  return {row(0) * scale, row(1) * scale, row(2) * scale};
}

// Where the view goes on when the surface mirrors it.
static Vec3 MirroredView(const ShadingSampleRec& sample, const Vec3& normal) {
  return MirroredDirection(sample.eye, normal, Vec3Dot(normal, sample.eye));
}

static void SetMirroredCoordinates(ShaderRec& shader, const ShadingSampleRec& sample) {
  constexpr uint32_t kBoth = kShaderNeighbors | kShaderReflectedNeighbors;
  ShaderCallRecord& call = shader.call;
  const auto along = [&](const Vec3& normal) {
    return ToFloat3(ShaderCoordinates(shader, MirroredView(sample, normal)));
  };
  call.coordinates = along(sample.normal);
  if ((call.needFlags & kBoth) != kBoth) return;
  call.leftCoordinates = along(sample.leftNormal);
  call.upCoordinates = along(sample.upNormal);
}

static void SetExtents(ShaderCallRecord& call) {
  const auto largest = [&](float Float3::*axis) {
    const float center = call.coordinates.*axis, left = call.leftCoordinates.*axis,
                up = call.upCoordinates.*axis;
    return std::max({std::fabs(left - center), std::fabs(center - up), std::fabs(left - up)});
  };
  call.extents = {largest(&Float3::x), largest(&Float3::y), largest(&Float3::z)};
}

// ---- Results ----

// Along the axes of the shader's frame, by which the shader has found them.
static void BendNormal(const ShaderCallRecord& call, Vec3& normal, float amount) {
  const Float3& weight = call.bump;
  if (weight.x == 0 && weight.y == 0 && weight.z == 0) return;
  const float* axes = call.transform.frame;
  const float scale = -call.bumpScale * amount;
  const auto along = [&](int i) {
    return scale * (weight.x * axes[i] + weight.y * axes[3 + i] + weight.z * axes[6 + i]);
  };
  Vec3 bent = {normal.x + along(0), normal.y + along(1), normal.z + along(2)};
  if (Vec3Normalize(bent, 1e-10f)) normal = bent;
}

static AlphaColor ChannelResult(const ShaderCallRecord& call, const Color3* paintedSurface) {
  AlphaColor value = {call.channelAmount, ToColor(call.channelColor)};
  if (paintedSurface) value = {1, *paintedSurface};
  if (call.target & kShaderInvertsAmount) value.alpha = 1 - value.alpha;
  if (call.target & kShaderInvertsColor) value.color = Color3{1, 1, 1} - value.color;
  return value;
}

static void ApplyChannel(const ShaderRec& shader, ShadingSampleRec& sample, float amount) {
  const ShaderCallRecord& call = shader.call;
  if ((call.target & kShaderChannel) == 0) return;
  const bool paintsSurface = IsMirrored(shader) && !(call.needFlags & kShaderKeepsChannel);
  if (paintsSurface) amount /= call.amount;
  AlphaColor value = ChannelResult(call, paintsSurface ? &sample.material->surface : nullptr);
  if (value.alpha <= 0) return;
  value.alpha *= amount;
  ApplyMapToMaterial(sample, value, call.target);
}

static void ApplyResults(const ShaderRec& shader, ShadingSampleRec& sample, float amount) {
  const ShaderCallRecord& call = shader.call;
  const uint32_t needs = call.needFlags;
  if (needs & kShaderCoverage) sample.opacity += (call.coverage - sample.opacity) * amount;
  if (needs & kShaderTransmission) {
    sample.transmission = Blend(sample.transmission, ToColor(call.transmission), amount);
  }
  if (needs & kShaderSpecular) sample.specularSum += ToColor(call.specular) * amount;
  if (needs & kShaderReflection) sample.reflection += ToColor(call.reflection) * amount;
  if (needs & kShaderRayColor) sample.color += ToColor(call.rayColor) * amount;
  if (needs & kShaderBumps) BendNormal(call, sample.normal, amount);
  ApplyChannel(shader, sample, amount);
}

// ---- ScalShadeSample, ScalShadeHit ----

// The shader sees what the surface mirrors in place of its colour, and looks where the mirrored view goes.
static void ShadeMirrored(ShaderRec& shader, ShadingSampleRec& sample, float amount) {
  const Kept material(*sample.material);
  const Kept eye(sample.eye);
  sample.material->surface = sample.reflection;
  sample.eye = MirroredView(sample, sample.normal);
  CallShade(shader, sample);
  ApplyResults(shader, sample, amount);
}

// Hits have no neighbours.
static void SetHitCoordinates(ShaderRec& shader, ShadingSampleRec& sample) {
  ShaderCallRecord& call = shader.call;
  if (call.needFlags & kShaderGradients) ClcsSetupFacetGradients(sample);
  if (!IsMirrored(shader)) {
    call.coordinates = ToFloat3(ShaderCoordinates(shader, ToVec3(call.coordinates)));
  }
  call.leftCoordinates = call.upCoordinates = call.coordinates;
  call.extents = {};
}

// For a shader that lights the sample. False when it shows something else.
static bool PrepareLight(ShadingSampleRec& sample) {
  AskLights(sample);
  return GillAddIrradiance(sample);
}

static void Shade(ShaderRec& shader, ShadingSampleRec& sample, bool isHit) {
  ShaderCallRecord& call = shader.call;
  if (!CanShade(shader)) return;
  if (call.needFlags & kShaderTakesLighting && !PrepareLight(sample)) return;
  const float amount = AmountAt(shader, sample);
  if (!(amount > 0)) return;

  const Kept needs(call.needFlags);
  const uint32_t withheld = kShaderDisplaces | (isHit ? kShaderNeighbors : 0u);
  const uint32_t passKind = isHit ? uint32_t(RaytRayKindOfSample(sample)) : ScalRenderPassKind();
  SetNeeds(call, call.needFlags & ~withheld, IsMirrored(shader) ? kMirrored : passKind);

  if (IsMirrored(shader)) SetMirroredCoordinates(shader, sample);
  if (isHit) SetHitCoordinates(shader, sample);
  if (call.needFlags & kShaderNeighbors) SetExtents(call);
  if (IsMirrored(shader)) return ShadeMirrored(shader, sample, amount);
  CallShade(shader, sample);
  ApplyResults(shader, sample, amount);
}

void ScalShadeSample(ShaderRec& shader, ShadingSampleRec& sample) { Shade(shader, sample, false); }
void ScalShadeHit(ShaderRec& shader, ShadingSampleRec& sample) { Shade(shader, sample, true); }

// ---- Calls for a single result ----

static void CallFor(ShaderRec& shader, ShadingSampleRec& sample, uint32_t needs, uint32_t passKind) {
  ShaderCallRecord& call = shader.call;
  const Kept ownNeeds(call.needFlags), ownOutputs(call.outputFlags);
  SetNeeds(call, needs, passKind);
  call.outputFlags = 0;
  CallShade(shader, sample);
}

void ScalShadeNeighbour(ShaderRec& shader, ShadingSampleRec& sample, Vec3& normal) {
  if (!CanShade(shader) || shader.call.needFlags & kShaderTakesLighting) return;
  const float amount = AmountAt(shader, sample);
  if (!(amount > 0)) return;
  CallFor(shader, sample, kShaderBumps, ScalRenderPassKind());
  BendNormal(shader.call, normal, amount);
}

void ScalShaderDisplacement(ShaderRec& shader, ShadingSampleRec& sample) {
  ShaderCallRecord& call = shader.call;
  if (!call.initialized || !shader.module->shade) return;
  float amount = call.amount;
  if (call.fadesInBox) amount *= BoxFade(ToVec3(call.boxFade), PointFromVec3(ToVec3(call.coordinates)));
  if (!(amount > 0)) return;
  CallFor(shader, sample, kShaderDisplaces, ScalRenderPassKind());
  Float3& way = call.displacement;
  way = {way.x * amount, way.y * amount, way.z * amount};
}

bool ShaderKeepsSample(ShaderRec& shader, ShadingSampleRec& sample) {
  const ShaderCallRecord& call = shader.call;
  const uint32_t needs = call.needFlags;
  if (!CanShade(shader) || !(call.amount > 0) || needs & kShaderTakesLighting) return true;
  CallFor(shader, sample, needs & ~(kShaderDisplaces | kShaderReflection | kShaderBumps),
          ScalRenderPassKind());
  if (!(needs & (kShaderCoverage | kShaderKeepsChannel))) return true;
  const Float3& color = call.channelColor;
  const float covered = needs & kShaderCoverage
                            ? call.coverage
                            : (std::max({color.x, color.y, color.z}) - 1) * call.channelAmount + 1;
  return call.amount * covered + (1 - call.amount) >= 0.5f;
}

// ---- On no surface ----

AlphaColor ScalShadeView(ShaderRec& shader, const ShaderView& view, const Color3& below, uint32_t passKind) {
  if (!CanShade(shader)) return {};
  ShaderCallRecord& call = shader.call;
  const auto place = [&](const Vec3& direction) { return ToFloat3(ShaderCoordinates(shader, direction)); };
  call.coordinates = call.leftCoordinates = call.upCoordinates = place(view.direction);
  if (view.hasNeighbors) {
    call.leftCoordinates = place(view.right);
    call.upCoordinates = place(view.above);
  }
  SetExtents(call);

  MaterialRec surface;
  surface.surface = below;
  ShadingSampleRec& sample = shaderHost.noSample;
  const Kept material(sample.material);
  const Kept group(sample.group);
  const Kept mayAsk(sample.shadersMayAsk);
  sample.material = &surface;
  sample.group = nullptr;
  sample.shadersMayAsk = false;
  sample.eye = view.direction;
  const uint32_t neighbors = view.hasNeighbors ? kShaderNeighbors : 0u;
  CallFor(shader, sample, (call.needFlags & kShaderKeepsChannel) | neighbors, passKind);

  if (!(call.needFlags & kShaderKeepsChannel)) return ChannelResult(call, &surface.surface);
  AlphaColor result = ChannelResult(call, nullptr);
  result.alpha *= call.amount;
  return result;
}

int32_t ScalCallLayerShader(ShaderRec& shader, ShadingSampleRec& sample) {
  ShowSample(shader.call, sample);
  const ShaderCallScope scope(shader, &sample);
  return CallOutside(shader.module->fillLayers, &shader.call);
}

}  // namespace engine
