#pragma once

#include <functional>

#include "engine/shading/shaders/shader_host.h"
#include "tests/engine/shading/lit_surface.h"

namespace engine {

using plugin_protocol::ShaderCallRecord;

// A shader whose library is the test itself.
struct ShaderOfTest {
  ShaderModule module;
  ShaderRec record;
  int calls = 0;
  std::function<void(ShaderCallRecord&)> shade = [](ShaderCallRecord&) {};

  explicit ShaderOfTest(GroupRec& group, uint32_t needs = 0) {
    module.initialize = [](plugin_protocol::ShaderInitializeRecord*) { return 0; };
    module.finish = [](plugin_protocol::ShaderFinishRecord*) { return 0; };
    module.shade = [](ShaderCallRecord* call) {
      auto& shader = *static_cast<ShaderOfTest*>(call->instance);
      ++shader.calls;
      shader.shade(*call);
      return 0;
    };
    record.kind = MapListEntry::kShader;
    record.module = &module;
    record.call.needFlags = needs;
    record.call.amount = record.call.bumpScale = 1;
    SetTransform(Matrix4f());
    ScalInitializeShader(group, record);
    record.call.instance = this;
  }
  ShaderOfTest(const ShaderOfTest&) = delete;

  void SetTransform(const Matrix4f& matrix) { std::copy_n(matrix[0], 16, record.call.transform.m); }
};

}  // namespace engine
