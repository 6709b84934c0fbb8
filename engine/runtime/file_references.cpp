#include <algorithm>
#include <optional>
#include <string>

#include "common/byte_order.h"
#include "common/file_references.h"
#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("ANIO");

// Whether it leads to a file or folder of that very name, and nowhere else.
bool StaysInPlace(const std::string& name) {
  return name != ".." && name.find_first_of(std::string_view("/\\\0", 3)) == name.npos;
}

std::string JoinNames(const FileReference::Names& names, bool isFolder) {
  std::string path;
  for (const std::string& name : names) path += name + '/';
  if (!isFolder && path.size() > 1) path.pop_back();
  return path;
}

std::optional<FileReference> ReferenceAt(const FileSpec* controlFile, uint32_t index) {
  const uint8_t* table = controlFile->referenceTable;
  return ReadFileReference({table, HeapBlockSize(table)}, index);
}

FileSpec* SpecFromReference(const FileSpec* controlFile, uint32_t index, FileOrigin origin) {
  const auto reference = ReferenceAt(controlFile, index);
  if (!reference) return nullptr;
  const FileReference::Names& names = reference->Path();
  if (names.empty() || !std::ranges::all_of(names, StaysInPlace)) return nullptr;

  FileSpec* file = AnioNewFileSpec();
  if (!file) return nullptr;
  const bool isFolder = reference->flags & FileReference::kFolder;
  const std::string path = JoinNames(names, isFolder), shownPath = JoinNames(reference->shownPath, isFolder);
  const bool isTemporary = reference->flags & FileReference::kTemporary;
  file->path = isTemporary ? AnioSiblingPath(nullptr, path.c_str()) : AnioJoinPath(nullptr, path.c_str());
  file->displayName = AnioCopyPath(shownPath.empty() ? file->path : shownPath.c_str());
  file->origin = origin;
  if (file->path && AnioMayLieAt(file, file->path)) return file;
  AnioFreeFileSpec(file);
  return nullptr;
}

void ReadReferenceTable(FileSpec* controlFile) {
  uint8_t header[56];
  AnioRead(controlFile, header, sizeof header);
  const uint32_t length = LoadBigEndian<uint32_t>(header + kReferencesSizeAt);
  const uint32_t offset = LoadBigEndian<uint32_t>(header + kReferencesOffsetAt);
  const uint32_t magic = LoadBigEndian<uint32_t>(header + 44);
  if (errors.AbortFlag) return;
  if (magic != FourCC("ZqDC")) return ReportInternalError(kModule, 18, int32_t(magic), controlFile);
  if (int64_t(offset) + length > AnioGetFileLength(controlFile))
    return ReportSystemError(kModule, 15, 0, controlFile);

  controlFile->referenceTable = static_cast<uint8_t*>(EngineAlloc(length));
  if (!controlFile->referenceTable && length != 0) return ReportOutOfMemory(kModule, 19, length, controlFile);
  AnioSeek(controlFile, offset);
  AnioRead(controlFile, controlFile->referenceTable, length);
}

}  // namespace

bool AnioCheckControlHeader(FileSpec* controlFile) {
  if (!AnioOpenRead(controlFile)) return false;
  EngineFree(controlFile->referenceTable);
  controlFile->referenceTable = nullptr;
  ReadReferenceTable(controlFile);
  AnioClose(controlFile);
  if (!errors.AbortFlag) return true;
  EngineFree(controlFile->referenceTable);
  controlFile->referenceTable = nullptr;
  return false;
}

bool AnioNamesNothing(const FileSpec* controlFile, uint32_t index) {
  const auto reference = ReferenceAt(controlFile, index);
  return reference && reference->NamesNothing();
}

bool AnioResolveReference(const FileSpec* controlFile, uint32_t index, FileSpec** file, FileOrigin origin) {
  *file = SpecFromReference(controlFile, index, origin);
  if (!*file) ReportInternalError(kModule, 26, int32_t(index), controlFile);
  return *file;
}

bool AnioDeleteReference(const FileSpec* controlFile, uint32_t index, FileSpec** file) {
  FileSpec* found = SpecFromReference(controlFile, index, FileOrigin::scene);
  const bool decoded = found;
  AnioDelete(found);
  if (file) {
    *file = found;
  } else {
    AnioFreeFileSpec(found);
  }
  return decoded;
}

}  // namespace engine
