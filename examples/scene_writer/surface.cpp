#include "examples/scene_writer/surface.h"

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {
namespace {

constexpr Color kWhite{255, 255, 255}, kBlack{};
constexpr uint8_t kOne = 255;
constexpr float kUsual = 1;

uint16_t AttributeFlags(const Surface& surface) {
  constexpr uint16_t kPlainSurface = 0x2000, kUnshadowed = 1 << 1, kNoShadow = 1 << 2, kCatcher = 1 << 3;
  constexpr uint16_t kFacetedLevel = 0 << 8, kShadowedLevel = 2 << 8;
  return kPlainSurface | (surface.isFaceted ? kFacetedLevel : kShadowedLevel) |
         (surface.takesShadows ? 0 : kUnshadowed) | (surface.castsShadows ? 0 : kNoShadow) |
         (surface.catchesShadows ? kCatcher : 0);
}

uint16_t MaterialFlags(const Surface& surface) {
  constexpr uint16_t kFresnel = 1 << 0 | 1 << 11;  // of what passes, and of what is mirrored
  constexpr uint16_t kOpacityApart = 1 << 4, kRestIsClear = 1 << 5, kAbsorbs = 1 << 14,
                     kNoIndirectLight = 1 << 15;
  uint16_t flags = surface.fresnel ? kFresnel : 0;
  const bool isTinted = surface.transparency != Color();
  if (surface.glazed) flags |= isTinted ? kOpacityApart : kOpacityApart | kRestIsClear;
  if (surface.absorptionThickness > 0) flags |= kAbsorbs;
  if (!surface.takesIndirectLight) flags |= kNoIndirectLight;
  return flags;
}

void AddColors(ByteWriter& record, const Surface& surface) {
  record.Add(AttributeFlags(surface));
  AddColor(record, kWhite, kOne);  // replaced by the facets' colours
  AddColor(record, kWhite, kOne);  // all of the ambient light
  AddColor(record, surface.specular, kOne);
  record.Add(surface.specularExponent);
  AddColor(record, surface.transparency, surface.opacity);
  record.Add(surface.refractionIndex);
  AddColor(record, surface.reflectivity, kOne);
  AddColor(record, surface.addedColor, surface.luminosity);
  // Glazed surfaces close towards their edge with a negative power; a positive one would dissolve them.
  record.Add(surface.lineWidth, surface.glazed ? -surface.edgePower : surface.edgePower);
  AddColor(record, kBlack, surface.edgeOpacity);
  AddColor(record, surface.diffuse, kOne);
  for (int i = 0; i < 7; ++i) record.Add(kUsual);  // strengths and falloffs
  record.Add(MaterialFlags(surface));
}

// No light from behind, and no falloffs.
void AddGlow(ByteWriter& record, const Surface& surface) {
  AddColor(record, kBlack, kOne);
  record.Add(kUsual);
  AddColor(record, surface.glow, surface.glowThreshold);
  for (int i = 0; i < 6; ++i) record.Add(0.f);
  record.Add(kUsual);
}

// Refractions stay sharp.
void AddRoughness(ByteWriter& record, const Surface& surface) {
  const Roughness usual, mirrored = surface.roughness.value_or(usual);
  record.Add(surface.roughness ? 1.f : 0.f, 0.f);
  for (const Roughness& cone : {mirrored, usual}) {
    record.Add(uint32_t{cone.isGrainy}, cone.rays, cone.coneAngle);
  }
}

void AddCaustics(ByteWriter& record, const Surface& surface) {
  constexpr CausticSource kNone{.amount = 0};
  const CausticSource through = surface.causticsThrough.value_or(kNone),
                      mirrored = surface.mirroredCaustics.value_or(kNone);
  record.Add(through.amount, through.spread, through.exponent, surface.takesCaustics, mirrored.amount);
  AddColor(record, kWhite, kOne);
  record.Add(mirrored.spread, mirrored.exponent, surface.takesCaustics);
}

void AddBody(ByteWriter& record, const Surface& surface) {
  const VolumeBody body = surface.body.value_or(VolumeBody());
  record.Add(surface.body ? 1.f : 0.f, body.thickness);  // all of the light enters
  AddColor(record, body.color);
  record.Add(0.f, 0.f, surface.absorptionThickness);
}

}  // namespace

uint32_t RaysOf(const Surface& surface) {
  constexpr uint32_t kRefractions = 1 << 12, kReflections = 1 << 13;
  return (surface.tracesReflections ? kReflections : 0) | (surface.tracesRefractions ? kRefractions : 0);
}

void AddSurface(ByteWriter& out, const Surface& surface) {
  ByteWriter record;
  AddColors(record, surface);
  AddGlow(record, surface);
  AddRoughness(record, surface);
  AddCaustics(record, surface);
  AddBody(record, surface);
  out.Add(FourCC("GATR"), record.Size());
  out.AddText(record.Content());
}

}  // namespace scene_writer
