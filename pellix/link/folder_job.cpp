#include "pellix/link/folder_job.h"

#include "pellix/link/job_file.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;
using Locker = SlaveLinkBlock::Locker;

FolderJob::FolderJob(SlaveLinkBlock& link)
    : link(link), lock((FS_GetSpecialFolder(kFS_ProgramFolder) / "Pellix.lock").FileText()) {}

FolderJob::~FolderJob() { Release(); }

// ---- How far it is ----

// Who takes it must not meet our look at the lock.
bool FolderJob::IsRendered() const {
  const Locker step(link);
  if (isTaken || !lock.try_lock()) return true;
  lock.unlock();
  return false;
}

// A person's file lies in its place, or has been rendered there and is gone too.
static bool HasLostItsPlace() { return HasJobFile() && !IsControlFileOfJob(); }

// An end counts as soon as it is told.
FolderJob::State FolderJob::GetState() const {
  const Locker step(link);
  if (link.GetRenderDone()) return State::done;
  int32_t number, kind;
  uint32_t module;
  std::string message;
  link.GetError(number, module, kind, message);
  if (number != 0 || !message.empty()) return State::failed;
  if (link.GetUserAborted()) return State::aborted;
  if (link.GetRenderRequest()) return HasLostItsPlace() ? State::lost : State::waiting;
  if (!HasJobFile()) return State::none;
  return IsRendered() ? State::rendering : State::lost;
}

// ---- The slave ----

// A person's own may have been stopped, or wait for its turn.
static void SetAsidePersonsFile() {
  if (!ControlFileExists() || IsControlFileOfJob()) return;
  FS_Path place;
  for (int number = 1; place.CountNames() == 0 || FS_FileExists(place); ++number) {
    place = FS_GetSpecialFolder(kFS_ProgramFolder) / ("Pellix_" + std::to_string(number) + ".pxq");
  }
  FS_MoveFile(GetControlFilePath(), place);
}

void FolderJob::HandOver(const FS_Path& controlFile, const FS_Path& jobFolder) {
  const Locker step(link);
  if (IsRendered()) throw FS_InvalidPrivilegeX();
  DeleteJob();  // which was lost, or has not begun
  SetAsidePersonsFile();
  WriteJobFile(jobFolder);
  try {
    MoveJobToItsPlace(controlFile);
  } catch (...) {
    DeleteJob();
    throw;
  }
  link.RequestRender();
}

bool FolderJob::Withdraw() {
  const Locker step(link);
  const State state = GetState();
  if (state != State::waiting && state != State::lost) return false;
  link.SetRenderRequest(false);
  DeleteJob();
  return true;
}

// ---- Pellix ----

// Where nobody may write, nobody can be kept out.
bool FolderJob::Take() {
  if (isTaken) return true;
  const Locker step(link);
  isFromSlave = false;
  if (!lock.try_lock()) return false;
  isTaken = true;
  if (HasLostItsPlace()) return true;  // the slave gives that job up
  const bool isRequested = link.TakeRenderRequest();
  isFromSlave = isRequested || IsControlFileOfJob();
  return true;
}

bool FolderJob::TakeFromSlave() {
  const Locker step(link);
  return link.GetRenderRequest() && !HasLostItsPlace() && Take();
}

bool FolderJob::TakeFromPerson() {
  const Locker step(link);
  const bool mayBeJob = link.GetRenderRequest() ? !HasLostItsPlace() : IsControlFileOfJob();
  return ControlFileExists() && !mayBeJob && Take();
}

void FolderJob::End(State outcome, const InterfaceRec& record) {
  const Locker step(link);
  if (isTaken && isFromSlave && !link.GetRenderRequest()) {  // else it would be the end of the next job
    if (outcome == State::done) link.SetRenderDone(true);
    if (outcome == State::aborted) link.SetUserAborted(true);
    if (outcome == State::failed) {
      link.SetError(record.errorNumber, record.errorModule, record.errorKind, record.errorMessage);
    }
    DeleteJob();
  }
  Release();
}

void FolderJob::Release() {
  if (isTaken) lock.unlock();
  isTaken = false;
}
