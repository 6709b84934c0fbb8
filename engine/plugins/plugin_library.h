#pragma once

#include <cstdint>

#include "common/pstring.h"
#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/plugins/protocol/shader_protocol.h"

// Loads plug-ins, and puts what they answer into words. Libraries come from the plug-in folders "Zq Sockets"
// and "Zq Shaders" beside the program, or from outside the program's folder: everything else below it may
// have come with a job from elsewhere, and is refused as if it could not be loaded. Such a job itself names
// only what lies in the two folders: the file layer sees to that.
namespace engine {

enum PluginLoadStatus : int32_t {
  kPluginNotFreed = -1,
  kPluginLoaded = 0,
  kPluginWithoutEntry = 1,
  kPluginNotLoaded = 2,
};

// Both do nothing while the status tells of an earlier failure.
void LoadPluginLibrary(const char* path, plugin_protocol::PluginMain* entry, void** library, int32_t* status);
void FreePluginLibrary(void** library, int32_t* status);

// A loaded shader library. Functions that it does not export are null.
struct ShaderModule {
  template <class Record>
  using Entry = int32_t (*)(Record* record);

  void* library = nullptr;
  Entry<plugin_protocol::ShaderInformationRecord> information = nullptr;
  Entry<plugin_protocol::ShaderInitializeRecord> initialize = nullptr;
  Entry<plugin_protocol::ShaderFinishRecord> finish = nullptr;
  Entry<plugin_protocol::ShaderCallRecord> shade = nullptr;
  Entry<void> reinitialize = nullptr;
  Entry<plugin_protocol::ShaderHostRecord> hostInfo = nullptr;
  Entry<plugin_protocol::InitLayersRecord> initLayers = nullptr;
  Entry<plugin_protocol::ShaderCallRecord> fillLayers = nullptr;
  Entry<plugin_protocol::SlabLayersRecord> slabLayers = nullptr;
  Entry<plugin_protocol::ProcLayersRecord> procLayers = nullptr;
};

// 0, or -1 on failure. A module that lacks a function it needs has to be freed all the same.
int32_t LoadShaderLibrary(const char* path, ShaderModule& module);
int32_t FreeShaderLibrary(ShaderModule& module);

PString PluginErrorMessage(int32_t code);  // empty for codes that only the plug-in knows
PString GetPluginErrorText(int32_t code, const plugin_protocol::PluginRecordHeader& header,
                           plugin_protocol::PluginMain entry);

}  // namespace engine
