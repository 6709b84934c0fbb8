#include "examples/scene_writer/light.h"

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {
namespace {

enum Flag : uint32_t {
  kDistance = 1 << 0,
  kCone = 1 << 1,
  kVolume = 1 << 2,
  kGlow = 1 << 3,
  kShadowBuffer = 1 << 4,
  kLine = 1 << 5,
  kFlare = 1 << 6,
  kFlareHideable = 1 << 7,
  kSlide = 1 << 8,
  kFlareOnScreenOnly = 1 << 9,
  kFlareTakesIntensity = 1 << 10,
  kFlareScaled = 1 << 11,
  kFlareInFog = 1 << 12,
  kFlareBehindObjects = 1 << 13,
  kRayShadows = 1 << 16,
  kBall = 1 << 19,
  kNoDiffuse = 1 << 29,
  kNoSpecular = 1 << 30,
};

// Bits of the light's flags that say what its volume or its glow has.
struct VisibleFlags {
  uint32_t noise, shadows, mixesRgb, noFullLength;
};
constexpr VisibleFlags kOfVolume = {1 << 24, 1 << 26, 1 << 28, 1 << 22};
constexpr VisibleFlags kOfGlow = {1 << 23, 1 << 25, 1 << 27, 1 << 21};
constexpr uint32_t kVolumeAdds = 1u << 31;

uint32_t FlagsOf(const VisibleLight& visible, const VisibleFlags& flags) {
  return (visible.noise ? flags.noise : 0) | (visible.shadowSteps > 0 ? flags.shadows : 0) |
         (visible.mixesHues ? 0 : flags.mixesRgb) | (visible.fullLength > 0 ? 0 : flags.noFullLength);
}

uint32_t FlagsOf(const LensFlare& flare) {
  uint32_t flags = kFlare;
  const auto set = [&](uint32_t flag, bool on) { flags |= on ? flag : 0; };
  set(kFlareHideable, flare.isHideable);
  set(kFlareOnScreenOnly, flare.onScreenOnly);
  set(kFlareTakesIntensity, flare.takesIntensity);
  set(kFlareScaled, flare.fullStrengthDistance > 0);
  set(kFlareInFog, flare.inFog);
  set(kFlareBehindObjects, flare.behindObjects);
  return flags;
}

float StoredDistance(const Light& light) { return light.range > 0 ? light.range : -light.referenceDistance; }

uint32_t FlagsOf(const Light& light) {
  uint32_t flags = 0;
  const auto set = [&](uint32_t flag, bool on) { flags |= on ? flag : 0; };
  set(kDistance, StoredDistance(light) != 0);
  set(kCone, light.cone.has_value());
  set(kShadowBuffer, light.shadowBuffer.has_value());
  set(kLine, light.lineTo.has_value());
  set(kSlide, light.slide.has_value());
  set(kRayShadows, light.rayShadows.has_value());
  set(kBall, light.ball.has_value());
  if (light.volume) flags |= kVolume | FlagsOf(*light.volume, kOfVolume);
  if (light.glow) flags |= kGlow | FlagsOf(*light.glow, kOfGlow);
  set(kVolumeAdds, light.volumeAdds);
  set(kNoDiffuse | kNoSpecular, !light.lightsSurfaces);
  if (light.flare) flags |= FlagsOf(*light.flare);
  return flags;
}

void AddNoise(ByteWriter& out, const Noise& noise) {
  constexpr uint32_t kClouds = 1, kSmoothLayers = 1;
  constexpr float kBandContrast = 0, kBandPhase = 0;
  out.Add(kClouds, noise.roughness, noise.coverage);
  out.Add(noise.power, noise.least, kBandContrast, noise.contrast, kBandPhase);
  out.Add(noise.samplesPerUnit, noise.mostSamples, kSmoothLayers, noise.layers - kSmoothLayers);
  AddMatrix(out, Scaled(1 / noise.size));
}

// Where the light shows is told by the signs of two other values.
void AddVisible(ByteWriter& out, const VisibleLight& visible) {
  const bool toSurface = visible.kind == VisibleLight::inAirToSurface;
  const bool isNegative = toSurface || visible.kind == VisibleLight::onSurfaces;
  AddColor(out, visible.outerColor);
  AddColor(out, visible.innerColor);
  out.Add(visible.outerRadius, visible.innerRadius);
  out.Add(visible.kind == VisibleLight::ring ? 0 : isNegative ? -visible.exponent : visible.exponent);
  out.Add(toSurface ? -visible.intensity : visible.intensity);
  if (visible.fullLength > 0) out.Add(visible.fullLength);
  if (visible.shadowSteps > 0) out.Add(visible.shadowSteps, visible.shadowExponent);
  if (visible.noise) AddNoise(out, *visible.noise);
}

void AddShadowBuffer(ByteWriter& out, const ShadowBuffer& buffer, SharedParts& shared) {
  const auto share = [](uint8_t channel) { return float(channel) / 255; };
  const Color& color = buffer.color;
  out.Add(shared.Reference(buffer.file), buffer.strength);
  out.Add(share(color.red), share(color.green), share(color.blue));
  out.Add(buffer.bias, buffer.softness, buffer.blur, buffer.minimumBlur);
  out.Add(uint32_t(buffer.mostSamples), uint32_t(buffer.fewestSamples));
}

void AddFlare(ByteWriter& out, const LensFlare& flare, SharedParts& shared) {
  if (flare.fullStrengthDistance > 0) out.Add(flare.fullStrengthDistance);
  out.Add(shared.Reference(flare.library), 0u, uint32_t(flare.parameters.size()));
  out.AddText(flare.parameters);
}

template <class... Numbers>
void AddChunk(ByteWriter& out, uint32_t id, Numbers... numbers) {
  out.Add(id, uint32_t((sizeof numbers + ...)), numbers...);
}

std::string ShapeOf(const AreaLight& area) {
  ByteWriter out;
  AddChunk(out, FourCC("ASIZ"), area.width, area.height);
  AddChunk(out, FourCC("APRO"), uint32_t(area.bothSides), area.samples, area.raySamples, area.exponentX,
           area.exponentY);
  AddChunk(out, FourCC("ABLK"), area.blockerDistance);
  AddChunk(out, FourCC("AOPT"), area.grouping);
  return out.Content();
}

uint32_t MoreFlagsOf(const Light& light) {
  constexpr uint32_t kGlobal = 1 << 0, kFollowsGel = 1 << 1, kMesh = 1 << 2, kMeshInwards = 1 << 5,
                     kOwnsGroups = 1 << 6;
  const uint32_t flags = (light.isGlobal ? kGlobal : 0) | (light.hidesSources ? kOwnsGroups : 0);
  if (!light.area) return flags;
  if (light.area->source == AreaLight::rectangle) return flags | (light.area->followsGel ? kFollowsGel : 0);
  return flags | (light.area->source == AreaLight::groups ? kMesh : kMesh | kMeshInwards);
}

void AddCurve(ByteWriter& out, uint32_t id, const std::optional<Response>& curve) {
  if (curve) AddChunk(out, id, curve->x1, curve->y1, curve->x2, curve->y2);
}

uint32_t FlagsOf(const Photons& photons) {
  constexpr uint32_t kInRays = 1 << 1, kInView = 1 << 2, kInFile = 1 << 4, kWindow = 1 << 5, kDirect = 1 << 6,
                     kAskSurface = 1 << 7, kNeedFile = 1 << 8, kBake = 1 << 10, kBakeFacets = 1 << 11;
  uint32_t flags = 0;
  const auto set = [&](uint32_t flag, bool on) { flags |= on ? flag : 0; };
  set(kInRays, photons.shown != Photons::inIndirectLight);
  set(kInView, photons.shown == Photons::everywhere);
  set(kInFile, photons.file.has_value());
  set(kWindow, photons.window.has_value());
  set(kDirect, photons.replaceDirectLight);
  set(kAskSurface, !photons.survival);
  set(kNeedFile, photons.needsFile);
  set(kBake, photons.baking != Photons::notBaked);
  set(kBakeFacets, photons.baking == Photons::onFacets);
  return flags;
}

void AddPhotons(ByteWriter& out, const Photons& photons, SharedParts& shared) {
  ByteWriter record;
  record.Add(FlagsOf(photons), photons.thousands, photons.referenceDistance, photons.mostBounces,
             photons.survival.value_or(0));
  record.Add(photons.indirectRadius, photons.directRadius, photons.otherRadius);
  if (photons.file) record.Add(shared.Reference(*photons.file));
  if (photons.window) record.Add(photons.window->angle, photons.window->width, photons.window->height);
  out.Add(FourCC("PHMP"), uint32_t(record.Size()));
  out.AddText(record.Content());
}

void AddBakedMesh(ByteWriter& out, const BakedMesh& mesh) {
  const Color edges = mesh.edges.value_or(Color());
  AddChunk(out, FourCC("PHGR"), mesh.leastDistance, mesh.edgeParts, uint32_t(mesh.edges.has_value()),
           uint8_t(0), edges.red, edges.green, edges.blue);
}

std::string ChunksOf(const Light& light, SharedParts& shared) {
  ByteWriter out;
  if (light.area) {
    const std::string shape = ShapeOf(*light.area);
    out.Add(FourCC("AREA"), uint32_t(shape.size()));
    out.AddText(shape);
  }
  if (MoreFlagsOf(light) != 0) AddChunk(out, FourCC("LFL2"), MoreFlagsOf(light));
  if (light.ball) AddChunk(out, FourCC("OPTM"), light.ball->optimization);
  if (light.falloff) {
    const auto [distance, centerStrength, shape] = *light.falloff;
    AddChunk(out, FourCC("QDRP"), distance, centerStrength, shape);
  }
  AddCurve(out, FourCC("CSTD"), light.response);
  AddCurve(out, FourCC("CSTB"), light.indirectResponse);
  if (light.photons) AddPhotons(out, *light.photons, shared);
  if (light.bakedMesh) AddBakedMesh(out, *light.bakedMesh);
  if (light.caustics) AddChunk(out, FourCC("PHOT"), light.caustics->strength, light.caustics->distance);
  if (light.gel) AddGel(out, *light.gel, shared);
  return out.Content();
}

void AddParts(ByteWriter& out, const Light& light, SharedParts& shared) {
  if (StoredDistance(light) != 0) out.Add(StoredDistance(light));
  if (light.ball) out.Add(light.ball->radius, light.ball->samplesOnASide, uint16_t(0));
  if (light.rayShadows) out.Add(uint16_t(light.rayShadows->throughBodies));
  if (light.cone || light.kind == Light::parallel) out.Add(0.f, 0.f, 0.f, 0.f, 0.f, 0.f);  // unused
  if (light.cone) out.Add(light.cone->outer, light.cone->inner, light.cone->exponent);
  if (light.volume) AddVisible(out, *light.volume);
  if (light.glow) AddVisible(out, *light.glow);
  if (light.shadowBuffer) AddShadowBuffer(out, *light.shadowBuffer, shared);
  if (light.slide) AddSlide(out, *light.slide, shared);
  if (light.lineTo) AddVector(out, *light.lineTo);
  if (light.flare) AddFlare(out, *light.flare, shared);
}

}  // namespace

void AddLight(ByteWriter& out, const Light& light, SharedParts& shared) {
  constexpr uint32_t kInEveryPass = 1;
  const std::string chunks = ChunksOf(light, shared),
                    placement = StoredPlacement(light.placement) + StoredPlacement(light.placementBefore);
  out.Add(uint32_t(chunks.size()));
  out.AddText(chunks);
  out.Add(uint32_t(placement.size()));
  out.AddText(placement);
  AddVector(out, light.placement ? light.placement->origin : Vector());
  out.Add(0.f, 0.f, 0.f, 0.f);
  out.Add(uint32_t(light.kind), kInEveryPass, FlagsOf(light));
  out.Add(uint16_t(0), light.red, light.green, light.blue, light.intensity);
  AddParts(out, light, shared);
}

}  // namespace scene_writer
