#include "pellix/render_call.h"

#include <atomic>

#include "framework/application/documents/open_documents.h"
#include "framework/application/events/event_loop.h"
#include "pellix/file_menu.h"
#include "pellix/link/folder_job.h"
#include "pellix/link/job_file.h"
#include "pellix/main_window.h"
#include "pellix/preferences.h"
#include "pellix/render_record.h"
#include "zavuv/files.h"
#include "zavuv/startup.h"

// Set while a job of the slave is rendered. The callback has no arguments, and another thread asks too.
static struct { std::atomic<SlaveLinkBlock*> link = nullptr; } running;

bool IsSlaveStoppingJob() {
  const SlaveLinkBlock* const link = running.link;
  return link && link->GetAbortRequest();
}

// ---- While the engine works ----

void RenderProgressCallback() {
  InterfaceRec& record = *GetInterfaceRec();
  SlaveLinkBlock* const link = running.link;
  if (link && record.progressChanges & InterfaceRec::kBarsChanged) link->SetStatusText(record.progressTitle);

  const auto mustStop = [] { return IsQuitRequested() || IsSlaveStoppingJob(); };
  FWEventManager& events = FWEventManager::Instance();
  events.DispatchPending();
  while (IsPaused() && !mustStop()) events.DispatchNext();
  RefreshStatistics();

  if (IsQuitRequested()) FWStopOpenRequests();  // the engine may need a while to stop
  if (mustStop()) record.abort = 1;
  record.callbackDue.store(0, std::memory_order_relaxed);
}

int32_t RenderAuxCallback() { return 0; }

// ---- The call ----

static void SetError(InterfaceRec& record, int32_t number, std::string_view message) {
  record.errorNumber = number;
  record.errorModule = 0;
  record.errorKind = 0;
  record.errorMessage = TempPString(message);
}

// Whatever goes wrong stands in the record's error fields afterwards.
static RenderOutcome CallEngine(InterfaceRec& record, const Zavuv::FS_Path& path, FolderJob* job,
                                std::string& message) {
  constexpr int32_t kOwnError = -1;  // not one of the engine's
  const auto fail = [&](RenderOutcome outcome, const std::string& reason) {
    SetError(record, kOwnError, reason);
    message = "Pellix Error: " + reason;
    return outcome;
  };
  try {
    const bool isFree = !job || job->Take(), isFromSlave = job && job->IsFromSlave();
    const std::optional<std::string> jobFolder = isFromSlave ? ReadJobFile() : std::nullopt;
    record.jobFolder = jobFolder ? jobFolder->c_str() : nullptr;
    running.link = isFromSlave ? &job->GetLink() : nullptr;
    // For a file that is missing the engine would take its namesake in the program folder.
    const bool isOpened = isFree && Zavuv::FS_FileExists(path) && PellixMain(&record) != 0;
    if (record.errorNumber != 0) {
      message = "Pellix Error: " + std::string(record.errorMessage.View());
      return RenderOutcome::failed;
    }
    if (isOpened) return record.abort ? RenderOutcome::aborted : RenderOutcome::done;
    return fail(RenderOutcome::notOpened, "The control file could not be opened.  File: " + path.FileText());
  } catch (const Rs_JobFileX&) {
    return fail(RenderOutcome::failed,
                "A job of the slave names no folder.  File: " + GetJobFilePath().FileText());
  } catch (...) {
    message = "An OS exception occurred inside Pellix.";
    SetError(record, kOwnError, message);
    return RenderOutcome::failed;
  }
}

static FolderJob::State EndOf(RenderOutcome outcome) {
  if (outcome == RenderOutcome::done) return FolderJob::State::done;
  return outcome == RenderOutcome::aborted ? FolderJob::State::aborted : FolderJob::State::failed;
}

RenderOutcome RenderControlFile(const Zavuv::FS_Path& path, FolderJob* job, std::string& message) {
  InterfaceRec& record = *GetInterfaceRec();
  message.clear();
  record.abort = 0;
  SetError(record, 0, "");
  record.memoryBudget = Zavuv::Env_MemoryLimitSupported() ? uint64_t(GetMemoryUsageMB()) << 20 : 0;

  const std::string pathText = path.FileText();
  record.controlFilePath = pathText.c_str();
  const RenderOutcome outcome = CallEngine(record, path, job, message);
  running.link = nullptr;
  record.controlFilePath = record.jobFolder = nullptr;

  if (job) job->End(EndOf(outcome), record);
  return outcome;
}
