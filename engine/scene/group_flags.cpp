#include "engine/scene/group_flags.h"

#include "engine/scene/flag_rules.h"

#include <algorithm>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/group_material.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/scene/scene_services.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

// ---- From records to flags ----

static uint32_t ShadingResolution(uint32_t coarseness) {
  const FrameSettings& settings = frame.settings;
  if (!settings.raster.antialiasing || coarseness == 0) return uint32_t(settings.raster.samplesPerSide);
  return uint32_t(std::max(settings.raster.samplesPerSide >> coarseness, settings.minimumShadingResolution));
}

void GrprApplyInfoFlags(GroupRec* group, const GroupInfoRec& info) {
  enum InfoFlag : uint32_t {
    kCoarseness = 7,
    kReflectsRays = 1u << 7,
    kRefractsRays = 1u << 12,
    kReflectsRays2 = 1u << 13,
    kOtherSide = 1u << 17,
    kOneSided = 1u << 18,
    kNoFog = 1u << 19,
  };
  static constexpr FlagRule kWhenSet[] = {
      {1u << 15, kGroupSolidLines},   {1u << 16, kGroupVertexLight},   {1u << 21, kGroupReadsColors},
      {1u << 22, kGroupReadsNormals}, {1u << 23, kGroupReadsTextures}, {1u << 24, kGroupPolylines},
      {1u << 28, kGroupOverlay},
  };
  static constexpr FlagRule kWhenClear[] = {
      {1u << 8, kGroupCastsShadows}, {1u << 9, kGroupRefracted}, {1u << 10, kGroupReflected},
      {1u << 11, kGroupVisible},     {1u << 31, kGroupActive},
  };
  static constexpr FlagRule kMapRules[] = {{1u << 5, kMapsWrapV}, {1u << 6, kMapsWrapU}};

  const uint32_t flags = info.flags;
  const FrameSettings& settings = frame.settings;
  SetFlags(group->flags, kWhenSet, flags);
  SetFlags(group->flags, kWhenClear, ~flags);
  SetFlags(group->mapFlags, kMapRules, flags);
  uint32_t& features = group->featureFlags;
  SetFlag(features, kFeatureFog, frame.environment.fogKind != 0 && !(flags & kNoFog));
  SetFlag(features, kFeatureReflectsRays, settings.rayTracedReflections && flags & kReflectsRays);
  SetFlag(features, kFeatureReflectsRays2, settings.rayTracedReflections && flags & kReflectsRays2);
  SetFlag(features, kFeatureRefractsRays, settings.rayTracedRefractions && flags & kRefractsRays);

  group->seenSides = !(flags & kOneSided) ? SeenSides::both
                     : flags & kOtherSide ? SeenSides::facing
                                          : SeenSides::averted;
  group->shadingResolution = ShadingResolution(flags & kCoarseness);
  group->shadingStep = float(group->shadingResolution);
}

void GrprApplyInfoRecord(GroupRec* group, const GroupInfoRec& info) {
  group->childCount = int32_t(info.childCount);
  group->descendantCount = int32_t(info.descendantCount);
  group->transform = group->previousTransform = info.transform;
  std::ranges::copy(info.box, group->box);
}

void GrprApplyBlurFlags(GroupRec* group, const GroupBlurRec& blur) {
  constexpr uint32_t kVector = 1u << 28, kStreaks = 1u << 30, kMoves = 1u << 31;
  const bool moves = blur.flags & kMoves, vector = blur.flags & kVector;
  SetFlag(group->flags, kGroupGeometricBlur, moves && !vector && frame.settings.geometricBlur);
  SetFlag(group->flags, kGroupVectorBlur, moves && vector && frame.settings.vectorBlur);
  SetFlag(group->flags, kGroupStreaks, blur.flags & kStreaks);
  group->streakFactor = blur.streakFactor;
}

void GrprApplyOutput(GroupRec* group) {
  constexpr uint32_t kAnyLine = OutlineRec::kSilhouette | OutlineRec::kBorders | OutlineRec::kAllEdges;
  OutlineRec& outline = group->outline;
  SetFlag(group->flags, kGroupEdgeLines, outline.flags & kAnyLine && frame.settings.edgeLines);
  for (OutlineRec::Line& line : outline.line) {
    line.width =
        line.width != 0 ? line.width * float(frame.settings.raster.samplesPerSide) / 2 : group->lineWidth;
  }
}

void GrprSetGroupFlags(GroupRec* group, uint32_t parts) {
  if (errors.AbortFlag) return;
  static constexpr FlagRule kGroupRules[] = {
      {1u << 31, kGroupReadsColors}, {1u << 30, kGroupReadsNormals}, {1u << 29, kGroupReadsTextures}};
  static constexpr FlagRule kInfoRules[] = {{1u << 31, 1u << 21}, {1u << 30, 1u << 22}, {1u << 29, 1u << 23}};
  SetFlags(group->flags, kGroupRules, parts);
  if (group->settings) SetFlags(group->settings->info.flags, kInfoRules, parts);
}

void OrientFacing(GroupRec* group) {
  if (ClcsIsFrontFacing(*group)) group->seenSides = Turned(group->seenSides);
}

bool GrprMayCull(const GroupRec* group) {
  const bool hidesFlares =
      frame.counters.hideableFlares > 0 && !(group->material.attributeFlags & kAttributeNoShadow);
  const bool mayMove =
      group->deformation || group->flags & kGroupPluginGeometry || group->mapFlags & kMapsDisplace;
  return !frame.settings.rayTracing && run.settings.groupCulling && !hidesFlares && !mayMove;
}

// ---- GrprFinishGroup ----

namespace {

MapListEntry* FindEntry(const GroupRec* group, MapListEntry::Kind kind, int number) {
  MapListEntry* entry = group->maps;
  while (entry && (entry->kind != kind || number-- > 0)) entry = entry->next;
  return entry;
}

void RenewMapLayer(GroupRec* group, MapListEntry::Kind kind, int number, const MapRec& map,
                   const MapOptionRec& options, const AttributeRec* attributes) {
  MapListEntry* layer = FindEntry(group, kind, number);
  if (layer) sceneServices.readMapLayer(group, map, options, attributes, layer);
}

// Plug-ins may have changed the group's records since they were read.
void ApplyChangedRecords(GroupRec* group) {
  const GroupSettingsRec* settings = group->settings;
  if (!settings) return;
  const uint32_t changes = settings->changes;
  if (changes & GroupSettingsRec::kInfo) {
    GrprApplyInfoFlags(group, settings->info);
    OrientFacing(group);
  }
  if (changes & GroupSettingsRec::kBlur) GrprApplyBlurFlags(group, settings->blur);
  if (changes & GroupSettingsRec::kAttributes) GrprApplyAttributes(group, settings->attributes);
  for (int i = 0; i < 2; ++i) {
    if (!(changes & GroupSettingsRec::kTextureMap1 << i)) continue;
    RenewMapLayer(group, MapListEntry::kTextureMap, i, settings->textureMap[i], settings->textureOptions[i],
                  &settings->textureAttributes[i]);
  }
  if (changes & GroupSettingsRec::kReflectionMap && group->renderingLevel != kWireframe) {
    RenewMapLayer(group, MapListEntry::kReflectionMap, 0, settings->reflectionMap,
                  settings->reflectionOptions, nullptr);
  }
}

void DropRaysOfWireframe(GroupRec* group) {
  constexpr uint32_t kRayFeatures =
      kFeatureReflectsRays | kFeatureReflectsRays2 | kFeatureRefractsRays | kFeatureVolume;
  if (frame.settings.rayTracing && group->renderingLevel == kWireframe) group->featureFlags &= ~kRayFeatures;
}

void GrprCollectMapFlags(GroupRec* group) {
  for (const MapListEntry* entry = group->maps; entry; entry = entry->next) {
    sceneServices.For(entry).addGroupFlags(entry, group);
  }
}

// Where no map follows them, only groups that plug-ins may look at keep them, and copies of such groups.
bool GrprNeedsTextureCoords(const GroupRec* group) {
  const uint32_t flags = group->flags, mapFlags = group->mapFlags;
  if (mapFlags & kMapsDisplace) return true;
  const bool moves = group->deformation || group->morphCount > 0;
  if (!(flags & kGroupReadsTextures)) return mapFlags & kMapsTexture && moves;
  return mapFlags & kMapsTexture || group->parent || flags & kGroupHasTextures;
}

void ChooseVertexParts(GroupRec* group) {
  uint32_t& flags = group->flags;
  const bool colors = flags & kGroupReadsColors && frame.settings.colorBlending &&
                      (!(flags & kGroupOwnColor) || flags & kGroupVertexLight);
  SetFlag(flags, kGroupHasColors | kGroupReadsColors, colors);
  SetFlag(flags, kGroupHasNormals, flags & kGroupReadsNormals);
  const bool textures = GrprNeedsTextureCoords(group);
  SetFlag(flags, kGroupHasTextures, textures);
  SetFlag(flags, kGroupHasMotion, flags & (kGroupGeometricBlur | kGroupVectorBlur));
  if (textures) return;
  flags &= ~kGroupReadsTextures;
  if (group->mapFlags & kMapsTextureSpace) {
    group->mapFlags = (group->mapFlags & ~kMapsTextureSpace) | kMapsObjectSpace;
  }
}

void RaiseLevel(GroupRec* group) {
  const uint32_t flags = group->flags;
  const bool isSolid = flags & kGroupSolidLines && group->renderingLevel == kWireframe;
  const bool hasMaps = group->maps || lights.firstMap;
  if (hasMaps || flags & kGroupVertexLight || isSolid) group->renderingLevel = kPhongWithShadows;
}

bool IsGlowPassOf(const GroupRec* group) { return frame.pass.glowGroup == group->glowGroup; }

// A term that changes with the viewing angle, or whose falloff a map changes, is worked out at each sample.
void CollectFalloff(GroupRec* group) {
  static constexpr struct {
    Color3 MaterialRec::*color;
    uint32_t channel;
  } kTerms[] = {
      {&MaterialRec::diffuseFactors, kChannelDiffuseFactors},
      {&MaterialRec::specular, kChannelSpecular},
      {&MaterialRec::reflectivity, kChannelReflectivity},
      {&MaterialRec::ambientReflectance, kChannelAmbient},
      {&MaterialRec::addedColor, kChannelAddedColor},
      {&MaterialRec::translucency, kChannelTranslucency},
  };
  const MaterialRec& material = group->material;
  uint32_t& channels = group->channels;
  uint32_t found = 0;
  if (material.falloffPower != 0 || channels & kChannelTransparencyPower) {
    found = kChannelTransparency | kChannelOpacity;
  }
  for (int i = 0; i < 6; ++i) {
    const auto& [color, channel] = kTerms[i];
    const bool counts =
        channel == kChannelTranslucency || channels & channel || !AllChannelsAre(material.*color, 0);
    if (counts && (material.termPower[i] != 0 || channels & kChannelTermPower << i)) found |= channel;
  }
  if (material.flags & kMaterialFresnelTransmission) {
    found |= kChannelSpecular | kChannelTransparency | kChannelReflectivity;
  }
  if (found) group->featureFlags |= kFeatureAngleFalloff;
  channels |= found;
}

void CollectPremultiplied(GroupRec* group) {
  const MaterialRec& material = group->material;
  uint32_t& channels = group->channels;
  if (!AllChannelsAre(material.diffuseFactors, 0)) channels |= kChannelDiffuseFactors;
  if (!AllChannelsAre(material.addedColor, 0) || group->featureFlags & kFeatureRestTransparency) {
    channels |= kChannelAddedColor;
  }
  if (IsGlowPassOf(group) && !AllChannelsAre(material.luminous, 0)) channels |= kChannelLuminous;
  if (material.colorMix != 0) channels |= kChannelColorMix;
}

// The maps of the group have added theirs already.
void GrprCollectChannels(GroupRec* group) {
  static constexpr FlagRule kFromFeatures[] = {
      {kFeatureAlphaOpacity, kChannelAlpha | kChannelOpacity},
      {kFeatureShadowOpacity, kChannelOpacity},
      {kFeatureShadowDarkening, kChannelSurface | kChannelAlpha},
      {kFeatureTintSpecular, kChannelSpecular},
      {kFeatureTintAddedColor, kChannelAddedColor},
      {kFeatureTintReflectivity, kChannelReflectivity},
      {kFeatureSurfaceTransparency, kChannelTransparency},
  };
  static constexpr FlagRule kFromChannels[] = {
      {kChannelAmbient, kFeatureAmbientScaled},         {kChannelSpecular, kFeatureSpecular},
      {kChannelDiffuseKnee, kFeatureDiffuseKnee},       {kChannelAddedColor, kFeatureAddedColor},
      {kChannelDiffuseFactors, kFeatureDiffuseFactors}, {kChannelDiffuseExponent, kFeatureDiffuseExponent},
      {kChannelTranslucency, kFeatureTranslucency},
  };
  const MaterialRec& material = group->material;
  uint32_t& channels = group->channels;
  uint32_t& features = group->featureFlags;

  if (group->flags & kGroupHasColors && !(group->flags & kGroupVertexLight)) {
    channels |= kChannelSurface | kChannelAlpha;
  }
  for (const LightRec* light = lights.firstMap; light; light = light->nextMap) {
    if (!ShdwLightExcludedFromGroup(*group, *light)) channels |= light->mapChannels;
  }
  channels |= ImpliedFlags(kFromFeatures, features);
  if (material.flags & kMaterialFresnelReflection) channels |= kChannelReflectivity;
  CollectFalloff(group);
  if (features & kFeaturePremultiplied) CollectPremultiplied(group);
  if (features & kFeatureRefractsRays) {
    channels |= kChannelReflectivity;  // where light can't enter, the refracted ray takes its place
    if (!AllChannelsAre(material.transparency, 0)) channels |= kChannelTransparency;
  }
  if (material.flags & kMaterialDullInside) channels |= kChannelSpecularShape;

  if (channels & kChannelSpecularShape) {
    group->highlightCutoff = 0;
    features |= kFeatureSpecularIntensity;
    if (material.specularIntensity == 0) features |= kFeatureSpecular;
  }
  features |= ImpliedFlags(kFromChannels, channels);
}

void CullGroup(GroupRec* group) {
  if (group->flags & kGroupPolylines) return;  // how wide they are stands with their facets
  if (GrprMayCull(group) && !ClcsGroupBoxVisible(group, &group->transform)) group->flags &= ~kGroupActive;
}

bool GrprIsTransparent(const GroupRec* group) {
  const MaterialRec& material = group->material;
  if (!frame.settings.transparencies || material.attributeFlags & kAttributeOpaque) return false;
  if (group->featureFlags & kFeatureVolume || group->channels & kChannelOpacity) return true;
  if (material.opacity < 1 || material.initialOpacity < 1) return true;
  if (group->featureFlags & kFeaturePremultiplied || frame.pass.glowGroup != 0) return false;
  if (frame.settings.singleSample) return false;
  return !AllChannelsAre(material.transparency, 0) || group->channels & kChannelTransparency;
}

void ApplyTransparency(GroupRec* group) {
  const bool transparent = GrprIsTransparent(group);
  SetFlag(group->flags, kGroupTransparent, transparent);
  SetFlag(group->flags, kGroupTransparencyPass, transparent && !(group->featureFlags & kFeatureRefractsRays));
  if (transparent) return;
  group->featureFlags &= ~(kFeatureSurfaceTransparency | kFeaturePremultiplied | kFeatureRestTransparency);
  group->material.transparency = {};
}

void ChoosePass(GroupRec* group) {
  const bool glows = group->material.luminousThreshold > 0 || group->channels & kChannelLuminousThreshold;
  SetFlag(group->flags, kGroupInPass, frame.pass.glowGroup == 0 || (IsGlowPassOf(group) && glows));
}

// ---- Layout ----

// Records end where the next can start with a double.
uint32_t StrideOf(uint32_t size) { return (size + 7) & ~7u; }

void AddPart(uint32_t& size, int32_t& place, uint32_t partSize) {
  place = int32_t(size);
  size += partSize;
}

bool IsBaked(const GroupRec& group, LightRec::Baking baking) {
  if (!frame.settings.rayTracing) return false;
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (light->baking == baking && !ShdwLightExcludedFromGroup(group, *light)) return true;
  }
  return false;
}

void LayOutFacets(GroupRec* group) {
  constexpr uint32_t kBumpFrame = 4 * sizeof(float);
  uint32_t size = FacetRecordSize();
  if (group->mapFlags & kMapsDisplace) AddPart(size, group->facetBumpPlace, kBumpFrame);
  if (IsBaked(*group, LightRec::Baking::inFacets)) AddPart(size, group->facetLightPlace, sizeof(uint32_t));
  group->facets.stride = StrideOf(size);
}

void LayOutVertices(GroupRec* group) {
  const uint32_t flags = group->flags;
  // The ray tracer needs the position in camera space beside the one on the screen.
  uint32_t size = frame.settings.rayTracing ? 2 * sizeof(Point) : sizeof(Point);
  if (flags & kGroupHasNormals) AddPart(size, group->normalPlace, sizeof(Vec3));
  if (flags & kGroupHasColors) AddPart(size, group->colorPlace, sizeof(ColorARGB));
  if (flags & kGroupHasTextures) {
    AddPart(size, group->texturePlace, sizeof(Vec3));
    if (group->mapFlags & (kMapsBump | kMapsDisplace)) AddPart(size, group->bumpPlace, sizeof(Matrix3f));
  }
  if (flags & kGroupHasMotion) AddPart(size, group->motionPlace, sizeof(Vec3));
  if (IsBaked(*group, LightRec::Baking::inVertices)) {
    AddPart(size, group->vertexLightPlace, sizeof(ColorARGB));
  }
  group->vertices.stride = StrideOf(size);
}

}  // namespace

void GrprFinishGroup(GroupRec* group, bool fromGeometryFile) {
  if (errors.AbortFlag || group->vertices.stride != 0) return;
  ApplyChangedRecords(group);
  DropRaysOfWireframe(group);
  GrprCollectMapFlags(group);
  if (frame.settings.singleSample && group->material.attributeFlags & kAttributeNoShadow) {
    group->flags &= ~kGroupActive;
  }
  ChooseVertexParts(group);
  RaiseLevel(group);
  GrprCollectChannels(group);
  if (fromGeometryFile) CullGroup(group);
  ApplyTransparency(group);
  ChoosePass(group);
  SetFlag(group->flags, kGroupSplitQuads,
          group->deformation || group->morphCount > 0 || group->mapFlags & kMapsDisplace);
  LayOutFacets(group);
  LayOutVertices(group);
}

}  // namespace engine
