#include "engine/plugins/protocol/shader_entries.h"

// What older libraries export: a plug-in's entry in capitals, and shading by layers instead of samples.
extern "C" [[gnu::visibility("default")]] int32_t MAIN(uint32_t, uint32_t, void*) { return 0; }

int32_t ZqShaderInformation(plugin_protocol::ShaderInformationRecord*) { return 0; }
int32_t ZqShaderInitialize(plugin_protocol::ShaderInitializeRecord*) { return 0; }
int32_t ZqShaderFinish(plugin_protocol::ShaderFinishRecord*) { return 0; }
int32_t ZqShaderInitLayers(plugin_protocol::InitLayersRecord*) { return 0; }
