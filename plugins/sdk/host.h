#pragma once

#include "plugins/sdk/calls.h"

// What a plug-in asks of its host during a call.
namespace plugins {

// Whether the host did it. Its answer becomes the call's status, and a refusal the call's result.
bool PluginCallHost(uint32_t code, uint32_t blockSize, void* block);
template <class Block>
bool PluginCallHost(uint32_t code, Block& block) {
  block.hostReference = CurrentCall().record->hostReference;
  return PluginCallHost(code, sizeof block, &block);
}
void PluginForgive();  // what the host has refused: the call goes on as if nothing had happened

// Memory of the host; see plugin_array.h.
void* PluginHostAlloc(size_t size);  // throws PluginOutOfMemory
void PluginHostFree(void* block);

uint32_t PluginGetHostCreator(PluginHostEnvironment& environment);
bool IsInRenderer();

int32_t PluginResetHost();                          // has it look at the data block again
void PluginReleaseChannels(void* value = nullptr);  // has it ask for the plug-in's channels anew

// The data block is stored with the scene. Its first word is the number of the plug-in's instance while there
// is one, its parameters follow.
bool PluginResizeData(int64_t newDataSize, int64_t newSecondSize);  // 0: as it is
uint32_t GetInstanceNumber();                                       // 0 for none
void SetInstanceNumber(uint32_t number);

}  // namespace plugins
