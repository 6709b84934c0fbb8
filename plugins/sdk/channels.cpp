#include "plugins/sdk/channels.h"

#include <cstring>

namespace plugins {

using namespace plugin_protocol;

uint32_t PluginChannelList::Add(ChannelType type, std::string_view name, const void* value) {
  ++block.counter;
  block.type = type;
  block.name = MakePStr(name);
  block.value = value;
  block.channel = 0;
  return PluginCallHost(Code("ACHN"), block) ? block.channel : 0;
}

uint32_t PluginChannelList::AddReal(std::string_view name, double value) {
  return Add(ChannelType::real, name, &value);
}
uint32_t PluginChannelList::AddUInt(std::string_view name, uint32_t value) {
  return Add(ChannelType::integer, name, &value);
}

// Where the host has the value, or null.
const void* PluginChannelQuery::Ask(uint32_t channel) {
  ++block.counter;
  block.channel = channel;
  block.value = nullptr;
  return channel != 0 && PluginCallHost(Code("GCHN"), block) ? block.value : nullptr;
}

void PluginChannelQuery::Get(uint32_t channel, double& out) {
  if (const void* const value = Ask(channel)) std::memcpy(&out, value, sizeof out);
}
void PluginChannelQuery::Get(uint32_t channel, uint32_t& out) {
  if (const void* const value = Ask(channel)) std::memcpy(&out, value, sizeof out);
}

bool PluginChannelQuery::Tell(uint32_t channel, ChannelType type, const void* value) {
  ++block.counter;
  block.channel = channel;
  block.type = type;
  block.value = value;
  return PluginCallHost(Code("SCHN"), block);
}

bool PluginChannelQuery::Set(uint32_t channel, double value) {
  return Tell(channel, ChannelType::real, &value);
}
bool PluginChannelQuery::Set(uint32_t channel, uint32_t value) {
  return Tell(channel, ChannelType::integer, &value);
}

}  // namespace plugins
