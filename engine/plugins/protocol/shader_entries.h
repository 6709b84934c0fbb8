#pragma once

#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/plugins/protocol/shader_protocol.h"

// The functions that a shader library exports: the first three, and one of Shade and InitLayers at least. It
// defines those that it has. They answer 0, or an error code.
#define ZQ_SHADER_ENTRY extern "C" [[gnu::visibility("default")]] int32_t

ZQ_SHADER_ENTRY ZqShaderInformation(plugin_protocol::ShaderInformationRecord* record);
ZQ_SHADER_ENTRY ZqShaderInitialize(plugin_protocol::ShaderInitializeRecord* record);
ZQ_SHADER_ENTRY ZqShaderFinish(plugin_protocol::ShaderFinishRecord* record);
ZQ_SHADER_ENTRY ZqShaderShade(plugin_protocol::ShaderCallRecord* record);
ZQ_SHADER_ENTRY ZqShaderHostInfo(plugin_protocol::ShaderHostRecord* record);
ZQ_SHADER_ENTRY ZqShaderInitLayers(plugin_protocol::InitLayersRecord* record);
ZQ_SHADER_ENTRY ZqShaderFillLayers(plugin_protocol::ShaderCallRecord* record);
ZQ_SHADER_ENTRY ZqShaderSlabLayers(plugin_protocol::SlabLayersRecord* record);
ZQ_SHADER_ENTRY ZqShaderProcLayers(plugin_protocol::ProcLayersRecord* record);

// The engine calls neither of these.
ZQ_SHADER_ENTRY ZqShaderInterfaceSetup(plugin_protocol::ShaderInterfaceRecord* record);
ZQ_SHADER_ENTRY ZqShaderReinitialize(void* record);
