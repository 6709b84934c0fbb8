#include "platform/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <string_view>
#include <vector>

namespace platform {

// ---- Opening and closing ----

namespace {

int SystemFlags(FileAccess access) {
  switch (access) {
    case FileAccess::read:
      return O_RDONLY;
    case FileAccess::readWrite:
      return O_RDWR;
    case FileAccess::write:
      return O_WRONLY;
    case FileAccess::keepReadWrite:
    case FileAccess::createReadWrite:
      return O_RDWR | O_CREAT;
    case FileAccess::createWrite:
      return O_WRONLY | O_CREAT;
  }
  return O_RDONLY;
}

bool IsStillAt(const char* path, const struct stat& opened) {
  struct stat named;
  return stat(path, &named) == 0 && named.st_dev == opened.st_dev && named.st_ino == opened.st_ino;
}

}  // namespace

// Network mounts may have no locks at all.
bool LockFile(int file, bool isExclusive) {
  const int kind = isExclusive ? LOCK_EX : LOCK_SH;
  return TEMP_FAILURE_RETRY(flock(file, kind | LOCK_NB)) == 0 || errno != EWOULDBLOCK;
}

int OpenFile(const char* path, FileAccess access) {
  const int flags = SystemFlags(access);
  const bool writes = access != FileAccess::read;
  const bool empties = access == FileAccess::createReadWrite || access == FileAccess::createWrite;
  for (int attempt = 0; attempt < 10; ++attempt) {
    // Without O_NONBLOCK a pipe would hold us until somebody opens its other end.
    const int file = TEMP_FAILURE_RETRY(open(path, flags | O_CLOEXEC | O_NONBLOCK | O_NOCTTY, 0666));
    if (file < 0) return kNoFile;
    struct stat opened;
    if (fstat(file, &opened) != 0 || !S_ISREG(opened.st_mode) || !LockFile(file, writes)) {
      close(file);
      return kNoFile;
    }
    // Until we held the lock, its last owner could delete or move the file: we would write to the wrong one.
    if (!writes || IsStillAt(path, opened)) {
      if (!empties || TEMP_FAILURE_RETRY(ftruncate(file, 0)) == 0) return file;
      close(file);
      return kNoFile;
    }
    close(file);
  }
  return kNoFile;
}

int OpenNewFile(const char* path, unsigned permissions) {
  const int file =
      TEMP_FAILURE_RETRY(open(path, O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, permissions));
  if (file < 0) return kNoFile;
  struct stat opened;
  if (fstat(file, &opened) == 0 && LockFile(file, true) && IsStillAt(path, opened)) return file;
  close(file);  // somebody was quicker to lock it, and owns it now
  errno = EWOULDBLOCK;
  return kNoFile;
}

int OpenNamelessFile(const char* folder) {
  std::string path = std::string(folder) + "/.nameless-XXXXXX";
  const int file = mkostemp(path.data(), O_CLOEXEC);
  if (file >= 0) unlink(path.c_str());
  return file;
}

bool CloseFile(int file) { return close(file) == 0; }

// ---- Bytes and positions ----

namespace {

// One system call may move less than it is asked for.
template <class Move>
size_t MoveAll(size_t count, Move move) {
  size_t done = 0;
  while (done < count) {
    const ssize_t moved = TEMP_FAILURE_RETRY(move(done));
    if (moved <= 0) break;
    done += size_t(moved);
  }
  return done;
}

}  // namespace

size_t ReadFile(int file, void* bytes, size_t count) {
  return MoveAll(count,
                 [=](size_t done) { return read(file, static_cast<char*>(bytes) + done, count - done); });
}

size_t ReadFileAt(int file, void* bytes, size_t count, int64_t position) {
  return MoveAll(count, [=](size_t done) {
    return pread(file, static_cast<char*>(bytes) + done, count - done, position + int64_t(done));
  });
}

size_t WriteFile(int file, const void* bytes, size_t count) {
  return MoveAll(
      count, [=](size_t done) { return write(file, static_cast<const char*>(bytes) + done, count - done); });
}

size_t WriteFileAt(int file, const void* bytes, size_t count, int64_t position) {
  return MoveAll(count, [=](size_t done) {
    return pwrite(file, static_cast<const char*>(bytes) + done, count - done, position + int64_t(done));
  });
}

bool SeekFile(int file, int64_t position) { return lseek(file, position, SEEK_SET) >= 0; }
int64_t FilePosition(int file) { return lseek(file, 0, SEEK_CUR); }

int64_t FileLength(int file) {
  struct stat status;
  return fstat(file, &status) == 0 ? status.st_size : -1;
}

uint64_t FileState(const char* path) {
  struct stat status;
  if (stat(path, &status) != 0) return 0;
  constexpr uint64_t kMixer = 0x9E3779B97F4A7C15;  // spreads every bit over the upper half
  const auto changeTime = uint64_t(status.st_ctim.tv_sec) * 1'000'000'000 + uint64_t(status.st_ctim.tv_nsec);
  return (uint64_t(status.st_size) * kMixer + changeTime) * kMixer;
}

bool CutFile(int file, int64_t length) { return TEMP_FAILURE_RETRY(ftruncate(file, length)) == 0; }

bool FlushFile(int file) { return TEMP_FAILURE_RETRY(fsync(file)) == 0; }

bool EmptyFilePart(int file, int64_t position, int64_t count) {
  constexpr int kMakeHole = FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE;
  return TEMP_FAILURE_RETRY(fallocate(file, kMakeHole, position, count)) == 0;
}

// ---- Files by name ----

bool FileExists(const char* path) {
  struct stat status;
  return stat(path, &status) == 0 && S_ISREG(status.st_mode);
}

bool DeleteFile(const char* path) {
  const int file = OpenFile(path, FileAccess::readWrite);
  if (file == kNoFile) return false;
  const bool deleted = unlink(path) == 0;
  CloseFile(file);
  return deleted;
}

namespace {

bool CopyBytes(int source, int target) {
  std::vector<char> buffer(1 << 20);
  int64_t copied = 0;
  while (const size_t count = ReadFile(source, buffer.data(), buffer.size())) {
    if (WriteFile(target, buffer.data(), count) != count) return false;
    copied += int64_t(count);
  }
  return copied == FileLength(source) && FlushFile(target);
}

}  // namespace

bool RenameToFreeName(const char* from, const char* to) {
  if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Network file systems don't know this. A second link takes the name as safely, but a folder can't have
  // one.
  struct stat status;
  if (lstat(from, &status) != 0) return false;
  if (!S_ISDIR(status.st_mode)) return link(from, to) == 0 && unlink(from) == 0;
  if (lstat(to, &status) == 0) errno = EEXIST;
  return errno == ENOENT && rename(from, to) == 0;
}

// Under a passing name until it is complete.
bool CopyOpenFile(int file, const char* to, bool replaces) {
  std::string passing = std::filesystem::path(to).replace_filename(".moving-XXXXXX");
  const int target = mkostemp(passing.data(), O_CLOEXEC);
  if (target < 0) return false;
  bool copied = CopyBytes(file, target);
  struct stat status;
  if (fstat(file, &status) == 0) {
    fchmod(target, status.st_mode & 0777);
    const timespec times[] = {status.st_atim, status.st_mtim};
    futimens(target, times);
  }
  copied = CloseFile(target) && copied;
  if (copied && (replaces ? rename(passing.c_str(), to) == 0 : RenameToFreeName(passing.c_str(), to)))
    return true;
  const int reason = errno;
  unlink(passing.c_str());
  errno = reason;
  return false;
}

bool MoveAcrossDevices(const char* from, const char* to, bool replaces) {
  const int source = OpenFile(from, FileAccess::read);
  if (source == kNoFile) return false;
  const bool copied = CopyOpenFile(source, to, replaces);
  const bool moved = copied && unlink(from) == 0;
  const int reason = errno;
  if (copied && !moved && !replaces) unlink(to);
  CloseFile(source);
  errno = reason;
  return moved;
}

bool MoveFile(const char* from, const char* to) {
  if (!FileExists(from)) return false;
  return rename(from, to) == 0 || (errno == EXDEV && MoveAcrossDevices(from, to, true));
}

int64_t FreeDiskSpace(const char* folder) {
  struct statvfs status;
  return statvfs(folder, &status) == 0 ? int64_t(status.f_bavail * status.f_frsize) : -1;
}

// ---- Names in another case ----

namespace {

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

// In order, so that every machine picks the same one of several.
std::set<std::string> NamesakesIn(const std::string& folder, std::string_view name) {
  std::set<std::string> namesakes;
  std::error_code error;
  std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, error);
  for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
    const std::string other = entry->path().filename();
    if (other != name && EqualIgnoringCase(other, name)) namesakes.insert(other);
  }
  return namesakes;
}

// `folder` is empty or ends in a slash. The given names are tried down to the file before any folder is
// listed, and the last folder is listed first: mostly only the file's own name differs.
std::string FindBelow(const std::string& folder, std::string_view path) {
  const size_t slash = path.find('/');
  const std::string_view name = path.substr(0, slash);
  const auto findAs = [&](std::string_view spelling) -> std::string {
    const std::string candidate = folder + std::string(spelling);
    if (slash != path.npos) return FindBelow(candidate + '/', path.substr(slash + 1));
    return FileExists(candidate.c_str()) ? candidate : std::string();
  };
  std::string found = findAs(name);
  if (!found.empty()) return found;
  for (const std::string& namesake : NamesakesIn(folder, name)) {
    found = findAs(namesake);
    if (!found.empty()) break;
  }
  return found;
}

}  // namespace

std::string FindFileIgnoringCase(const char* path) {
  const std::string_view text = path;
  return text.size() < PATH_MAX ? FindBelow({}, text) : std::string();
}

}  // namespace platform
