#pragma once

#include "engine/plugins/protocol/shader_protocol.h"
#include "plugins/edgrel/parameters.h"

namespace plugins {

// One use of the shader.
struct EdgrelInstance {
  enum State { kNew, kShades, kShowsOlderColor, kIsOff };

  EdgrelParameters parameters;
  State state = kNew;
};

void EdgrelShade(EdgrelInstance& instance, plugin_protocol::ShaderCallRecord& call,
                 const plugin_protocol::ShaderHostRecord& host);

void EdgrelForgetEdges();

}  // namespace plugins
