#pragma once

#include "plugins/sdk/calls.h"
#include "plugins/sdk/texts.h"

namespace plugins {

// Codes beyond those of the protocol. The host shows their text.
enum PluginError : int32_t { kPluginMessage = 300 };

// Ends the call with a text of the plug-in's own.
void PluginFailWithMessage(std::string_view text);

std::string PluginErrorText(int32_t code);
void PluginDescribeError(PluginCallContext& call);  // DESC

// Whether the host is too old; then says so to the person. 0 to go on, else the result of the call.
int32_t PluginCheckHostVersion();

}  // namespace plugins
