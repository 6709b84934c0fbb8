#include "engine/runtime/file_spec.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "common/text_encoding.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/job_folder.h"
#include "engine/runtime/kept.h"
#include "platform/files.h"
#include "platform/safe_replacement.h"
#include "platform/system.h"

namespace engine {
namespace {

using platform::FileAccess;

constexpr uint32_t kModule = FourCC("ANIO");

struct FileLayer {
  std::string engineFolder, tempFolder;
  JobFolder job;
  std::map<std::string, std::string> standIns;  // refused path -> the file made for it in the engine folder
  uint32_t temporaryNames = 0;                  // given so far
  // That FileSpecs point to. No heap may refuse them room: a new file has to be found again when it is
  // closed.
  std::set<std::string> foundPaths;
  DiskRoomCallback makeDiskRoom = nullptr;
};
FileLayer layer;

}  // namespace

// ---- Folders ----

void AnioResetFolders() { layer = {}; }

void AnioSetEngineFolder(const char* programPath) {
  AnioResetFolders();
  if (programPath) layer.engineFolder = layer.tempFolder = PathFolder(programPath);
}

void AnioSetTempFolder(const FileSpec* file) {
  if (layer.job) return;
  const char* path = AnioGetPath(file);
  layer.tempFolder = path && *path ? PathFolder(path) : std::string_view(layer.engineFolder);
}

const char* AnioGetEngineFolder() { return layer.engineFolder.c_str(); }
const char* AnioGetTempFolder() { return layer.tempFolder.c_str(); }
const std::string& AnioGetJobFolder() { return layer.job.Path(); }

bool AnioMayLieAt(const FileSpec* file, const std::string& path) {
  if (!layer.job || file->origin == FileOrigin::engine) return true;
  if (file->origin == FileOrigin::scene) return layer.job.Holds(path);
  // Only their owner puts anything there, links too.
  return std::ranges::any_of(std::array{"Zq Sockets/", "Zq Shaders/"}, [&](const char* folder) {
    return path.starts_with(layer.engineFolder + folder);
  });
}

static bool MayUse(const FileSpec* file) { return file->path && AnioMayLieAt(file, AnioGetPath(file)); }

// ---- Making and freeing ----

namespace {

char* CopyInto(void* room, std::string_view text) {
  auto* copy = static_cast<char*>(room);
  if (!copy) {
    ReportOutOfMemory(kModule, 1, text.size() + 1);
    return nullptr;
  }
  copy[text.copy(copy, text.size())] = 0;
  return copy;
}

char* CopyFor(FileSpec* file, const char* text) {
  return text ? CopyInto(EngineAllocPart(file, std::strlen(text) + 1), text) : nullptr;
}

// The path becomes the FileSpec's own.
FileSpec* NewSpecAt(char* path, FileOrigin origin = FileOrigin::scene) {
  FileSpec* file = AnioNewFileSpec();
  if (!file) {
    EngineFree(path);
    return nullptr;
  }
  file->path = path;
  file->origin = origin;
  file->displayName = CopyFor(file, path);
  return file;
}

}  // namespace

char* AnioCopyPath(const char* path) {
  const std::string_view text = path ? path : AnioGetEngineFolder();
  return CopyInto(EngineAlloc(text.size() + 1), text);
}

FileSpec* AnioNewFileSpec() {
  FileSpec* file = EngineNew<FileSpec>();
  if (!file) ReportOutOfMemory(kModule, 1, sizeof(FileSpec));
  return file;
}

FileSpec* AnioDuplicateSpec(const FileSpec* file) {
  FileSpec* copy = file ? AnioNewFileSpec() : nullptr;
  if (!copy) return nullptr;
  copy->path = CopyFor(copy, file->path);
  copy->foundPath = file->foundPath;
  copy->displayName = CopyFor(copy, file->displayName);
  copy->exists = file->exists;
  copy->origin = file->origin;
  return copy;
}

void AnioFreeFileSpec(FileSpec* file) {
  if (!file) return;
  AnioClose(file);
  EngineFree(file->referenceTable);
  EngineFree(file->path);
  EngineFree(file->displayName);
  EngineFree(file);
}

bool AnioSpecFromPath(const char* path, FileSpec** file, FileOrigin origin) {
  *file = NewSpecAt(AnioJoinPath(nullptr, path), origin);
  return AnioExists(*file);
}

bool AnioSpecFromPString(const PString& path, FileSpec** file) {
  return AnioSpecFromPath(std::string(path.View()).c_str(), file);
}

bool AnioOpenDefaultControlFile(FileSpec** file) {
  if (AnioSpecFromPath("Pellix.pxq", file, FileOrigin::engine)) return true;
  AnioFreeFileSpec(*file);
  *file = nullptr;
  return false;
}

bool AnioOpenCacheFile(const char* name, FileSpec** file) {
  return AnioSpecFromPath(name && *name ? name : "CachePageFile", file, FileOrigin::engine);
}

void AnioSetJobFolder(const char* folder) {
  if (layer.job.Set(folder)) {
    layer.tempFolder = layer.job.Path() + "Temp/";
  } else {
    FileSpec* const missing = NewSpecAt(AnioJoinPath(nullptr, folder));
    ReportSystemError(kModule, 30, 0, missing);
    AnioFreeFileSpec(missing);
  }
}

// ---- Which file a path means ----

namespace {

const char* Remember(const std::string& path) { return layer.foundPaths.insert(path).first->c_str(); }

// Each name that is not UTF-8 read as the older text that it must be.
std::string WithOldNamesRead(std::string_view path) {
  std::string read;
  while (!path.empty()) {
    const std::string_view name = path.substr(0, path.find('/', 1));
    read += IsUtf8(name) ? std::string(name) : Utf8FromWindows1252(name);
    path.remove_prefix(name.size());
  }
  return read;
}

std::string FindInAnyCase(const std::string& path) {
  return platform::FileExists(path.c_str()) ? path : platform::FindFileIgnoringCase(path.c_str());
}

// The file that reading opens for a path; an empty text when there is none.
std::string FindReadable(const FileSpec* file) {
  if (!AnioGetPath(file)) return {};
  const std::string path = AnioGetPath(file);
  const auto standIn = layer.standIns.find(path);
  if (standIn != layer.standIns.end() && platform::FileExists(standIn->second.c_str())) {
    return standIn->second;
  }
  for (const std::string& candidate : {path, layer.engineFolder + std::string(PathFileName(path))}) {
    std::string found = FindInAnyCase(candidate);
    if (found.empty() && !IsUtf8(candidate)) found = FindInAnyCase(WithOldNamesRead(candidate));
    if (!found.empty() && AnioMayLieAt(file, found)) return found;
  }
  return {};
}

bool TurnToReadable(FileSpec* file) {
  const std::string found = FindReadable(file);
  if (found.empty()) return false;
  if (found != AnioGetPath(file)) file->foundPath = Remember(found);
  return file->exists = true;
}

// A namesake that reading has found is somebody else's file: what writes or deletes goes back to the path
// asked for.
void TurnToWritable(FileSpec* file) {
  if (std::exchange(file->foundPath, nullptr)) file->exists = false;
  if (!file->path) return;
  const auto standIn = layer.standIns.find(file->path);
  if (standIn != layer.standIns.end()) file->foundPath = Remember(standIn->second);
}

}  // namespace

bool AnioExists(FileSpec* file) { return file && (file->exists || TurnToReadable(file)); }
bool AnioFileExists(FileSpec* file) { return AnioExists(file); }

uint32_t AnioGetTypeCode(const FileSpec* file) {
  if (!file || (!file->exists && FindReadable(file).empty())) return 0;
  const PString name = UpperCasePStringCopy(AnioGetFileName(file));
  const std::string_view text = name.View();
  return text.size() >= 5 && text[text.size() - 4] == '.' ? LoadBigEndian<uint32_t>(&text[text.size() - 4])
                                                          : FourCC("????");
}

bool AnioOutputExists(FileSpec* file) {
  if (!file) return false;
  TurnToWritable(file);
  return file->exists = MayUse(file) && platform::FileExists(AnioGetPath(file));
}

// ---- Opening and closing ----

namespace {

bool TryOpen(FileSpec* file, FileAccess access) {
  file->handle = MayUse(file) ? platform::OpenFile(AnioGetPath(file), access) : platform::kNoFile;
  file->open = file->handle != platform::kNoFile;
  if (file->open) file->exists = true;
  return file->open;
}

bool Open(FileSpec* file, FileAccess access) {
  if (TryOpen(file, access)) return true;
  ReportSystemError(kModule, 9, 1, file);
  return false;
}

bool OpenToWrite(FileSpec* file, FileAccess access) {
  TurnToWritable(file);
  return Open(file, access);
}

// ---- New files ----

// Only where there is none yet.
bool TryCreate(FileSpec* file, const std::string& path) {
  file->handle = platform::OpenNewFile(path.c_str());
  file->open = file->handle != platform::kNoFile;
  if (file->open) file->newPath = Remember(path);
  return file->open;
}

// The file that a path leads to, which is not the link that may stand there.
std::string LinkedPath(const std::string& path) {
  std::error_code error;
  const std::string linked = std::filesystem::canonical(path, error);
  return error ? path : linked;
}

// It is asked before hours of work go into the new one whether the old file may be replaced.
bool CreateBeside(FileSpec* file, const std::string& old) {
  const int held = platform::OpenFile(old.c_str(), FileAccess::readWrite);
  if (held == platform::kNoFile) return false;
  platform::CloseFile(held);
  return TryCreate(file, std::string(PathFolder(old)) + AnioTemporaryName("New"));
}

bool CreateStandIn(FileSpec* file, const std::string& refused) {
  const std::string standIn = layer.engineFolder + std::string(PathFileName(refused));
  if (layer.job || layer.engineFolder.empty() || !TryCreate(file, standIn)) return false;
  layer.standIns[refused] = standIn;
  file->foundPath = file->newPath;
  return true;
}

bool Create(FileSpec* file) {
  if (!MayUse(file)) return false;
  const std::string path = AnioGetPath(file);
  if (TryCreate(file, path)) return true;
  return platform::FileExists(path.c_str()) ? CreateBeside(file, LinkedPath(path))
                                            : CreateStandIn(file, path);
}

bool CreateAside(FileSpec* file) {
  using platform::FileError;
  if (!MayUse(file)) return false;
  const std::string path = LinkedPath(AnioGetPath(file));
  const int held = platform::OpenFile(path.c_str(), FileAccess::readWrite);
  const FileError error = held == platform::kNoFile ? platform::LastFileError() : FileError::none;
  if (held != platform::kNoFile) platform::CloseFile(held);
  // Others may make it right now.
  const bool mayBeReplaced =
      error == FileError::none || error == FileError::inUse || error == FileError::fileNotFound;
  if (!mayBeReplaced && platform::FileExists(path.c_str())) return false;
  return TryCreate(file, std::string(PathFolder(path)) + AnioTemporaryName("New")) ||
         (!platform::FileExists(path.c_str()) && CreateStandIn(file, AnioGetPath(file)));
}

// Gives a closed new file its place, or takes it back.
void EndNewFile(FileSpec* file, const std::string& newPath) {
  const std::string target = AnioGetPath(file);
  const bool givesWay = std::exchange(file->givesWay, false);
  bool isDropped = errors.AbortFlag;
  if (newPath != target) {
    layer.foundPaths.erase(newPath);
    if (!isDropped && !platform::ReplaceFile(newPath.c_str(), LinkedPath(target).c_str())) {
      isDropped = true;
      if (!givesWay || platform::LastFileError() != platform::FileError::inUse) {
        ReportSystemError(kModule, 28, 1, file);
      }
    }
  }
  if (!isDropped) return;
  platform::DeleteFile(newPath.c_str());
  file->exists = false;
}

}  // namespace

bool AnioOpenRead(FileSpec* file) {
  TurnToReadable(file);
  return Open(file, FileAccess::read);
}

bool AnioOpenReadWrite(FileSpec* file) { return OpenToWrite(file, FileAccess::readWrite); }
bool AnioOpenWrite(FileSpec* file) { return OpenToWrite(file, FileAccess::write); }

bool AnioCreateReadWrite(FileSpec* file) {
  return !errors.AbortFlag && OpenToWrite(file, FileAccess::createReadWrite);
}

bool AnioCreateWrite(FileSpec* file) {
  if (errors.AbortFlag) return false;
  TurnToWritable(file);
  file->exists = Create(file);
  if (!file->exists) ReportSystemError(kModule, 9, 1, file);
  return file->exists;
}

bool AnioCreateAside(FileSpec* file) {
  if (errors.AbortFlag) return false;
  TurnToWritable(file);
  file->exists = file->givesWay = CreateAside(file);
  if (!file->exists) ReportSystemError(kModule, 9, 1, file);
  return file->exists;
}

bool AnioOpenNameless(FileSpec* file) {
  const std::string folder(PathFolder(file->path ? AnioGetPath(file) : ""));
  file->handle = AnioMayLieAt(file, folder)
                     ? platform::OpenNamelessFile(folder.empty() ? "." : folder.c_str())
                     : platform::kNoFile;
  file->open = file->handle != platform::kNoFile;
  if (!file->open) ReportSystemError(kModule, 9, 1, file);
  return file->open;
}

void AnioClose(FileSpec* file) {
  if (!file || !file->open) return;
  file->open = false;
  if (!platform::CloseFile(file->handle)) ReportSystemError(kModule, 14, 1, file);
  file->handle = platform::kNoFile;
  if (const char* newPath = std::exchange(file->newPath, nullptr)) EndNewFile(file, newPath);
}

// ---- Bytes and positions ----

static void EndRead(FileSpec* file, void* bytes, uint64_t count, uint64_t got) {
  if (got == count) return;
  std::memset(static_cast<uint8_t*>(bytes) + got, 0, count - got);
  ReportSystemError(kModule, 15, int32_t(got), file);
}

void AnioRead(FileSpec* file, void* bytes, uint64_t count) {
  EndRead(file, bytes, count, errors.AbortFlag ? 0 : platform::ReadFile(file->handle, bytes, count));
}

void AnioReadAt(FileSpec* file, void* bytes, uint64_t count, int64_t position) {
  EndRead(file, bytes, count,
          errors.AbortFlag ? 0 : platform::ReadFileAt(file->handle, bytes, count, position));
}

void AnioReadReversed(FileSpec* file, void* bytes, uint64_t count) {
  AnioRead(file, bytes, count);
  auto* first = static_cast<uint8_t*>(bytes);
  std::reverse(first, first + count);
}

void AnioSetDiskRoomCallback(DiskRoomCallback callback) { layer.makeDiskRoom = callback; }

static bool MakeDiskRoom() {
  const Kept before(layer.makeDiskRoom);
  const DiskRoomCallback callback = std::exchange(layer.makeDiskRoom, nullptr);  // it may write itself
  return callback && callback();
}

// Calls write(bytes that are written) for the rest as long as there is room, which gives their number.
template <class Write>
static void WriteAll(FileSpec* file, uint64_t count, Write write) {
  if (errors.AbortFlag) return;
  uint64_t done = 0;
  do {
    done += write(done);
  } while (done < count && MakeDiskRoom());
  if (done < count) ReportSystemError(kModule, 16, 1, file);
}

void AnioWrite(FileSpec* file, const void* bytes, uint64_t count) {
  WriteAll(file, count, [=](uint64_t done) {
    return platform::WriteFile(file->handle, static_cast<const uint8_t*>(bytes) + done, count - done);
  });
}

void AnioWriteAt(FileSpec* file, const void* bytes, uint64_t count, int64_t position) {
  WriteAll(file, count, [=](uint64_t done) {
    return platform::WriteFileAt(file->handle, static_cast<const uint8_t*>(bytes) + done, count - done,
                                 position + int64_t(done));
  });
}

bool AnioEmptyPart(FileSpec* file, int64_t position, uint64_t count) {
  return file->open && platform::EmptyFilePart(file->handle, position, int64_t(count));
}

void AnioCut(FileSpec* file, int64_t length) {
  if (!platform::CutFile(file->handle, length)) ReportSystemError(kModule, 16, 1, file);
}

int64_t AnioTell(FileSpec* file) {
  if (!file->open) return 0;
  const int64_t position = platform::FilePosition(file->handle);
  if (position < 0) ReportSystemError(kModule, 29, 1, file);
  return std::max<int64_t>(position, 0);
}

void AnioSeek(FileSpec* file, int64_t position) {
  if (file->open && !platform::SeekFile(file->handle, position)) ReportSystemError(kModule, 3, 1, file);
}

void AnioSeekWrite(FileSpec* file, int64_t position) {
  if (file->open && !platform::SeekFile(file->handle, position)) ReportSystemError(kModule, 6, 1, file);
}

void AnioFlush(FileSpec* file) {
  if (file->open && !platform::FlushFile(file->handle)) ReportSystemError(kModule, 8, 1, file);
}

int64_t AnioGetFileLength(FileSpec* file) {
  const bool wasOpen = file->open;
  if (!wasOpen && !AnioOpenRead(file)) return 0;
  const int64_t length = platform::FileLength(file->handle);
  if (length < 0) ReportSystemError(kModule, 5, 1, file);
  if (!wasOpen) AnioClose(file);
  return std::max<int64_t>(length, 0);
}

// The folder of a file yet to be written may still be missing: the nearest one above it tells.
int64_t AnioFreeDiskSpace(const FileSpec* file) {
  const char* path = AnioGetPath(file);
  std::string folder(PathFolder(path ? path : ""));
  for (;;) {
    const int64_t bytes = platform::FreeDiskSpace(folder.empty() ? "." : folder.c_str());
    if (bytes >= 0) return bytes;
    if (folder.empty()) break;
    folder.pop_back();
    folder = PathFolder(folder);
  }
  ReportSystemError(kModule, 27, 0, file);
  return 0;
}

// ---- Deleting and moving ----

bool AnioDelete(FileSpec* file) {
  const bool existed = AnioOutputExists(file);
  if (existed) {
    platform::DeleteFile(AnioGetPath(file));
    file->exists = false;
  }
  return existed;
}

bool AnioDeleteByName(const FileSpec* folder, const char* name, FileSpec** file) {
  *file = NewSpecAt(AnioSiblingPath(AnioGetPath(folder), name));
  return AnioDelete(*file);
}

void AnioRename(FileSpec* file, const FileSpec* target) {
  AnioClose(file);
  const char *from = AnioGetPath(file), *to = AnioGetPath(target);
  if (!MayUse(file) || !MayUse(target) || !platform::ReplaceFile(from, LinkedPath(to).c_str())) {
    ReportSystemError(kModule, 28, 1, file);
    return;
  }
  std::erase_if(layer.standIns, [&](const auto& entry) { return entry.second == from; });
  for (char* old : {file->path, file->displayName}) EngineFree(old);
  file->path = CopyFor(file, target->path);
  file->foundPath = target->foundPath;
  file->displayName = CopyFor(file, target->displayName);
}

std::string AnioTemporaryName(const char* purpose) {
  return std::string(purpose) + '_' + std::to_string(platform::ProcessId()) + '_' +
         std::to_string(++layer.temporaryNames) + ".temp";
}

}  // namespace engine
