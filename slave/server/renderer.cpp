#include "slave/server/renderer.h"

#include <optional>
#include <utility>

#include "common/four_char_code.h"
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

// A job that a slave before us has handed over may still wait.
Rs_Renderer::Rs_Renderer(SlaveLinkBlock& link)
    : link(link), port(std::to_string(GetSlavePort())), requestTime(platform::SteadySeconds()) {}

void Rs_Renderer::Launch() const {
  try {
    IPC_LaunchApplication(PellixPath(), kSlavePortVariable + ('=' + port));
  } catch (const IPC_Exception&) {
    throw RCP_CantLaunchPellixX();
  }
}

void Rs_Renderer::Stop() {
  const Thds_Lock lock(mutex);
  link.SetAbortRequest(true);
  if (job.Withdraw()) link.SetUserAborted(true);
}

FolderJob::State Rs_Renderer::GetState(std::string& step) {
  const Thds_Lock lock(mutex);
  const State state = job.GetState();
  if (state == State::waiting) return AwaitBegin();
  if (state == State::lost) return GiveUp("Pellix or the control file of the job has gone.");
  if (state == State::rendering) link.GetStatusText(step);
  return state;
}

FolderJob::State Rs_Renderer::GiveUp(const char* reason) {
  const SlaveLinkBlock::Locker step(link);
  if (!job.Withdraw()) return State::rendering;  // it has just begun
  link.SetError(-1, 0, 0, TempPString(reason));
  return State::failed;
}

// Pellix may have gone before it saw the job, or render a person's own files. One more is started then.
FolderJob::State Rs_Renderer::AwaitBegin() {
  constexpr double kPatience = 10, kLongestPatience = 60;  // seconds
  const double time = platform::SteadySeconds() - requestTime;
  const bool isAlive = IPC_IsApplicationRunning(PellixPath());
  if (isAlive && time < (hasLaunchedAgain ? kLongestPatience : kPatience)) return State::rendering;
  if (!std::exchange(hasLaunchedAgain, true)) {
    try {
      Launch();
      return State::rendering;
    } catch (const RCP_CantLaunchPellixX&) {
    }
  }
  return GiveUp("Pellix has not begun the job.");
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

  // Whoever takes the job finds the file whole and unlocked.
  void HandOver(FolderJob& job) {
    stream->Close();
    job.HandOver(copy, jobFolder);
  }

 private:
  const FS_Path jobFolder;
  FS_Path copy;
  std::optional<Strm_TempFileStream> stream;
};

}  // namespace

// A job that Pellix has not begun holds up the next one only as long as there is a Pellix to wait for.
void Rs_Renderer::DemandRest() {
  const Thds_Lock lock(mutex);
  const bool waits = job.GetState() == State::waiting && IPC_IsApplicationRunning(PellixPath()) &&
                     AwaitBegin() == State::rendering;
  if (waits || job.IsRendered()) throw FS_InvalidPrivilegeX();
}

// A master that has stopped one job may send the next one at once.
void Rs_Renderer::AwaitStop() const {
  constexpr int kPatience = 1000, kPeriod = 10;  // periods, milliseconds
  for (int i = 0; i < kPatience && link.GetAbortRequest() && job.GetState() == State::rendering; ++i) {
    Thds_Sleep(kPeriod);
  }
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
  controlFile.HandOver(job);
  requestTime = platform::SteadySeconds();
  hasLaunchedAgain = false;
  try {
    if (!IPC_IsApplicationRunning(PellixPath())) Launch();
  } catch (const RCP_CantLaunchPellixX&) {
    if (job.Withdraw()) throw;
  }
}
