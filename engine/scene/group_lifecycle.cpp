#include "engine/scene/group_lifecycle.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/four_char_code.h"
#include "engine/plugins/group_description.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_chunks.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/group_material.h"
#include "engine/scene/record_stores.h"
#include "engine/scene/scene_services.h"
#include "engine/surfaces/edge_lines.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("GRPR");

// ---- GrprNewGroup ----

void LinkGroup(GroupRec* group) {
  group->previous = groups.last;
  (groups.last ? groups.last->next : groups.first) = group;
  groups.last = group;
  group->parent = groups.currentParent;
  if (group->parent) ++group->parent->childLinks;
  ++frame.counters.groupsMade;
  ++frame.counters.groups;
}

void SetDefaults(GroupRec* group) {
  const FrameSettings& settings = frame.settings;
  GrprConvertMaterial(AttributeRec(), group->material);
  group->shadingResolution = uint32_t(settings.raster.samplesPerSide);
  group->shadingStep = float(settings.raster.samplesPerSide);
  group->sampleWeight = 1 / group->shadingStep;
  group->lineWidth = group->shadingStep * settings.defaultLineWidth;
  group->renderingLevel = settings.renderingLevel;
}

void GrprPrepareTransforms(GroupRec* group) {
  MatrixConcat4d(group->transform, frame.camera.world);
  group->inverseTransform = MatrixInvert4d(group->transform);
  if (group->flags & (kGroupGeometricBlur | kGroupVectorBlur)) {
    MatrixConcat4d(group->previousTransform, frame.camera.motionWorld);
    group->inversePreviousTransform = MatrixInvert4d(group->previousTransform);
    group->motionTransform =
        MatrixProduct(MatrixProduct(group->transform, group->inversePreviousTransform), group->transform);
  } else {
    group->previousTransform = group->motionTransform = group->transform;
    group->inversePreviousTransform = group->inverseTransform;
  }
  OrientFacing(group);
}

template <class Block>
bool CopyBlock(Block*& copy, const Block* original, int32_t errorNumber) {
  copy = static_cast<Block*>(EngineCopy(original));
  if (copy || !original) return true;
  ReportOutOfMemory(kModule, errorNumber, HeapBlockSize(original));
  return false;
}

bool CopyMaps(GroupRec* group, const GroupRec* model) {
  for (const MapListEntry* entry = model->maps; entry; entry = entry->next) {
    MapListEntry* copy = sceneServices.For(entry).copy(entry);
    if (!copy) {
      ReportOutOfMemory(kModule, 19, entry->size);
      return false;
    }
    copy->next = nullptr;
    (group->lastMap ? group->lastMap->next : group->maps) = copy;
    group->lastMap = copy;
  }
  return true;
}

bool CopyDeformations(GroupRec* group, const GroupRec* model) {
  if (!CopyBlock(group->deformation, model->deformation, 20)) return false;
  if (model->previousDeformation != model->deformation) {
    return CopyBlock(group->previousDeformation, model->previousDeformation, 21);
  }
  group->previousDeformation = group->deformation;
  return true;
}

bool CopyGroup(GroupRec* group, const GroupRec* model, bool hasPluginGeometry) {
  static_cast<GroupTraits&>(*group) = *model;
  uint32_t& flags = group->flags;
  flags = (flags & ~(kGroupPluginGeometry | kGroupExtentsKnown)) | kGroupActive;
  if (hasPluginGeometry) flags |= kGroupPluginGeometry;

  // Lines too thin to see in the geometry of a plug-in become hairlines.
  const auto samples = float(frame.settings.raster.samplesPerSide);
  const bool leavesPlugin = model->flags & kGroupPluginGeometry && !hasPluginGeometry;
  if (flags & kGroupWireframe && leavesPlugin && group->lineWidth <= 0.01f * samples) {
    group->lineWidth = samples / 2;
  }

  if (group->settings && model->settings) *group->settings = *model->settings;
  GrprSetGroupFlags(group, PresentParts(*model));  // which may be less than its records ask for
  if (model->renderLayers) sceneServices.copyRenderLayers(group, model->renderLayers);
  return CopyBlock(group->excludedLights, model->excludedLights, 4) &&
         CopyBlock(group->linkedLights, model->linkedLights, 4) && CopyMaps(group, model) &&
         CopyDeformations(group, model);
}

GroupRec* AllocGroup() {
  if (errors.AbortFlag) return nullptr;
  auto* group = EngineNew<GroupRec>();
  if (!group) ReportOutOfMemory(kModule, 22, sizeof(GroupRec));
  return group;
}

}  // namespace

GroupRec* GrprNewUnlistedGroup() {
  GroupRec* group = AllocGroup();
  if (group) SetDefaults(group);
  return group;
}

GroupRec* GrprNewGroup(int32_t id, const GroupRec* model, bool isPlugin) {
  GroupRec* group = AllocGroup();
  if (!group) return nullptr;
  group->id = id;
  group->settings = EngineNew<GroupSettingsRec>();  // without room the records are just not kept
  LinkGroup(group);
  const bool hasPluginGeometry = isPlugin || group->parent;
  if (model) return CopyGroup(group, model, hasPluginGeometry) ? group : nullptr;

  SetDefaults(group);
  if (hasPluginGeometry) group->flags = kGroupPluginGeometry;
  if (id != -1) {
    GrprReadGroupChunks(group);
    GrprPrepareTransforms(group);
  }
  return group;
}

// ---- GrprUnlinkGroup ----

static void UnlinkFromFrame(GroupRec* group) {
  if (group->parent) --group->parent->childLinks;
  for (GroupRec* child = group->next; child && group->childLinks > 0; child = child->next) {
    if (child->parent != group) continue;
    child->parent = nullptr;
    --group->childLinks;
  }
  (group->previous ? group->previous->next : groups.first) = group->next;
  (group->next ? group->next->previous : groups.last) = group->previous;
  --frame.counters.groups;
}

static void FreeMaps(GroupRec* group) {
  while (MapListEntry* entry = group->maps) {
    group->maps = entry->next;
    sceneServices.For(entry).free(entry);
  }
}

void FreePreviousDeformation(GroupRec* group) {
  if (group->previousDeformation != group->deformation) EngineFree(group->previousDeformation);
  group->previousDeformation = nullptr;
}

void FreeDeformations(GroupRec* group) {
  FreePreviousDeformation(group);
  EngineFree(group->deformation);
  group->deformation = nullptr;
}

void GrprUnlinkGroup(GroupRec* group) {
  if (errors.AbortFlag) return;
  UnlinkFromFrame(group);
  FreeMaps(group);
  if (group->renderLayers) sceneServices.freeRenderLayers(group);
  FreeDeformations(group);
  EngineFree(group->settings);
  EngineFree(group->excludedLights);
  EngineFree(group->linkedLights);
  EngineFree(group->morphs);
  EngineFree(group->pluginParameters.bytes);
  FreeRecordStore(group->vertices);
  FreeRecordStore(group->facets);
  EngineFree(group);
}

// ---- GrprCompleteGroup ----

static void DropGroup(GroupRec* group) {
  if (group->renderLayers) sceneServices.keepNameInRenderLayers(*group);
  GrprUnlinkGroup(group);
  ++frame.counters.inactiveGroups;
}

uint32_t GrprCalculateSurfaces(GroupRec* group) {
  const auto goesOn = [=] { return !errors.AbortFlag && group->facets.count > 0; };
  for (const auto pass : {ClcsCheckFacets, ClcsCalcCoordinates, ClcsCalcSurfaces}) {
    if (goesOn()) pass(group);
  }
  if (goesOn() && group->flags & kGroupEdgeLines) ClcsBuildEdgeList(group);
  if (errors.AbortFlag) return 0;
  const uint32_t facetCount = group->facets.count;
  if (facetCount == 0) {
    DropGroup(group);
    return 0;
  }

  FrameCounters& counters = frame.counters;
  counters.coordinates += group->vertices.count;
  counters.activeCoordinates += group->vertices.count;
  counters.activeFacets += facetCount;
  counters.reducedResolutionGroups +=
      group->shadingResolution != uint32_t(frame.settings.raster.samplesPerSide);
  counters.colorBlendedGroups += (group->flags & kGroupHasColors) != 0;
  counters.transparentGroups += (group->flags & kGroupTransparencyPass) != 0;
  return facetCount;
}

void GrprCompleteGroup(GroupRec* group) {
  if (errors.AbortFlag) return;
  GrprFinishGroup(group, false);
  if (group->flags & kGroupPluginGeometry) return;  // its plug-in takes it over
  if (group->facets.count == 0 || !(group->flags & kGroupActive)) {
    DropGroup(group);
  } else if (!GrprSurfacesComeLate(*group)) {
    if (group->mapFlags & kMapsBump) sceneServices.buildBumpFrames(*group);
    GrprCalculateSurfaces(group);
  }
}

// ---- GrprAdoptPluginGeometry ----

// Whether vertices with the one layout have all parts of the other.
static bool HoldsAll(const VertexLayout& layout, const VertexLayout& wanted) {
  constexpr int32_t VertexLayout::*kPlaces[] = {&VertexLayout::normalPlace,  &VertexLayout::colorPlace,
                                                &VertexLayout::texturePlace, &VertexLayout::bumpPlace,
                                                &VertexLayout::motionPlace,  &VertexLayout::vertexLightPlace};
  return std::ranges::all_of(kPlaces, [&](auto place) { return wanted.*place == 0 || layout.*place != 0; });
}

static void MoveVertices(GroupRec* group, GroupRec* plugin) {
  static_cast<VertexLayout&>(*group) = *plugin;
  group->vertices = std::exchange(plugin->vertices, {});
  if (!(group->flags & kGroupHasMotion) || group->flags & kGroupPluginGeometry) return;
  ForEachRecord<VertexRec>(group->vertices, [=](VertexRec& vertex) {
    RrtnSetMotionPosition(plugin, group, &vertex);
    return true;
  });
}

static void AddFacets(GroupRec* group, GroupRec* plugin) {
  const bool makesStreaks = group->flags & kGroupGeometricBlur && !(group->flags & kGroupPluginGeometry);
  ForEachRecord<FacetRec>(plugin->facets, [=](const FacetRec& stored) {
    FacetRec facet = CopyOfFacet(stored);
    auto vertexCount = uint32_t(facet.VertexCount());
    if (makesStreaks) RrtnMakeStreak(group, facet, vertexCount);
    RrtnAddFacet(group, facet, vertexCount, QuadSplit::none);
    return CheckHostCallback();
  });
}

static void AdoptGeometry(GroupRec* plugin) {
  GroupRec* group = GrprNewGroup(-1, plugin, false);
  if (!group) return;
  GrprFinishGroup(group, false);
  if (!HoldsAll(*plugin, *group)) {
    return ReportInternalError(kModule, 18, int32_t(group->vertices.stride - plugin->vertices.stride));
  }
  MoveVertices(group, plugin);
  AddFacets(group, plugin);
  GrprCompleteGroup(group);
}

void GrprAdoptPluginGeometry(GroupRec* plugin) {
  if (errors.AbortFlag) return;
  if (plugin->flags & kGroupActive && plugin->facets.count > 0) AdoptGeometry(plugin);
  GrprUnlinkGroup(plugin);
}

}  // namespace engine
