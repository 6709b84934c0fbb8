#include <optional>
#include <string>
#include <string_view>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"

// The table: a magic word, the number of entries and the offset of each. An entry: flags at byte 4, and from
// byte 23 two lists of names, each a 32-bit count and names of a 16-bit length. The first list is the path
// under which people know the file; the second, when there is one, leads to it on this machine.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("ANIO");

enum EntryFlags : uint32_t { kFolder = 2, kInTempFolder = 4 };

// Takes a number off the front.
template <Number T>
std::optional<T> Take(std::string_view& bytes) {
  if (bytes.size() < sizeof(T)) return {};
  const T value = LoadBigEndian<T>(bytes.data());
  bytes.remove_prefix(sizeof(T));
  return value;
}

struct StoredPath {
  std::string text;
  bool staysInPlace = true;  // no name leads elsewhere than to a file or folder of that very name
};

std::optional<StoredPath> TakePath(std::string_view& bytes, bool isFolder) {
  const auto count = Take<uint32_t>(bytes);
  if (!count) return {};
  StoredPath path;
  std::string& text = path.text;
  for (uint32_t i = 0; i < *count; ++i) {
    const auto length = Take<uint16_t>(bytes);
    if (!length || *length > bytes.size()) return {};
    const std::string_view name = bytes.substr(0, *length);
    bytes.remove_prefix(*length);
    if (name == ".." || name.find_first_of(std::string_view("/\\\0", 3)) != name.npos) {
      path.staysInPlace = false;
    }
    if (i == 0 && name.empty()) text += '/';
    if (name.empty()) continue;
    if (!text.empty() && text.back() != '/') text += '/';
    text += name;
  }
  if (isFolder && !text.empty() && text.back() != '/') text += '/';
  return path;
}

struct FileReference {
  std::string path, shownPath;
  bool inTempFolder;
};

std::optional<FileReference> DecodeFileReference(std::string_view table, uint32_t index) {
  constexpr uint32_t kMagic = 1002;
  constexpr uint64_t kShortestEntry = 32;
  std::string_view rest = table;
  if (Take<uint32_t>(rest) != kMagic) return {};
  const auto count = Take<uint32_t>(rest);
  if (!count || index >= *count || index >= rest.size() / 4) return {};
  const uint64_t offset = LoadBigEndian<uint32_t>(&rest[uint64_t(index) * 4]);
  if (offset + kShortestEntry > table.size()) return {};

  const uint32_t flags = LoadBigEndian<uint32_t>(&table[offset + 4]);
  rest = table.substr(offset + 23);
  const auto shown = TakePath(rest, flags & kFolder);
  if (!shown) return {};
  auto path = shown;
  if (rest.size() > 4 && LoadBigEndian<uint32_t>(rest.data()) != 0) path = TakePath(rest, flags & kFolder);
  if (!path || path->text.empty() || !path->staysInPlace) return {};
  return FileReference{path->text, shown->text, (flags & kInTempFolder) != 0};
}

FileSpec* SpecFromReference(const FileSpec* controlFile, uint32_t index) {
  const auto* table = reinterpret_cast<const char*>(controlFile->referenceTable);
  const auto reference = DecodeFileReference({table, HeapBlockSize(table)}, index);
  if (!reference) return nullptr;
  FileSpec* file = AnioNewFileSpec();
  if (!file) return nullptr;
  const char* path = reference->path.c_str();
  file->path = reference->inTempFolder ? AnioSiblingPath(nullptr, path) : AnioJoinPath(nullptr, path);
  file->displayName = AnioCopyPath(reference->shownPath.empty() ? file->path : reference->shownPath.c_str());
  if (file->path) return file;
  AnioFreeFileSpec(file);
  return nullptr;
}

void ReadReferenceTable(FileSpec* controlFile) {
  uint8_t header[56];
  AnioRead(controlFile, header, sizeof header);
  const uint32_t length = LoadBigEndian<uint32_t>(header + 16);
  const uint32_t offset = LoadBigEndian<uint32_t>(header + 20);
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

bool AnioResolveReference(const FileSpec* controlFile, uint32_t index, FileSpec** file) {
  *file = SpecFromReference(controlFile, index);
  if (!*file) ReportInternalError(kModule, 26, int32_t(index), controlFile);
  return *file;
}

bool AnioDeleteReference(const FileSpec* controlFile, uint32_t index, FileSpec** file) {
  FileSpec* found = SpecFromReference(controlFile, index);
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
