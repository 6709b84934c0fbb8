#pragma once

#include "engine/plugins/protocol/geometry_protocol.h"

namespace engine {

// The plug-in that draws a light's lens flare. The host reference of its calls is the light.
struct FlareRec {
  plugin_protocol::PluginRecordHeader header;
};

}  // namespace engine
