#include <filesystem>
#include <stdexcept>

#include "common/four_char_code.h"
#include "common/interface_record.h"
#include "engine/control/command_loop.h"
#include "engine/control/preferences.h"
#include "engine/frame/lifetimes.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/progress.h"

namespace engine {

constexpr uint32_t kTag = FourCC("PLIX");

static bool FindControlFile(const char* path, FileSpec** file) {
  return path && *path ? AnioSpecFromPath(path, file, FileOrigin::engine) : AnioOpenDefaultControlFile(file);
}

static std::filesystem::file_time_type TimeOf(const FileSpec* file) {
  const char* const path = AnioGetPath(file);
  std::error_code error;
  return std::filesystem::last_write_time(path ? path : "", error);
}

// Whether there was a control file. One that is done is deleted; one that stopped stays for another try, and
// so does another one that somebody has put in its place meanwhile.
static bool PlixRunControlFile(const char* path) {
  FileSpec* file = nullptr;
  const bool found = FindControlFile(path, &file);
  const auto time = TimeOf(file);
  if (found && AnioCheckControlHeader(file) && BfioOpenRead(file)) {
    control.file = file;
    CtrlRunCommands();
    control.file = nullptr;
    BfioCloseRead(file);
  }
  if (found && !errors.AbortFlag && TimeOf(file) == time) AnioDelete(file);
  AnioFreeFileSpec(file);
  return found;
}

static bool Run(const InterfaceRec& record) {
  AnioResetFolders();
  AnioSetEngineFolder(record.programPath);
  PlixReadPreferences(record.memoryBudget);
  BeginRunStates();
  if (record.jobFolder) AnioSetJobFolder(record.jobFolder);
  if (errors.AbortFlag) return false;

  SetProgressEnabled(true);
  const bool found = PlixRunControlFile(record.controlFilePath);
  SetProgressEnabled(false);
  return found;
}

static void TellHostOutcome(InterfaceRec& record) {
  if (!errors.AbortFlag || errors.number == 0) {
    record.abort = errors.AbortFlag;  // a request that came when all was done has stopped nothing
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
  EndRunStates();
  TellHostOutcome(*record);
  SetHost(nullptr);
  // Not the one that was caught: its class may have gone with its plug-in.
  if (errors.hasCaughtException)
    throw std::runtime_error("A plug-in, a shader or the host threw an exception.");
  return found;
}
