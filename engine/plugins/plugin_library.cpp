#include "engine/plugins/plugin_library.h"

#include <filesystem>
#include <utility>

#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "platform/shared_library.h"

namespace engine {

using namespace plugin_protocol;

// ---- Loading and freeing ----

// Takes a path without links and dots.
static bool MayLoad(const std::filesystem::path& library) {
  const std::filesystem::path folder = AnioGetEngineFolder();
  std::error_code error;
  const auto program = std::filesystem::canonical(folder.empty() ? "." : folder, error);
  if (error) return false;
  const auto below = library.parent_path().lexically_relative(program);
  const std::filesystem::path first = *below.begin();
  return first == ".." || first == "Zq Sockets" || first == "Zq Shaders";
}

static void* LoadLibrary(const char* path) {
  std::error_code error;
  const auto library = std::filesystem::canonical(path ? path : "", error);
  return !error && MayLoad(library) ? platform::LoadSharedLibrary(library.c_str()) : nullptr;
}

static bool FreeLibrary(void*& library) {
  void* const freed = std::exchange(library, nullptr);
  return !freed || platform::FreeSharedLibrary(freed);
}

// ---- Plug-ins ----

void LoadPluginLibrary(const char* path, PluginMain* entry, void** library, int32_t* status) {
  *entry = nullptr;
  *library = nullptr;
  if (*status != kPluginLoaded) return;
  *library = LoadLibrary(path);
  if (!*library) {
    *status = kPluginNotLoaded;
    return;
  }
  for (const char* name : {"main", "Main", "MAIN"}) {
    *entry = reinterpret_cast<PluginMain>(platform::FindExport(*library, name));
    if (*entry) return;
  }
  FreeLibrary(*library);
  *status = kPluginWithoutEntry;
}

void FreePluginLibrary(void** library, int32_t* status) {
  const bool freed = FreeLibrary(*library);
  if (!freed && *status == kPluginLoaded) *status = kPluginNotFreed;
}

// ---- Shaders ----

// Without a status the function is optional. A status that tells of an earlier failure ends the search.
template <class Function>
static void GetShaderEntry(void* library, const char* name, Function& entry, int32_t* status = nullptr) {
  if (status && *status != 0) return;
  entry = reinterpret_cast<Function>(platform::FindExport(library, name));
  if (status && !entry) *status = -1;
}

int32_t LoadShaderLibrary(const char* path, ShaderModule& module) {
  module = ShaderModule();
  void* const library = module.library = LoadLibrary(path);
  if (!library) return -1;

  int32_t status = 0;
  GetShaderEntry(library, "ZqShaderInformation", module.information, &status);
  GetShaderEntry(library, "ZqShaderInitialize", module.initialize, &status);
  GetShaderEntry(library, "ZqShaderFinish", module.finish, &status);
  const bool lives = status == 0;
  GetShaderEntry(library, "ZqShaderShade", module.shade, &status);

  GetShaderEntry(library, "ZqShaderReinitialize", module.reinitialize);
  GetShaderEntry(library, "ZqShaderHostInfo", module.hostInfo);
  GetShaderEntry(library, "ZqShaderInitLayers", module.initLayers);
  GetShaderEntry(library, "ZqShaderFillLayers", module.fillLayers);
  GetShaderEntry(library, "ZqShaderSlabLayers", module.slabLayers);
  GetShaderEntry(library, "ZqShaderProcLayers", module.procLayers);
  return lives && (module.shade || module.initLayers) ? 0 : -1;
}

int32_t FreeShaderLibrary(ShaderModule& module) {
  const bool freed = FreeLibrary(module.library);
  module = ShaderModule();
  return freed ? 0 : -1;
}

// ---- Texts ----

static const char* FixedText(int32_t code) {
  switch (code) {
    case kDone:
      return "No plug-in error";
    case kNoMemory:
      return "Plug-in could not allocate needed memory";
    case kUnsupported:
      return "Unsupported plug-in command was received";
    case kBadRecord:
      return "Incompatible plug-in parameter record was received";
    case kCanceled:
      return "The user canceled the plug-in operation";
    case kOutOfSequence:
      return "A plug-in command was received out of sequence";
    case kNoResource:
      return "Plug-in could not get a required resource";
    case kNotAvailable:
      return "A requested plug-in feature or mode is not supported";
    default:
      return "";
  }
}

PString PluginErrorMessage(int32_t code) { return TempPString(FixedText(code)); }

PString GetPluginErrorText(int32_t code, const PluginRecordHeader& header, PluginMain entry) {
  const PString text = PluginErrorMessage(code);
  if (text.length > 0 || !entry) return text;
  DescribeRecord record = {.header = header, .errorCode = code, .answer = {}};
  const bool answered =
      CallOutside(entry, Code("DESC"), sizeof record, &record) == kDone && record.answer.length > 0;
  return TempPString(answered ? std::string_view(record.answer.characters, record.answer.length)
                              : "Unknown plug-in error reported");
}

}  // namespace engine
