#pragma once

#include "common/four_char_code.h"
#include "engine/scene/light_record.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

inline constexpr uint32_t kShaderTag = FourCC("SCAL");

// A library serves all shaders of the frame that come from its file.
struct LoadedShader {
  ShaderModule module;
  FileSpec* file = nullptr;
  LoadedShader* next = nullptr;
};

struct ShaderObject {
  uint32_t kind = 0;
  uint32_t handle = 0;
  ShaderObject* next = nullptr;
};

struct ShaderHost {
  LoadedShader* libraries = nullptr;
  ShaderObject* objects = nullptr;

  // The call in progress, for the callbacks.
  ShaderRec* shader = nullptr;
  ShadingSampleRec* sample = nullptr;

  const AnsweredLight* answered = nullptr;

  ShadingSampleRec noSample;  // in calls that are not about a sample
  LightRec noLight;           // stands for those that the sample's group excludes
};
inline ShaderHost shaderHost;

// Makes a call known to the callbacks. Calls may nest.
class ShaderCallScope {
 public:
  ShaderCallScope(ShaderRec& shader, ShadingSampleRec* sample) {
    shaderHost.shader = &shader;
    shaderHost.sample = sample;
  }

 private:
  Kept<ShaderRec*> outerShader{shaderHost.shader};
  Kept<ShadingSampleRec*> outerSample{shaderHost.sample};
};

ShadingSampleRec* NoSample(GroupRec& group);  // of the group, but nowhere on it

void ScalLoadShader(ShaderRec& shader);

// Asks the shader what it needs and changes, and leaves out what the frame does. False when nothing is left.
bool ChooseShaderFeatures(const GroupRec& group, ShaderRec& shader);

// Puts what the objects of a table stand for into the parameters. The table lies behind them. False when it
// is damaged.
bool ScalReadShaderParams(uint8_t* parameters, uint32_t parameterSize, uint32_t tableSize);
void ScalFreeParamObjects();

void SetShaderCallbacks(plugin_protocol::ShaderCallRecord& call);
void LightCursorCallback(void** cursor, void** light);

}  // namespace engine
