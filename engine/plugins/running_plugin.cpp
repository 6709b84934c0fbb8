#include "engine/plugins/running_plugin.h"

#include <algorithm>

#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

void FindPlugin(RunningPlugin& plugin, uint32_t fileReference, PluginFileErrors numbers) {
  if (!AnioResolveReference(control.file, fileReference, &plugin.file, FileOrigin::library)) {
    ReportInternalError(plugin.module, numbers.unresolved, int32_t(fileReference));
  } else if (!AnioFileExists(plugin.file)) {
    ReportInternalError(plugin.module, numbers.missing, int32_t(fileReference), plugin.file);
  }
}

void LoadPlugin(RunningPlugin& plugin) {
  int32_t status = kPluginLoaded;
  LoadPluginLibrary(AnioGetPath(plugin.file), &plugin.entry, &plugin.library, &status);
  if (status != kPluginLoaded) ReportSystemError(plugin.module, 1, status, plugin.file);
}

// The plug-in's memory goes last, since the library may look at it while it is unloaded.
void UnloadPlugin(RunningPlugin& plugin) {
  int32_t status = kPluginLoaded;
  FreePluginLibrary(&plugin.library, &status);
  if (status != kPluginLoaded) ReportSystemError(plugin.module, 2, status, plugin.file);
  PluginFreeAll(nullptr);
}

void ReportRefusal(const RunningPlugin& plugin, const plugin_protocol::PluginRecordHeader& header,
                   int32_t errorNumber, int32_t answer) {
  if (errors.AbortFlag) return;
  const PString text = GetPluginErrorText(answer, header, plugin.entry);
  ReportPluginError(plugin.module, errorNumber, answer, text, plugin.file);
}

void TakeParameters(plugin_protocol::PluginRecordHeader& header, const DataBlock& stored, uint32_t module,
                    int32_t errorNumber) {
  const uint64_t size = (stored.size + 7) & ~uint64_t{7};
  auto* data = static_cast<uint8_t*>(EngineRealloc(stored.bytes, size));
  if (!data && size > 0) return ReportOutOfMemory(module, errorNumber, size);
  std::fill(data + stored.size, data + size, uint8_t{0});
  header.data = data;
  header.dataSize = uint32_t(size);
}

}  // namespace engine
