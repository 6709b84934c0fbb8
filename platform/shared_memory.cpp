#include "platform/shared_memory.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/files.h"

namespace platform {

// Programs of several users may work in one folder: who may write there may use what they share.
static void TakeRightsOfFolder(int file, const std::string& path) {
  struct stat folder;
  if (stat(path.substr(0, path.rfind('/') + 1).c_str(), &folder) != 0) return;
  fchmod(file, folder.st_mode & 0666);
  [[maybe_unused]] const bool isOfGroup = fchown(file, uid_t(-1), folder.st_gid) == 0;
  [[maybe_unused]] const bool isOfOwner = fchown(file, folder.st_uid, gid_t(-1)) == 0;
}

static int OpenSharedFile(const std::string& path) {
  const int file = TEMP_FAILURE_RETRY(open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
  if (file < 0) return kNoFile;
  struct stat status;
  if (fstat(file, &status) == 0 && S_ISREG(status.st_mode)) {
    if (status.st_uid == geteuid()) TakeRightsOfFolder(file, path);
    return file;
  }
  close(file);
  return kNoFile;
}

// ---- Mutex ----

// The empty file stays: who deleted it would part those who wait for it from those who come later.
NamedMutex::NamedMutex(const std::string& path) : file(OpenSharedFile(path)) {}

NamedMutex::~NamedMutex() {
  if (IsOpen()) CloseFile(file);
}

bool NamedMutex::IsOpen() const { return file != kNoFile; }

void NamedMutex::lock() {
  inThisProcess.lock();
  if (depth++ == 0) TEMP_FAILURE_RETRY(flock(file, LOCK_EX));
}

bool NamedMutex::try_lock() {
  std::unique_lock held(inThisProcess, std::try_to_lock);
  if (!held || (depth == 0 && !LockFile(file, true))) return false;
  ++depth;
  held.release();
  return true;
}

void NamedMutex::unlock() {
  if (--depth == 0) flock(file, LOCK_UN);
  inThisProcess.unlock();
}

// ---- Memory ----

// Each user holds a shared lock on the file; who gets an exclusive one is alone with it. Where there are no
// locks, everybody would take himself for the first one, and there is no memory.
static bool HasLocks(int file) { return flock(file, LOCK_SH | LOCK_NB) == 0 || errno == EWOULDBLOCK; }

NamedMemory::NamedMemory(const std::string& path, size_t sizeIfNew, NamedMutex& mutex)
    : path(path), mutex(mutex) {
  const std::lock_guard lock(mutex);
  file = OpenSharedFile(path);
  if (file == kNoFile || !HasLocks(file)) return;
  isNew = LockFile(file, true);
  if (isNew && !(CutFile(file, 0) && posix_fallocate(file, 0, off_t(sizeIfNew)) == 0)) return;
  const int64_t size = FileLength(file);
  if (size <= 0 || !LockFile(file, false)) return;
  void* const start = mmap(nullptr, size_t(size), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
  if (start != MAP_FAILED) bytes = {static_cast<uint8_t*>(start), size_t(size)};
}

NamedMemory::~NamedMemory() {
  if (file == kNoFile) return;
  const std::lock_guard lock(mutex);
  if (!bytes.empty()) munmap(bytes.data(), bytes.size());
  if (LockFile(file, true)) unlink(path.c_str());
  CloseFile(file);
}

}  // namespace platform
