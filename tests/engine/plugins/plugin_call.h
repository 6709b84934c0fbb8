#pragma once

#include <optional>

#include "engine/plugins/host_services.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/record_stores.h"
#include "tests/engine/runtime/engine_files.h"

// A frame with the group of a plug-in, which asks for services during its call.
class PluginCall : public EngineFiles {
 protected:
  PluginCall() {
    engine::BuildByteFractionTable();
    engine::groups = {};
    engine::frame.settings.renderingLevel = 3;
    engine::frame.settings.colorBlending = true;
    engine::frame.settings.raster.sampleRect = {-50, -50, 50, 50, 100, 100};
    engine::frame.camera.projection.scale = 50;
    plugin = engine::GrprNewGroup(-1, nullptr, true);
    plugin->flags |= engine::kGroupActive;
    call.emplace(*plugin);
  }
  ~PluginCall() override {
    engine::ResetFacetTable();
    engine::groups = {};
    engine::frame = {};
    engine::run = {};
    engine::SetProgressEnabled(false);
  }

  template <class Block>
  int32_t Ask(uint32_t code, Block& block) {
    block.hostReference = &*call;
    return engine::HostDispatch(code, sizeof block, &block);
  }

  engine::GroupRec* AddGroup(uint32_t parts = 0) {
    plugin_protocol::NewGroupBlock block;
    block.parts = parts;
    EXPECT_EQ(Ask(plugin_protocol::Code("ADDG"), block), engine::kHostDone);
    return static_cast<engine::GroupRec*>(block.group);
  }

  uint32_t AddVertex(double x, double y, double z) {
    plugin_protocol::AddVertexBlock block;
    block.position[0] = x, block.position[1] = y, block.position[2] = z;
    return Ask(plugin_protocol::Code("ADDV"), block) == engine::kHostDone ? block.number : 0;
  }

  int32_t AddFacet(uint16_t count, uint32_t a, uint32_t b = 0, uint32_t c = 0, uint32_t d = 0) {
    plugin_protocol::AddFacetBlock block;
    block.vertexCount = count;
    uint32_t* vertices = block.vertices;
    vertices[0] = a, vertices[1] = b, vertices[2] = c, vertices[3] = d;
    return Ask(plugin_protocol::Code("ADDF"), block);
  }

  engine::GroupRec* plugin;
  std::optional<engine::PluginCallRec> call;
};
