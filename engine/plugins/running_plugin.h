#pragma once

#include "engine/plugins/plugin_library.h"
#include "engine/runtime/file_spec.h"
#include "engine/scene/scene_records.h"

namespace engine {

// A plug-in library from its loading to its end. Errors carry the tag of the module that runs it.
struct RunningPlugin {
  uint32_t module = 0;
  FileSpec* file = nullptr;
  void* library = nullptr;
  plugin_protocol::PluginMain entry = nullptr;
};

struct PluginFileErrors {
  int32_t unresolved, missing;
};
void FindPlugin(RunningPlugin& plugin, uint32_t fileReference, PluginFileErrors numbers);

void LoadPlugin(RunningPlugin& plugin);    // error 1
void UnloadPlugin(RunningPlugin& plugin);  // error 2; frees what the plug-in has left in its pool

// Turns an answer into an error with the plug-in's own words.
void ReportRefusal(const RunningPlugin& plugin, const plugin_protocol::PluginRecordHeader& header,
                   int32_t errorNumber, int32_t answer);

// Gives the plug-in its parameters as the scene stores them. Plug-ins count on blocks whose size is a
// multiple of 8.
void TakeParameters(plugin_protocol::PluginRecordHeader& header, const DataBlock& stored, uint32_t module,
                    int32_t errorNumber);

}  // namespace engine
