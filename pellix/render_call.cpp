#include "pellix/render_call.h"

#include "framework/application/documents/open_documents.h"
#include "framework/application/events/event_loop.h"
#include "pellix/file_menu.h"
#include "pellix/link/slave_link_block.h"
#include "pellix/main_window.h"
#include "pellix/preferences.h"
#include "pellix/render_record.h"
#include "zavuv/files.h"
#include "zavuv/startup.h"

// The callback has no arguments.
static struct { SlaveLinkBlock* link = nullptr; } running;

// ---- While the engine works ----

void RenderProgressCallback() {
  InterfaceRec& record = *GetInterfaceRec();
  SlaveLinkBlock* const link = running.link;
  if (link && record.progressChanges & InterfaceRec::kBarsChanged) link->SetStatusText(record.progressTitle);

  FWEventManager& events = FWEventManager::Instance();
  events.DispatchPending();
  while (IsPaused() && !IsQuitRequested()) events.DispatchNext();
  RefreshStatistics();

  if (IsQuitRequested()) FWStopOpenRequests();  // the engine may need a while to stop
  if (IsQuitRequested() || (link && link->GetAbortRequest())) record.abort = 1;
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
static RenderOutcome CallEngine(InterfaceRec& record, const Zavuv::FS_Path& path, std::string& message) {
  constexpr int32_t kOwnError = -1;  // not one of the engine's
  try {
    // For a file that is missing the engine would take its namesake in the program folder.
    const bool isOpened = Zavuv::FS_FileExists(path) && PellixMain(&record) != 0;
    if (record.errorNumber != 0) {
      message = "Pellix Error: " + std::string(record.errorMessage.View());
      return RenderOutcome::failed;
    }
    if (isOpened) return record.abort ? RenderOutcome::aborted : RenderOutcome::done;
    const std::string reason = "The control file could not be opened.  File: " + path.FileText();
    SetError(record, kOwnError, reason);
    message = "Pellix Error: " + reason;
    return RenderOutcome::notOpened;
  } catch (...) {
    message = "An OS exception occurred inside Pellix.";
    SetError(record, kOwnError, message);
    return RenderOutcome::failed;
  }
}

static void TellSlave(SlaveLinkBlock& link, RenderOutcome outcome, const InterfaceRec& record) {
  const SlaveLinkBlock::Locker lock(link);
  if (link.GetRenderRequest()) return;  // it would take this for the end of its next job
  switch (outcome) {
    case RenderOutcome::done:
      return link.SetRenderDone(true);
    case RenderOutcome::aborted:
      return link.SetUserAborted(true);
    case RenderOutcome::notOpened:
    case RenderOutcome::failed:
      return link.SetError(record.errorNumber, record.errorModule, record.errorKind, record.errorMessage);
  }
}

RenderOutcome RenderControlFile(const Zavuv::FS_Path& path, SlaveLinkBlock* link, std::string& message) {
  InterfaceRec& record = *GetInterfaceRec();
  message.clear();
  record.abort = 0;
  SetError(record, 0, "");
  record.memoryBudget = Zavuv::Env_MemoryLimitSupported() ? uint64_t(GetMemoryUsageMB()) << 20 : 0;

  const std::string pathText = path.FileText();
  record.controlFilePath = pathText.c_str();
  running.link = link;
  const RenderOutcome outcome = CallEngine(record, path, message);
  running.link = nullptr;
  record.controlFilePath = nullptr;

  if (link) TellSlave(*link, outcome, record);
  return outcome;
}
