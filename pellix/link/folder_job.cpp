#include "pellix/link/folder_job.h"

#include <filesystem>
#include <utility>

#include "pellix/link/job_file.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;
using Locker = SlaveLinkBlock::Locker;

FolderJob::~FolderJob() { Release(); }

// ---- How far it is ----

static std::string LockPath() { return (FS_GetSpecialFolder(kFS_ProgramFolder) / "Pellix.lock").FileText(); }

bool FolderJob::IsRendered() const {
  const Locker step(link);  // who takes it must not meet our look at the lock
  const std::string path = LockPath();
  const int file = platform::OpenFile(path.c_str(), platform::FileAccess::read);
  if (file == platform::kNoFile) return platform::FileExists(path.c_str());
  platform::CloseFile(file);
  return false;
}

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
  if (link.GetRenderRequest()) return State::waiting;
  if (!HasJobFile()) return State::none;
  return IsRendered() ? State::rendering : State::failed;  // the program that rendered it has died
}

// ---- The slave ----

void FolderJob::HandOver(const FS_Path& controlFile, const FS_Path& jobFolder) {
  const Locker step(link);
  if (IsRendered()) throw FS_InvalidPrivilegeX();
  if (ControlFileExists()) FS_DeleteFile(GetControlFilePath());
  WriteJobFile(jobFolder);
  try {
    FS_MoveFile(controlFile, GetControlFilePath());
  } catch (...) {
    DeleteJob();
    throw;
  }
  link.RequestRender();
}

bool FolderJob::Withdraw() {
  const Locker step(link);
  if (!link.GetRenderRequest()) return false;
  link.SetRenderRequest(false);
  DeleteJob();
  return true;
}

// ---- Pellix ----

static int OpenLock() { return platform::OpenFile(LockPath().c_str(), platform::FileAccess::keepReadWrite); }

static void RemoveLock() {
  std::error_code error;
  std::filesystem::remove(LockPath(), error);
}

// Where nobody may write, nobody can be kept out.
bool FolderJob::Take() {
  if (lock != platform::kNoFile) return true;
  const Locker step(link);
  isFromSlave = false;
  lock = OpenLock();
  if (lock == platform::kNoFile) {
    if (IsRendered()) return false;
    RemoveLock();  // that of another user, who has left it in a crash
    lock = OpenLock();
  }
  const bool isRequested = link.TakeRenderRequest();
  isFromSlave = isRequested || HasJobFile();
  return true;
}

bool FolderJob::TakeFromSlave() {
  const Locker step(link);
  return link.GetRenderRequest() && Take();
}

// While the slave is there, a job belongs to the Pellix that it has asked.
bool FolderJob::TakeLeft() {
  const Locker step(link);
  const bool isOfSlave = link.IsSlaveAttached() && (link.GetRenderRequest() || HasJobFile());
  return !isOfSlave && ControlFileExists() && Take();
}

void FolderJob::End(State outcome, const InterfaceRec& record) {
  const Locker step(link);
  if (isFromSlave && !link.GetRenderRequest()) {  // else it would take this for the end of its next job
    DeleteJob();
    if (outcome == State::done) link.SetRenderDone(true);
    if (outcome == State::aborted) link.SetUserAborted(true);
    if (outcome == State::failed) {
      link.SetError(record.errorNumber, record.errorModule, record.errorKind, record.errorMessage);
    }
  }
  Release();
}

// The file goes while it is locked: later nobody could tell whether another program has it by then.
void FolderJob::Release() {
  if (lock == platform::kNoFile) return;
  const Locker step(link);
  RemoveLock();
  platform::CloseFile(std::exchange(lock, platform::kNoFile));
}
