#include "engine/raytracing/ray_tracer.h"

#include <algorithm>
#include <new>

#include "common/four_char_code.h"
#include "engine/lighting/caustics/caustics.h"
#include "engine/lighting/light_preparation.h"
#include "engine/lighting/photons/photon_build.h"
#include "engine/maps/frame_memory.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/raytracing/glossy_rays.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/band_record.h"
#include "engine/shading/sample_defaults.h"

namespace engine {

constexpr uint32_t kTag = FourCC("RAYT");

void RaytReportNoMemory(uint64_t size) { ReportOutOfMemory(kTag, 2, int64_t(size)); }

// ---- The frame ----

static void AllocateContexts() {
  const uint64_t count = uint64_t{rayTracer.limit} + 1;
  const uint64_t size = count * sizeof(RayContextRec);
  rayTracer.contexts = static_cast<RayContextRec*>(EngineAlloc(size));
  if (!rayTracer.contexts) return ReportOutOfMemory(kTag, 8, int64_t(size));

  const uint64_t slotSize = frame.counters.projectedMaps * sizeof(LightMapSlot);
  for (uint64_t i = 0; i < count; ++i) {
    RayContextRec& ray = *new (&rayTracer.contexts[i]) RayContextRec();
    SetSampleDefaults(ray.sample);
    ray.sample.material = &ray.material;
    ray.sample.lightAnswers = NewLightAnswers();
    if (errors.AbortFlag) return;
    if (slotSize == 0) continue;
    ray.sample.lightSlots = static_cast<LightMapSlot*>(EngineAlloc(slotSize));
    if (!ray.sample.lightSlots) return ReportOutOfMemory(kTag, 11, int64_t(slotSize));
  }
}

static void AllocateCrossedGroups() {
  rayTracer.crossed = EngineNew<CrossedGroups>();
  if (!rayTracer.crossed) ReportOutOfMemory(kTag, 10, sizeof(CrossedGroups));
}

static void AllocateGlossySamples() {
  rayTracer.glossy = EngineNew<GlossySamples>();
  if (!rayTracer.glossy) ReportOutOfMemory(kTag, 10, sizeof(GlossySamples));
}

// Pixels with one sample have no cells.
static void AllocateCells() {
  if (!frame.settings.raster.antialiasing) return;
  const int32_t width = frame.settings.raster.sampleRect.width;
  rayTracer.rayCells.Allocate(width, 1);
  rayTracer.shadowCells.Allocate(width, frame.counters.tracedShadowLights);
}

void RaytReset() {
  rayTracer = RayTracer();
  ForgetBsp();
}

void RaytSetup(uint32_t recursion, uint32_t) {
  // Each ray of a tree takes some of the machine's stack. This many never weigh enough to be seen.
  constexpr uint32_t kMostRays = 256;
  if (!frame.settings.rayTracing || !frame.needsRayTracer) return;
  rayTracer.limit = std::min(recursion, kMostRays);
  HeapReserve(int64_t(MemoryOfBands(PixelRowSize())));  // which come last; photons may take it if they must
  for (const auto step : {AllocateContexts, AllocateGlossySamples, AllocateCrossedGroups, RaytBuildBsp,
                          BuildCaustics, ShdwPrepareAreaLights, BuildPhotonMaps, AllocateCells}) {
    if (!errors.AbortFlag) step();
  }
  CacbFitFrameBudget();
}

// ---- Contexts ----

RayContextRec* RaytPushContext() {
  if (rayTracer.depth >= rayTracer.limit) return nullptr;
  return &rayTracer.contexts[rayTracer.depth++];
}

RayContextRec* RaytPushContextClamped() {
  if (!rayTracer.contexts) return nullptr;
  return &rayTracer.contexts[std::min(rayTracer.depth++, rayTracer.limit)];
}

void RaytPopContext() { --rayTracer.depth; }

RayContextRec& RaytShadowContext() { return rayTracer.contexts[rayTracer.limit]; }

void BeginRay(RayContextRec& ray, ShadingSampleRec& parent, uint32_t kind) {
  ray.origin = parent.surfacePoint;
  ray.length = MaximumRayLength();
  ray.nearest = kNearestHit;
  ray.kind = kind;
  ray.startFacet = ray.skipFacet = parent.facet;
  ray.checksNeighbors = ray.meetsAllSides = false;
  ray.hit = RayHit();

  ShadingSampleRec& sample = ray.sample;
  sample.parent = &parent;
  sample.sampleX = parent.sampleX;
  sample.sampleY = parent.sampleY;
  sample.sampleColumn = parent.sampleColumn;
  sample.sampleRow = parent.sampleRow;
  sample.pixelColumn = parent.pixelColumn;
  sample.pixelRow = parent.pixelRow;
  sample.firstPass = parent.firstPass;
  sample.sampleWeight = parent.sampleWeight;
  sample.filterColor = parent.filterColor;
  sample.rayFactor = 1;
}

// ---- Kinds of rays ----

static RayCode CodeOf(const RayContextRec& ray) {
  if ((ray.kind & kShaderRay) == kShaderRay) return RayCode::shader;
  if (ray.kind & kRefractionRay) return RayCode::refracted;
  if (ray.kind & kReflectionRay) return RayCode::mirrored;
  return ray.kind & kShadowRay ? RayCode::shadow : RayCode::other;
}

RayCode RaytRayKindOfSample(const ShadingSampleRec& sample) {
  if (frame.pass.Gathers()) return RayCode::gathering;
  if (rayTracer.contexts) {
    const RayContextRec& shadow = RaytShadowContext();
    if (&sample == &shadow.sample) return CodeOf(shadow);
    if (rayTracer.depth > 0) {
      const RayContextRec& top = rayTracer.contexts[std::min(rayTracer.depth - 1, rayTracer.limit)];
      if (&sample == &top.sample) return CodeOf(top);
    }
  }
  return RayCode::other;
}

RayCode RaytCurrentRayKind() { return rayTracer.depth == 0 ? RayCode::none : CodeOf(rayTracer.contexts[0]); }

}  // namespace engine
