#include "engine/frame/lifetimes.h"

#include <ranges>
#include <span>
#include <utility>

#include "common/four_char_code.h"
#include "engine/frame/map_preparation.h"
#include "engine/frame/scene_connections.h"
#include "engine/lighting/area_lights/part_sampling.h"
#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/lighting/indirect_light/light_gathering.h"
#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/lighting/indirect_light/lit_square.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/linked_groups.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/lighting/photons/photon_estimates.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/lighting/response_curves.h"
#include "engine/lighting/sky/sky.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/maps/frame_memory.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/lattice_noise.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/band_record.h"
#include "engine/shading/motion_image.h"
#include "engine/shading/shaders/shader_host.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {
namespace {

struct Lifetime {
  void (*begin)() = nullptr;
  void (*end)() = nullptr;
};

template <auto& state>
void Renew() {
  state = {};
}

// Begins in this order and ends in the opposite one, so that each may use what stands above it.
void Begin(std::span<const Lifetime> lifetimes) {
  for (const Lifetime& lifetime : lifetimes) {
    if (lifetime.begin) lifetime.begin();
  }
}
void End(std::span<const Lifetime> lifetimes) {
  for (const Lifetime& lifetime : std::views::reverse(lifetimes)) {
    if (lifetime.end) lifetime.end();
  }
}

// ---- A run ----

void RenewRun() {
  const EngineSettings settings = run.settings;
  run = RunState();
  run.settings = settings;
}

void FreeSettings() { AnioFreeFileSpec(std::exchange(run.settings.cachePageFile, nullptr)); }

void AskHostForCurves() { shaderObjectServices = {host.record->readCurve, host.record->freeCurve}; }

void BuildTables() {
  if (!PlixBuildRandomTables()) ReportOutOfMemory(FourCC("PLIX"), 2, 0);
  PlixBuildDitherMatrix();
  BuildByteFractionTable();
}

constexpr Lifetime kOfRun[] = {
    {.end = FreeAllHeaps},  // all that follows lives there
    {.begin = RenewRun, .end = FreeSettings},
    {.begin = Renew<frame>},
    {.begin = Renew<control>},
    {.begin = CacbInit},
    {.begin = ConnectScene},
    {.begin = AskHostForCurves, .end = Renew<shaderObjectServices>},
    {.begin = [] { SetPurgeCallback(CacbPurgeHook); }},
    {.begin = BuildTables},
    {.end = [] { FreeLatticeNoise(CacheFree); }},
};

// ---- A frame ----

// The host's statistics read the rest of it when the frame has ended.
void EndPass() {
  frame.pass = RenderPass();
  frame.globalIllumination = false;
}

// The memory of its records goes with the command that asked for the frame, so that nothing may hold them any
// longer.
constexpr Lifetime kOfFrame[] = {
    {.begin = Renew<frame>, .end = EndPass},
    {.begin = ResetFacetTable, .end = ResetFacetTable},
    {.begin = Renew<groups>, .end = Renew<groups>},
    {.begin = Renew<separatedGroups>, .end = Renew<separatedGroups>},
    {.begin = Renew<lights>, .end = Renew<lights>},
    {.begin = Renew<sky>, .end = Renew<sky>},
    {.begin = Renew<flarePictures>, .end = Renew<flarePictures>},
    {.begin = Renew<surroundings>, .end = Renew<surroundings>},
    {.begin = Renew<gi>, .end = Renew<gi>},
    {.begin = Renew<lightSharing>, .end = Renew<lightSharing>},
    {.begin = Renew<lastLitSquare>, .end = Renew<lastLitSquare>},
    {.begin = Renew<giGathering>, .end = Renew<giGathering>},
    {.begin = Renew<indirectLight>, .end = Renew<indirectLight>},
    {.begin = Renew<photonDisplay>},
    {.begin = Renew<photonMap>, .end = Renew<photonMap>},
    {.begin = Renew<photonSearch>, .end = Renew<photonSearch>},
    {.begin = ForgetResponseCurves, .end = ForgetResponseCurves},
    {.begin = Renew<sampleTables>, .end = Renew<sampleTables>},
    {.begin = Renew<motionImage>, .end = Renew<motionImage>},
    {.begin = Renew<rayTracedBounds>, .end = Renew<rayTracedBounds>},
    {.begin = RaytReset, .end = RaytReset},
    {.begin = ForgetPartRooms, .end = ForgetPartRooms},
    {.end = ScalUnloadShader},
    {.end = LayrEndRun},
    {.end = RfrmReleaseMaps},
};

}  // namespace

void BeginRunStates() { Begin(kOfRun); }
void EndRunStates() { End(kOfRun); }
void BeginFrameStates() { Begin(kOfFrame); }
void RfrmCleanupFrame() { End(kOfFrame); }

}  // namespace engine
