#include "slave/server/renderer.h"

#include <utility>

#include "common/four_char_code.h"
#include "pellix/link/job_file.h"
#include "slave/folders/folder_tools.h"
#include "slave/protocol/rcp_results.h"
#include "slave/server/job_file_list.h"
#include "slave/server/job_folder.h"
#include "zavuv/applications.h"
#include "zavuv/file_stream.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

// ---- Pellix ----

static FS_Path PellixPath() { return FS_GetSpecialFolder(kFS_ProgramFolder) / "Pellix"; }

static void Launch() try { IPC_LaunchApplication(PellixPath()); } catch (const IPC_Exception&) {
  throw RCP_CantLaunchPellixX();
}

Rs_Renderer::State Rs_Renderer::GetOutcome() const {
  const SlaveLinkBlock::Locker lock(link);
  if (link.GetRenderDone()) return State::done;
  int32_t number, kind;
  uint32_t module;
  std::string message;
  link.GetError(number, module, kind, message);
  if (number != 0 || !message.empty()) return State::failed;
  return link.GetUserAborted() ? State::aborted : State::rendering;
}

// Pellix removes the job's files before it tells how the job has ended.
bool Rs_Renderer::IsRendering() const {
  return FS_FileExists(GetJobFilePath()) && GetOutcome() == State::rendering &&
         IPC_IsApplicationRunning(PellixPath());
}

// A master that has stopped one job may send the next one at once.
void Rs_Renderer::AwaitStop() const {
  constexpr int kPatience = 1000, kPeriod = 10;  // periods, milliseconds
  for (int i = 0; i < kPatience && link.GetAbortRequest() && IsRendering(); ++i) Thds_Sleep(kPeriod);
}

Rs_Renderer::State Rs_Renderer::GetState(std::string& step) {
  const Thds_Lock lock(mutex);
  if (!hasJob) return State::idle;
  State outcome = GetOutcome();
  if (outcome != State::rendering) return outcome;
  link.GetStatusText(step);
  if (IPC_IsApplicationRunning(PellixPath())) return State::rendering;

  // It may have told just before it went, or have gone before it saw the job.
  outcome = GetOutcome();
  if (outcome != State::rendering) return outcome;
  if (!link.GetRenderRequest() || std::exchange(hasLaunchedAgain, true)) return State::failed;
  try {
    Launch();
    return State::rendering;
  } catch (const RCP_CantLaunchPellixX&) {
    return State::failed;
  }
}

// ---- Its next job ----

// Whoever looks finds a whole control file, and the folder that it must not leave.
static void HandOver(const FS_Path& jobFolder) {
  FS_Path uploaded = jobFolder / "Pellix_temp", copy;
  uploaded.SetFileType(FourCC("ZqDC"));
  FS_MakeTempPath(FS_GetSpecialFolder(kFS_ProgramFolder), copy);
  FS_CopyFile(uploaded, copy);
  Strm_TempFileStream stream(copy, Strm_Mode::readWrite);
  JobFileList files(stream);
  files.Localize(jobFolder);
  files.Write(stream);

  if (FS_FileExists(GetControlFilePath())) FS_DeleteFile(GetControlFilePath());
  WriteJobFile(jobFolder);
  FS_MoveFile(copy, GetControlFilePath());
}

void Rs_Renderer::Render(const FS_Path& jobFolder) {
  const Thds_Lock lock(mutex);
  AwaitStop();
  if (IsRendering()) throw FS_InvalidPrivilegeX();
  if (!FS_FileExists(PellixPath())) throw RCP_PellixNotFoundX();
  for (const char* name : {"Temp", "ExtraOut"}) {
    MakeFolderInJob(jobFolder / name);
    EnsureEmptyFolder(jobFolder / name);
  }
  hasJob = hasLaunchedAgain = false;
  try {
    HandOver(jobFolder);
    link.RequestRender();
    if (!IPC_IsApplicationRunning(PellixPath())) Launch();
  } catch (...) {
    link.SetRenderRequest(false);
    DeleteJob();
    throw;
  }
  hasJob = true;
}
