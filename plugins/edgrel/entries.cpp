#include <new>

#include "engine/plugins/protocol/shader_entries.h"
#include "plugins/edgrel/shading.h"
#include "plugins/sdk/host_functions.h"
#include "plugins/sdk/plugin_array.h"

// Edgrel is a shader that makes the hard edges of a mesh look round.
using namespace plugin_protocol;
using namespace plugins;

static struct Host {
  ShaderHostRecord about{.creator = Code("UNKN"), .version = 0};
  AllocateFunction allocate = nullptr;
  ReleaseFunction release = nullptr;
} host;

int32_t ZqShaderHostInfo(ShaderHostRecord* record) {
  host.about = *record;
  return 0;
}

int32_t ZqShaderInterfaceSetup(ShaderInterfaceRecord* record) {
  plugins::Zq_SetDialogTitle(record->dialog, "Edgrel 1.0");
  return 0;
}

int32_t ZqShaderInformation(ShaderInformationRecord* record) {
  EdgrelParameters parameters;
  const bool isValid = EdgrelParseParameters(record->parameters, record->parameterSize, parameters);
  if (isValid && parameters.bendsNormals) record->needFlags |= kShaderBumps;
  record->needFlags |= kShaderKeepsChannel;
  constexpr uint32_t kAddedColor = 1u << 5;  // of the surface, for hosts that are too old for bevels
  record->outputFlags |= kAddedColor;
  return 0;
}

int32_t ZqShaderInitialize(ShaderInitializeRecord* record) {
  if (host.release && host.release != record->release) EdgrelForgetEdges();  // while their memory can go back
  host.allocate = record->allocate;
  host.release = record->release;
  allocatorHooks = {
      [](size_t size) { return size <= UINT32_MAX ? host.allocate(uint32_t(size)) : nullptr; },
      [](void* block) { host.release(block); },
  };
  EdgrelParameters parameters;
  record->instance = record->allocate(sizeof(EdgrelInstance));
  if (!record->instance) return 1;
  if (EdgrelParseParameters(record->parameters, record->parameterSize, parameters)) {
    new (record->instance) EdgrelInstance{.parameters = parameters};
  } else {
    record->release(record->instance);
    record->instance = nullptr;
  }
  return 0;
}

int32_t ZqShaderFinish(ShaderFinishRecord* record) {
  if (!record->instance) return 0;
  EdgrelForgetEdges();
  record->release(record->instance);
  return 0;
}

int32_t ZqShaderShade(ShaderCallRecord* record) {
  if (record->instance) EdgrelShade(*static_cast<EdgrelInstance*>(record->instance), *record, host.about);
  return 0;
}
