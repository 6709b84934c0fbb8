#include "engine/frame/frame_preparation.h"

#include "engine/frame/indirect_light_pass.h"
#include "engine/frame/map_preparation.h"
#include "engine/lighting/caustics/caustics.h"
#include "engine/lighting/light_preparation.h"
#include "engine/lighting/linked_groups.h"
#include "engine/maps/bumps/bump_frames.h"
#include "engine/output/blur/motion_blur.h"
#include "engine/output/layers/layer_frame.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/light_record.h"
#include "engine/shading/band_record.h"
#include "engine/shading/displacement.h"
#include "engine/shading/shaders/shader_host.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

// ---- The groups in their order ----

static bool IsInvisible(const GroupRec& group) {
  return (group.flags & kGroupTransparent) && !(group.featureFlags & kFeaturePremultiplied) &&
         !(group.channels & kChannelOpacity) && group.material.opacity == 0;
}

static void DropInvisibleGroups() {
  for (GroupRec *group = groups.first, *next; group; group = next) {
    next = group->next;
    if (!IsInvisible(*group)) continue;
    if (!GrprSurfacesComeLate(*group)) {  // or else it has not been counted yet
      frame.counters.activeCoordinates -= group->vertices.count;
      frame.counters.activeFacets -= group->facets.count;
    }
    GrprUnlinkGroup(group);
  }
}

// What only the loading needed.
static void FreeLoadingData(GroupRec& group) {
  FreeDeformations(&group);
  EngineFree(group.settings);
  group.settings = nullptr;
}

// A chain of groups that are linked with each other.
static void Append(GroupList& list, GroupRec* first, GroupRec* last) {
  first->previous = list.last;
  (list.last ? list.last->next : list.first) = first;
  list.last = last;
}

// Opaque groups come first, then those that are drawn over them.
static void OrderGroups() {
  GroupList opaque, transparent;
  for (GroupRec *group = groups.first, *next; group; group = next) {
    next = group->next;
    group->next = nullptr;
    Append(group->flags & kGroupTransparencyPass ? transparent : opaque, group, group);
  }
  if (transparent.first) {
    Append(opaque, transparent.first, transparent.last);
    frame.layeredSamples = true;
  }
  groups = opaque;
}

static void RfrmSelectGroups() {
  DropInvisibleGroups();
  for (GroupRec* group = groups.first; group; group = group->next) FreeLoadingData(*group);
  OrderGroups();
}

// ---- What they ask for ----

static void FindWhatGroupsNeed() {
  constexpr uint32_t kTraced = kFeatureReflectsRays | kFeatureReflectsRays2 | kFeatureRefractsRays |
                               kFeatureShaderTraces | kFeatureVolume;
  for (const GroupRec* group = groups.first; group; group = group->next) {
    if (group->featureFlags & kTraced) frame.needsRayTracer = true;
  }
}

// Displaced groups get their surfaces now that they have their shape. Those that show nothing go.
static void RfrmDisplaceGroups() {
  for (GroupRec *group = groups.first, *next; group && !errors.AbortFlag; group = next) {
    next = group->next;
    if (GrprSurfacesComeLate(*group)) BuildBumpFrames(*group);  // others have them since they were read
    if (!(group->mapFlags & kMapsDisplace)) continue;
    ClcsDisplaceGroup(*group);
    if (!frame.globalIllumination) GrprCalculateSurfaces(group);
  }
  ShdwSeparateLinkedGroups();
}

static void SetUpRayTracer() {
  if (frame.settings.renderingLevel >= kRayTracing && !frame.needsRayTracer)
    frame.needsRayTracer = CausticsNeeded();
  RaytSetup(run.settings.rayRecursion, run.settings.bspSetting);
  ShdwFreeSeparatedGroups();
}

// ---- The frame ----

void RfrmPrepareFrame() {
  for (const auto step : {LayrBeginFrame, RfrmSelectGroups, FindWhatGroupsNeed, RfrmAllocBlurBuffer,
                          RfrmCountMaps, RfrmPrepareMaps, RfrmPrepareLights, RfrmDisplaceGroups,
                          RenderGIBuffer, ShdwSeparateGlobalLights, SetUpRayTracer}) {
    if (!errors.AbortFlag) step();
  }
}

}  // namespace engine
