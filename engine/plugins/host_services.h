#pragma once

#include <cstdint>

#include "engine/plugins/plugin_call.h"

// What plug-ins ask of the engine during a call. The block is the one that the protocol gives the service.
namespace engine {

enum HostResult : int32_t {
  kHostDone = 0,
  kHostFailed = 1,  // no memory, or the run has stopped meanwhile
  kHostUnknown = 2,
  kHostBadBlock = 3,
  kHostStopped = 4,
};

int32_t HostDispatch(uint32_t code, uint32_t size, void* block);       // for geometry plug-ins
int32_t HostDispatchFlare(uint32_t code, uint32_t size, void* block);  // for lens flares

// Completes the group that the plug-in was building, if there is one.
void HostCloseTarget(PluginCallRec& call);

}  // namespace engine
