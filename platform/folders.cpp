#include "platform/folders.h"

#include <dirent.h>
#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <string_view>

#include "platform/files.h"

namespace platform {

// ---- Reasons ----

namespace {

bool ParentExists(std::string_view path) {
  while (path.size() > 1 && path.back() == '/') path.remove_suffix(1);
  const size_t slash = path.rfind('/');
  return slash == path.npos || FolderExists(std::string(path.substr(0, slash + 1)).c_str());
}

// The system has one reason for a missing file and for a missing folder on the way to it.
FileError ErrorAt(const char* path) {
  const FileError error = LastFileError();
  switch (error) {
    case FileError::none:
      return FileError::other;
    case FileError::fileNotFound:
      return ParentExists(path) ? error : FileError::folderNotFound;
    case FileError::folderNotFound:  // or a file where the operation takes only folders
      return ParentExists(path) ? FileError::other : error;
    default:
      return error;
  }
}

template <class Operation>
FileError Try(const char* path, Operation operation) {
  errno = 0;
  return operation() ? FileError::none : ErrorAt(path);
}

// Whatever is missing is missing at the target when the source is there.
template <class Operation>
FileError TryBetween(const char* from, const char* to, Operation operation) {
  errno = 0;
  if (operation()) return FileError::none;
  const int reason = errno;
  struct stat status;
  const bool sourceExists = lstat(from, &status) == 0;
  errno = reason;
  return ErrorAt(sourceExists ? to : from);
}

}  // namespace

// ---- Folders ----

bool FolderExists(const char* path) {
  struct stat status;
  return stat(path, &status) == 0 && S_ISDIR(status.st_mode);
}

FileError MakeFolder(const char* path) {
  return Try(path, [=] { return mkdir(path, 0777) == 0; });
}

FileError RemoveFolder(const char* path) {
  return Try(path, [=] { return rmdir(path) == 0; });
}

namespace {

using OpenFolder = std::unique_ptr<DIR, decltype([](DIR* folder) { closedir(folder); })>;

OpenFolder OpenFolderAt(int parent, const char* name, int flags) {
  const int file = openat(parent, name, O_RDONLY | O_DIRECTORY | O_CLOEXEC | flags);
  if (file < 0) return nullptr;
  OpenFolder folder(fdopendir(file));
  if (!folder) close(file);
  return folder;
}

std::vector<FolderEntry> EntriesOf(DIR* folder) {
  std::vector<FolderEntry> entries;
  while (const dirent* entry = readdir(folder)) {
    const std::string_view name = entry->d_name;
    struct stat status;
    if (name != "." && name != "..")
      entries.push_back({std::string(name),
                         fstatat(dirfd(folder), entry->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode)});
  }
  return entries;
}

}  // namespace

std::vector<FolderEntry> ListFolder(const char* path) {
  const OpenFolder folder = OpenFolderAt(AT_FDCWD, path, 0);
  if (!folder) return {};
  std::vector<FolderEntry> entries = EntriesOf(folder.get());
  std::ranges::sort(entries, [](const FolderEntry& a, const FolderEntry& b) {
    const int order = strcasecmp(a.name.c_str(), b.name.c_str());
    return order != 0 ? order < 0 : a.name < b.name;
  });
  return entries;
}

// ---- Removing ----

namespace {

// A file is locked while it goes, so that nobody loses one that is being read or written.
bool RemoveFileAt(int parent, const char* name) {
  struct stat status;
  if (fstatat(parent, name, &status, AT_SYMLINK_NOFOLLOW) != 0) return false;
  if (!S_ISREG(status.st_mode)) return unlinkat(parent, name, 0) == 0;
  const int file = openat(parent, name, O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return false;
  const bool removed = LockFile(file, true) && unlinkat(parent, name, 0) == 0;
  close(file);
  return removed;
}

// Every step starts from an open folder: should somebody put a link in a folder's place meanwhile, it still
// leads nowhere.
bool RemoveTreeAt(int parent, const char* name) {
  const OpenFolder folder = OpenFolderAt(parent, name, O_NOFOLLOW);
  if (!folder) return (errno == ENOTDIR || errno == ELOOP) && RemoveFileAt(parent, name);
  for (const FolderEntry& entry : EntriesOf(folder.get()))
    if (!RemoveTreeAt(dirfd(folder.get()), entry.name.c_str())) return false;
  return unlinkat(parent, name, AT_REMOVEDIR) == 0;
}

}  // namespace

FileError RemoveSubFolders(const char* path) {
  return Try(path, [=] {
    const OpenFolder folder = OpenFolderAt(AT_FDCWD, path, 0);
    if (!folder) return errno == ENOENT;
    return std::ranges::all_of(EntriesOf(folder.get()), [&](const FolderEntry& entry) {
      return !entry.isFolder || RemoveTreeAt(dirfd(folder.get()), entry.name.c_str());
    });
  });
}

FileError RemoveFile(const char* path) {
  return Try(path, [=] { return RemoveFileAt(AT_FDCWD, path); });
}

// ---- Files as a whole ----

FileError CreateNewFile(const char* path) {
  return Try(path, [=] {
    const int file = OpenNewFile(path);
    return file != kNoFile && CloseFile(file);
  });
}

namespace {

template <class Operation>
bool WithFile(const char* path, FileAccess access, Operation operation) {
  const int file = OpenFile(path, access);
  if (file == kNoFile) return false;
  const bool done = operation(file);
  CloseFile(file);
  return done;
}

// A file that is in the way is held meanwhile: nobody else uses it, and it may be written to.
bool CopyInto(int file, const char* to) {
  const int held = OpenFile(to, FileAccess::readWrite);
  const bool isNew = held == kNoFile && LastFileError() == FileError::fileNotFound;
  if (held == kNoFile && !isNew) return false;
  const bool copied = CopyOpenFile(file, to, !isNew);
  const int reason = errno;
  if (!isNew) CloseFile(held);
  errno = reason;
  return copied;
}

}  // namespace

FileError MoveToFreeName(const char* from, const char* to) {
  return TryBetween(from, to, [=] {
    return RenameToFreeName(from, to) || (errno == EXDEV && MoveAcrossDevices(from, to, false));
  });
}

FileError CopyFile(const char* from, const char* to) {
  return TryBetween(from, to, [=] {
    return WithFile(from, FileAccess::read, [=](int file) { return CopyInto(file, to); });
  });
}

FileError GetFileSize(const char* path, int64_t& size) {
  return Try(path, [&] {
    return WithFile(path, FileAccess::read, [&](int file) { return (size = FileLength(file)) >= 0; });
  });
}

FileError GetFileTime(const char* path, int64_t& time) {
  return Try(path, [&] {
    return WithFile(path, FileAccess::read, [&](int file) {
      struct stat status;
      if (fstat(file, &status) != 0) return false;
      time = status.st_mtim.tv_sec;
      return true;
    });
  });
}

FileError SetFileTime(const char* path, int64_t time) {
  return Try(path, [=] {
    return WithFile(path, FileAccess::readWrite, [=](int file) {
      const timespec times[] = {{.tv_sec = 0, .tv_nsec = UTIME_OMIT}, {.tv_sec = time, .tv_nsec = 0}};
      return futimens(file, times) == 0;
    });
  });
}

}  // namespace platform
