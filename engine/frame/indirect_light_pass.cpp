#include "engine/frame/indirect_light_pass.h"

#include <memory>

#include "engine/frame/map_preparation.h"
#include "engine/frame/render_loop.h"
#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/growable_array.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/status_panel.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/projection.h"

namespace engine {
namespace {

// Calls visit(group) for each group, which may leave the frame.
template <class Visit>
void ForEachGroup(Visit visit) {
  for (GroupRec *group = groups.first, *next; group && !errors.AbortFlag; group = next) {
    next = group->next;
    visit(*group);
  }
}

// ---- The view ----

// By how much the first pixel of the buffer lies before the picture's: the middle of an odd number of pixels
// lies within one.
double WayToPixel(int32_t firstSample) {
  const RasterSettings& raster = frame.settings.raster;
  return (firstSample >> raster.oversamplingShift) - double(firstSample) / raster.samplesPerSide;
}

void SamplePixelsOnce() {
  RasterSettings& raster = frame.settings.raster;
  Projection& projection = frame.camera.projection;
  projection.scale /= raster.samplesPerSide;
  projection.offsetX = projection.offsetX / raster.samplesPerSide + WayToPixel(raster.sampleRect.left);
  projection.offsetY = projection.offsetY / raster.samplesPerSide + WayToPixel(raster.sampleRect.top);
  FinishProjection(projection);
  raster = {.antialiasing = false,
            .oversamplingShift = 0,
            .samplesPerSide = 1,
            .sampleMask = 0,
            .sampleWeight = 1,
            .imageRect = raster.imageRect,
            .sampleRect = gi.grid.rect};
}

// ---- The groups ----

// Points and lines, which take no indirect light, hide nothing either.
void RemoveStrokes(const GroupRec& group) {
  ForEachRecord<FacetRec>(group.facets, [](FacetRec& facet) {
    if (facet.VertexCount() < 3) facet.flags |= kFacetRemoved;
    return true;
  });
}

// Without outlines and blur, each pixel shaded as one.
class GroupsForBuffer {
 public:
  GroupsForBuffer() {
    ForEachGroup([this](GroupRec& group) { Add(group); });
  }
  ~GroupsForBuffer() {
    for (const Changed& changed : all) {
      changed.group->flags |= changed.flags;
      SetResolution(*changed.group, changed.shadingResolution);
    }
    all.Free();
  }
  GroupsForBuffer(const GroupsForBuffer&) = delete;

 private:
  struct Changed {
    GroupRec* group;
    uint32_t flags;  // that it has lost
    uint32_t shadingResolution;
  };

  static void SetResolution(GroupRec& group, uint32_t resolution) {
    group.shadingResolution = resolution;
    group.shadingStep = float(resolution);
  }

  void Add(GroupRec& group) {
    const uint32_t lost = group.flags & (kGroupEdgeLines | kGroupVectorBlur);
    if (!all.Append({&group, lost, group.shadingResolution})) return GillReportNoMemory(sizeof(Changed));
    group.flags &= ~lost;
    SetResolution(group, 1);
    RemoveStrokes(group);
    if (GrprCalculateSurfaces(&group) == 0 && !errors.AbortFlag) --all.count;  // it has left the frame
  }

  GrowArray<Changed> all;
};

// ---- The pass ----

void RenderBuffer() {
  const auto band = std::make_unique<BandRec>();
  RlopAllocBandBuffers(*band);
  const Rect& rows = frame.settings.raster.sampleRect;
  for (int32_t row = rows.top, pixelRow = 0; row < rows.bottom && CheckHostCallback();) {
    RlopRenderNextBand(*band, row, pixelRow);
  }
  RlopFreeBandBuffers(*band);
}

void ShowScene() {
  if (run.animation.showRender) PostStatusEvent(kStatusScene);
}

// The picture draws the same random numbers as without it.
void FillBuffer() {
  const Kept settings(frame.settings);
  const Kept camera(frame.camera);
  const Kept<SurfaceCounters> counters(frame.counters);
  const Kept pass(frame.pass);
  const Kept volumes(frame.visibleVolumes);
  const Kept random(tables.EngineRandomState);
  frame.pass = {.indirectLight = true};
  frame.visibleVolumes = false;
  SamplePixelsOnce();
  RfrmAllocNeighborCells();
  const GroupsForBuffer changedGroups;
  ShowScene();
  if (!errors.AbortFlag) RenderBuffer();
}

// ---- The picture's surfaces ----

// As they were when the group was read.
void ForgetSurfaces(const GroupRec& group) {
  ForEachRecord<FacetRec>(group.facets, [](FacetRec& facet) {
    constexpr uint32_t kAsRead = kFacetKind | kFacetStreak | 0xFFFFu << kFacetElementShift;
    facet.flags &= kAsRead;
    facet.relation = 0;
    return true;
  });
  ForEachRecord<VertexRec>(group.vertices, [](VertexRec& vertex) {
    vertex.position = vertex.InSpace();
    return true;
  });
}

void CalculateSurfacesAgain() {
  RfrmAllocNeighborCells();
  ForEachGroup([](GroupRec& group) {
    ForgetSurfaces(group);
    GrprCalculateSurfaces(&group);
  });
  ShowScene();
}

}  // namespace

void RenderGIBuffer() {
  if (!groups.first) frame.globalIllumination = false;
  if (!frame.globalIllumination) return;
  if (!GillBuildState()) return GillReportNoMemory(HeapLastRefused());
  FillBuffer();
  if (!errors.AbortFlag) CalculateSurfacesAgain();
}

}  // namespace engine
