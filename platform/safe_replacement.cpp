#include "platform/safe_replacement.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "platform/files.h"

namespace platform {

// ---- One file for another ----

template <class KeepOld>
static bool Replace(const char* newFile, const char* target, KeepOld keepOld) {
  // Holding it makes sure that nobody else is writing to it.
  int held = OpenFile(target, FileAccess::readWrite);
  while (held == kNoFile) {
    const bool isNew = LastFileError() == FileError::fileNotFound;
    if (!FileExists(target)) return MoveFile(newFile, target);
    if (!isNew) return false;
    held = OpenFile(target, FileAccess::readWrite);  // somebody has just made it
  }
  struct stat old;
  const bool replaced = fstat(held, &old) == 0 && chmod(newFile, old.st_mode & 0777) == 0 && keepOld(held) &&
                        MoveFile(newFile, target);
  const int reason = errno;
  CloseFile(held);
  errno = reason;
  return replaced;
}

bool ReplaceFile(const char* newFile, const char* target) {
  return Replace(newFile, target, [](int) { return true; });
}

// ---- With backups ----

// Others may look for a free name at the same time: the file is made at once, and only where there is none.
static bool MakeFile(const std::string& path, unsigned permissions) {
  const int file = OpenNewFile(path.c_str(), permissions);
  return file != kNoFile && CloseFile(file);
}

void SafeReplacement::MakeNewFile(const NextPath& nextTemporary) {
  ownsNewFile = MakeFile(newFile, 0666);
  if (ownsNewFile || !FileExists(newFile.c_str())) return;  // to open it will fail as well
  const auto isTaken = [] {
    return LastFileError() == FileError::exists || LastFileError() == FileError::inUse;
  };
  do {
    newFile = nextTemporary();
    ownsNewFile = MakeFile(newFile, 0600);
  } while (!ownsNewFile && isTaken());
}

SafeReplacement::SafeReplacement(BackupPath backupPath, int32_t backups, const NextPath& nextTemporary)
    : pathOf(std::move(backupPath)), backups(std::max(backups, 0)), target(pathOf(0)), newFile(target) {
  MakeNewFile(nextTemporary);
}

SafeReplacement::~SafeReplacement() {
  if (ownsNewFile) DeleteFile(newFile.c_str());
}

// Backup names are cut, so a long one that ends like a backup's can be its own backup's name. That is none.
bool SafeReplacement::Exists(int32_t number) const {
  const std::string path = pathOf(number);
  return (number <= 0 || path != target) && FileExists(path.c_str());
}

// A second name for the old file, so that the first one is never free.
static bool KeepAs(int file, const std::string& path, const std::string& passing, const std::string& backup) {
  if (link(path.c_str(), passing.c_str()) != 0) return CopyOpenFile(file, backup.c_str(), true);
  const bool kept = rename(passing.c_str(), backup.c_str()) == 0;
  const int reason = errno;
  unlink(passing.c_str());  // it stays where the backup was this very file
  errno = reason;
  return kept;
}

bool SafeReplacement::KeepOldFiles(int heldTarget) const {
  for (int32_t number = backups; number > 1; --number) {
    if (Exists(number - 1) && !MoveFile(pathOf(number - 1).c_str(), pathOf(number).c_str())) return false;
  }
  const std::string backup = pathOf(1);
  return backups == 0 || backup == target || KeepAs(heldTarget, target, newFile + ".old", backup);
}

FileError SafeReplacement::Commit() {
  ownsNewFile = false;
  if (newFile == target) return FileError::none;

  // Backups from the wanted number on go, up to the first gap, but for the last wanted one if it is replaced.
  int32_t end = backups;
  while (Exists(end)) ++end;
  const int32_t firstUnwanted = Exists(backups - 1) ? backups + 1 : backups;

  errno = 0;
  if (!Replace(newFile.c_str(), target.c_str(), [this](int held) { return KeepOldFiles(held); })) {
    const FileError error = LastFileError();
    ownsNewFile = Exists(0);  // else it is the only one
    return error == FileError::none ? FileError::other : error;
  }
  for (int32_t number = firstUnwanted; number < end; ++number) DeleteFile(pathOf(number).c_str());
  return FileError::none;
}

}  // namespace platform
