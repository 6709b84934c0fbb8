#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"

namespace engine {

// ---- Paths ----

std::string_view PathFolder(std::string_view path) { return path.substr(0, path.rfind('/') + 1); }
std::string_view PathFileName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

namespace {

char* JoinTexts(std::string_view first, std::string_view second) {
  const uint64_t size = first.size() + second.size() + 1;
  auto* joined = static_cast<char*>(EngineAlloc(size));
  if (!joined) {
    ReportOutOfMemory(FourCC("ANIO"), 2, size);
    return nullptr;
  }
  *std::copy(second.begin(), second.end(), std::copy(first.begin(), first.end(), joined)) = 0;
  return joined;
}

}  // namespace

char* AnioJoinPath(const char* folder, const char* name) {
  if (!name) return nullptr;
  if (std::strchr(name, '/')) return JoinTexts("", name);
  return JoinTexts(PathFolder(folder ? folder : AnioGetEngineFolder()), name);
}

char* AnioSiblingPath(const char* folder, const char* name) {
  return name ? JoinTexts(PathFolder(folder ? folder : AnioGetTempFolder()), PathFileName(name)) : nullptr;
}

// ---- Names of a file ----

const char* AnioGetPath(const FileSpec* file) {
  if (!file) return nullptr;
  return file->foundPath ? file->foundPath : file->path;
}

namespace {

std::string_view PathText(const FileSpec* file) {
  const char* path = AnioGetPath(file);
  return path ? path : "";
}
std::string_view DisplayText(const FileSpec* file) {
  return file && file->displayName ? file->displayName : PathText(file);
}

}  // namespace

void AnioGetPathText(const FileSpec* file, int which, char* buffer, int32_t* length) {
  const std::string_view text = which == 0 ? PathText(file) : DisplayText(file);
  if (buffer && *length > 0) buffer[text.copy(buffer, size_t(*length) - 1)] = 0;
  *length = int32_t(text.size() + 1);
}

PString AnioGetFolderName(const FileSpec* file) { return TempPString(PathFolder(PathText(file))); }
PString AnioGetFileName(const FileSpec* file) { return TempPString(PathFileName(PathText(file))); }

PString AnioGetDisplayName(const FileSpec* file) {
  constexpr size_t kLongest = 255;
  const std::string_view name = DisplayText(file);
  if (name.size() <= kLongest) return TempPString(name);
  const std::string_view fileName = PathFileName(name).substr(0, kLongest - 3);
  const std::string_view start = name.substr(0, kLongest - 3 - fileName.size());
  return ConcatPStrings(TempPString(start), TempPString("..."), TempPString(fileName));
}

// ---- Identity ----

PathHash AnioPathHash(const FileSpec* file) {
  if (!file) return {};
  PathHash hash{0x1234567, 0x7654321};
  for (const char character : PathText(file)) {
    const auto value = uint32_t(static_cast<signed char>(character));
    hash.first = (value + hash.first) * 0x1234567;
    hash.second = (value + hash.second) * 0x7654321;
  }
  return hash;
}

bool AnioPathHashEquals(const FileSpec* file, const PathHash& hash) { return AnioPathHash(file) == hash; }

bool AnioSamePath(const FileSpec* a, const FileSpec* b) { return a && b && PathText(a) == PathText(b); }

}  // namespace engine
