#include "engine/plugins/protocol/plugin_entry.h"
#include "plugins/sdk/calls.h"

int32_t ServeHost(uint32_t selector, uint32_t recordSize, void* record) {
  return plugins::PluginServeCall(selector, recordSize, record);
}
