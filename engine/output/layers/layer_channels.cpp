#include "engine/output/layers/layer_channels.h"

#include <algorithm>
#include <cstring>

#include "engine/maps/map_records.h"
#include "engine/runtime/color_math.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

// ---- Parts of the sample's colour ----

// With a colour mix, the surface also shows a share of itself that no light changes.
static Color3 AddedColor(const ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  if (!(material.colorMix > 0)) return material.addedColor;
  const Color3& surface = layerSamples.colors[LayerDesc::kSurface].color;
  const Color3& light = layerSamples.colors[LayerDesc::kLight].color;
  const Color3 lit = surface * (sample.ambientLight * material.ambientReflectance + light);
  return Max(material.addedColor + (material.surface - lit) * material.colorMix, {});
}

static bool EvaluatePart(int32_t channel, const ShadingSampleRec& sample, Color3& color) {
  const MaterialRec& material = *sample.material;
  switch (channel) {
    case LayerDesc::kAddedColor:
      color = AddedColor(sample) * sample.opacity;
      return true;
    case LayerDesc::kHighlights:
      color = sample.specularSum * material.specular * sample.opacity;
      return true;
    case LayerDesc::kAmbientLight:
      color = sample.ambientLight * material.ambientReflectance;
      return true;
    case LayerDesc::kReflection:
      color = sample.reflection * material.reflectivity * sample.opacity;
      return true;
    case LayerDesc::kRefraction:
      color = sample.behind * sample.transmission;
      return true;
    case LayerDesc::kPicture:
      color = sample.color;
      return true;
  }
  return false;
}

// ---- Facts about the sample ----

static Color3 Transmission(const ShadingSampleRec& sample) {
  return sample.group->featureFlags & kFeatureRefractsRays ? Color3() : sample.transmission;
}

static float PlaceOfGroup(const GroupRec& group) {
  return float(uint16_t(group.renderLayers ? group.renderLayers->place : -1));
}

static float Share(float place, float size) { return size > 0 ? place / size : 0; }

// Where the first map or shader of the group is looked up.
static Color3 MapCoordinates(const GroupRec& group) {
  for (const MapListEntry* entry = group.maps; entry; entry = entry->next) {
    if (entry->kind == MapListEntry::kShader) {
      const auto& [x, y, z] = static_cast<const ShaderRec*>(entry)->call.coordinates;
      return {x, y, z};
    }
    if (entry->kind != MapListEntry::kTextureMap && entry->kind != MapListEntry::kReflectionMap) continue;
    const auto& layer = *static_cast<const MapLayerRec*>(entry);
    return {Share(layer.point.x, layer.image.width), Share(layer.point.y, layer.image.height), layer.point.z};
  }
  return {};
}

// The bits that tell which samples of its block the surface has, in place of the four floats.
static bool CopyCoverage(const ShadingSampleRec& sample, AlphaColor& value) {
  const uint64_t side = sample.group->shadingResolution, size = (side * side + 7) / 8;
  if (size > sizeof value) return false;
  value = {};
  std::memcpy(&value, sample.coverageMask, size);
  return true;
}

static bool EvaluateFact(int32_t channel, const ShadingSampleRec& sample, AlphaColor& value) {
  switch (channel) {
    case LayerDesc::kTransmission:
      value = {1, Transmission(sample)};
      return true;
    case LayerDesc::kLastMap:
      value = sample.mapResult;
      return true;
    case LayerDesc::kGroupNumber:
      value = {PlaceOfGroup(*sample.group), {}};
      return true;
    case LayerDesc::kMapCoordinates:
      value = {sample.group->flags & kGroupHasTextures ? 1.0f : 0.0f, MapCoordinates(*sample.group)};
      return true;
    case LayerDesc::kCoverage:
      return CopyCoverage(sample, value);
  }
  return false;
}

// ---- EvaluateLayerChannel ----

static bool EvaluateSlot(int32_t channel, const ShadingSampleRec& sample, AlphaColor& value) {
  if (!layerSamples.isSet[channel]) return false;
  value = layerSamples.colors[channel];
  if (channel == LayerDesc::kMappedReflection) {
    value.color *= sample.material->reflectivity * sample.opacity;
  }
  return true;
}

bool EvaluateLayerChannel(int32_t channel, const ShadingSampleRec& sample, AlphaColor& value) {
  if (channel < 1 || channel >= LayerSamples::kSlots) return false;
  if (EvaluateSlot(channel, sample, value)) return true;
  value.alpha = sample.alpha;
  return EvaluatePart(channel, sample, value.color) || EvaluateFact(channel, sample, value);
}

}  // namespace engine
