#pragma once

#include "plugins/sdk/host.h"
#include "plugins/sdk/texts.h"

// Parameters that hosts with animation show and change by themselves, each as a channel with a number.
namespace plugins {

// Declares channels; they show in this order. Their number is 0 when the host refuses.
class PluginChannelList {
 public:
  void AddLabel(std::string_view text) { Add(plugin_protocol::ChannelType::label, text, nullptr); }
  void EndGroup() { Add(plugin_protocol::ChannelType::groupEnd, "", nullptr); }
  uint32_t AddReal(std::string_view name, double value);
  uint32_t AddUInt(std::string_view name, uint32_t value);

 private:
  uint32_t Add(plugin_protocol::ChannelType type, std::string_view name, const void* value);

  plugin_protocol::AddChannelBlock block;
};

class PluginChannelQuery {
 public:
  PluginChannelQuery() { block.frameNumber = GetHostEnvironment().matrices.frameNumber; }
  void Get(uint32_t channel, double& out);  // which stays as it is when there is no such channel
  void Get(uint32_t channel, uint32_t& out);
  bool Set(uint32_t channel, double value);
  bool Set(uint32_t channel, uint32_t value);

 private:
  const void* Ask(uint32_t channel);
  bool Tell(uint32_t channel, plugin_protocol::ChannelType type, const void* value);

  plugin_protocol::ChannelBlock block;
};

}  // namespace plugins
