#include "slave/server/renderer.h"

#include <optional>
#include <utility>

#include "common/four_char_code.h"
#include "pellix/link/job_file.h"
#include "pellix/link/slave_preferences.h"
#include "platform/system.h"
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

Rs_Renderer::Rs_Renderer(SlaveLinkBlock& link) : link(link), port(std::to_string(GetSlavePort())) {}

void Rs_Renderer::Launch() const {
  try {
    IPC_LaunchApplication(PellixPath(), kSlavePortVariable + ('=' + port));
  } catch (const IPC_Exception&) {
    throw RCP_CantLaunchPellixX();
  }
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

// A job that Pellix has not begun. False when there is none.
bool Rs_Renderer::Withdraw() {
  const SlaveLinkBlock::Locker lock(link);
  if (!link.GetRenderRequest()) return false;
  link.SetRenderRequest(false);
  DeleteJob();
  return true;
}

void Rs_Renderer::Stop() {
  const Thds_Lock lock(mutex);
  link.SetAbortRequest(true);
  if (Withdraw()) link.SetUserAborted(true);
}

Rs_Renderer::State Rs_Renderer::GetState(std::string& step) {
  const Thds_Lock lock(mutex);
  if (!hasJob) return State::idle;
  const bool isAlive = IPC_IsApplicationRunning(PellixPath());  // before the outcome: it may tell and go
  const State outcome = GetOutcome();
  if (outcome != State::rendering) return outcome;
  link.GetStatusText(step);
  if (link.GetRenderRequest()) return AwaitBegin(isAlive);
  return isAlive ? State::rendering : State::failed;
}

// Pellix may have gone before it saw the job, or render a person's own files. One more is started then.
Rs_Renderer::State Rs_Renderer::AwaitBegin(bool isAlive) {
  constexpr double kPatience = 10, kLongestPatience = 60;  // seconds
  const double time = platform::SteadySeconds() - requestTime;
  if (isAlive && time < (hasLaunchedAgain ? kLongestPatience : kPatience)) return State::rendering;
  if (!std::exchange(hasLaunchedAgain, true)) {
    try {
      Launch();
      return State::rendering;
    } catch (const RCP_CantLaunchPellixX&) {
    }
  }
  if (!Withdraw()) return State::rendering;
  link.SetError(-1, 0, 0, TempPString("Pellix has not begun the job."));
  return State::failed;
}

// ---- Its next job ----

namespace {

// The control file of a job, with the places that files have here. It goes unless it is handed over.
class LocalControlFile {
 public:
  explicit LocalControlFile(const FS_Path& jobFolder) : jobFolder(jobFolder) {
    FS_Path uploaded = jobFolder / "Pellix_temp";
    uploaded.SetFileType(FourCC("ZqDC"));
    if (FS_GetFileSize(uploaded) > UINT32_MAX) throw RCP_ExceptionX();  // its own offsets don't go further
    FS_MakeTempPath(FS_GetSpecialFolder(kFS_ProgramFolder), copy);
    FS_CopyFile(uploaded, copy);
    stream.emplace(copy, Strm_Mode::readWrite);
    JobFileList files(*stream);
    files.Localize(jobFolder);
    files.Write(*stream);
  }

  // Whoever looks finds a whole one, and the folder that it must not leave.
  void HandOver() {
    if (FS_FileExists(GetControlFilePath())) FS_DeleteFile(GetControlFilePath());
    WriteJobFile(jobFolder);
    FS_MoveFile(copy, GetControlFilePath());
    stream.reset();  // unlocks it
  }

 private:
  const FS_Path jobFolder;
  FS_Path copy;
  std::optional<Strm_TempFileStream> stream;
};

}  // namespace

void Rs_Renderer::DemandRest() const {
  if (IsRendering()) throw FS_InvalidPrivilegeX();
}

void Rs_Renderer::Render(const FS_Path& jobFolder) {
  AwaitStop();
  DemandRest();
  if (!FS_FileExists(PellixPath())) throw RCP_PellixNotFoundX();
  LocalControlFile controlFile(jobFolder);  // takes its time, while others ask for the state

  const Thds_Lock lock(mutex);
  DemandRest();
  for (const char* name : {"Temp", "ExtraOut"}) {
    MakeFolderInJob(jobFolder / name);
    EnsureEmptyFolder(jobFolder / name);
  }
  hasJob = hasLaunchedAgain = false;
  try {
    controlFile.HandOver();
    link.RequestRender();
    if (!IPC_IsApplicationRunning(PellixPath())) Launch();
  } catch (...) {
    link.SetRenderRequest(false);
    DeleteJob();
    throw;
  }
  hasJob = true;
  requestTime = platform::SteadySeconds();
}
