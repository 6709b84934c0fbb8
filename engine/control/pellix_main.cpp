#include <utility>

#include "common/four_char_code.h"
#include "common/interface_record.h"
#include "engine/control/command_loop.h"
#include "engine/control/preferences.h"
#include "engine/maps/map_loading.h"
#include "engine/maps/page_cache.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/shading/shader_host.h"

namespace engine {

constexpr uint32_t kTag = FourCC("PLIX");

static void PlixInitEngine() {
  const EngineSettings settings = run.settings;
  run = RunState();
  run.settings = settings;
  frame = FrameState();
  control = ControlInput();
  CacbInit();
  ConnectMapLayers();
  ConnectShaders();
  SetPurgeCallback(CacbPurgeHook);
  if (!PlixBuildRandomTables()) ReportOutOfMemory(kTag, 2, 0);
  PlixBuildDitherMatrix();
  BuildByteFractionTable();
  RaytReset();
}

static bool FindControlFile(const char* path, FileSpec** file) {
  return path && *path ? AnioSpecFromPath(path, file) : AnioOpenDefaultControlFile(file);
}

// Whether there was a control file. One that is done is deleted; one that stopped stays for another try.
static bool PlixRunControlFile(const char* path) {
  FileSpec* file = nullptr;
  const bool found = FindControlFile(path, &file);
  if (found && AnioCheckControlHeader(file) && BfioOpenRead(file)) {
    control.file = file;
    CtrlRunCommands();
    control.file = nullptr;
    BfioCloseRead(file);
  }
  if (found && !errors.AbortFlag) AnioDelete(file);
  AnioFreeFileSpec(file);
  return found;
}

static bool Run(const InterfaceRec& record) {
  AnioResetFolders();
  AnioSetEngineFolder(record.programPath);
  PlixReadPreferences(record.memoryBudget);
  PlixInitEngine();
  if (errors.AbortFlag) return false;

  SetProgressEnabled(true);
  const bool found = PlixRunControlFile(record.controlFilePath);
  SetProgressEnabled(false);
  return found;
}

static void ReleaseAll() {
  FreeLatticeNoise(CacheFree);
  AnioFreeFileSpec(std::exchange(run.settings.cachePageFile, nullptr));
  FreeAllHeaps();
}

static void TellHostOutcome(InterfaceRec& record) {
  if (!errors.AbortFlag) return;
  if (errors.number == 0) {
    record.abort = 1;
    return;
  }
  record.errorNumber = errors.number;
  record.errorModule = errors.moduleTag;
  record.errorKind = errors.kind;
  record.errorMessage = errors.message;
}

}  // namespace engine

int32_t PellixMain(InterfaceRec* record) {
  using namespace engine;
  ResetErrorState();
  if (record->version != InterfaceRec::kVersion) {
    ReportInternalError(kTag, 3, int32_t(record->version));
    return 0;
  }
  SetHost(record);
  const bool found = Run(*record);
  ReleaseAll();
  TellHostOutcome(*record);
  SetHost(nullptr);
  return found;
}
