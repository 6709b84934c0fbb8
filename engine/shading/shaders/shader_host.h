#pragma once

#include <cstdint>

#include "common/interface_record.h"
#include "engine/maps/map_records.h"
#include "engine/plugins/plugin_library.h"
#include "engine/plugins/protocol/shader_protocol.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/kept.h"
#include "engine/scene/scene_services.h"
#include "engine/scene/shading_sample.h"

// Shader plug-ins as entries in the map list of a group. Errors carry the tag 'SCAL'.
namespace engine {

struct LightRec;

// The shader's parameters follow the record in memory, and its parameter objects follow these.
struct ShaderRec : MapListEntry {
  FileSpec* library = nullptr;
  ShaderModule* module = nullptr;
  uint32_t needs = 0, outputs = 0;  // the flags of the call, of which a call for a single result has less
  plugin_protocol::ShaderCallRecord call = {};

  uint8_t* Parameters() { return reinterpret_cast<uint8_t*>(this + 1); }
};

using enum plugin_protocol::ShaderNeed;
using enum plugin_protocol::ShaderTarget;
using plugin_protocol::kShaderPassKindShift;

extern const SceneServices::EntryServices shaderEntries;  // shaders in the list of a group

// Graphs and gradients among the parameters, which only the host knows. Where it lacks these services, a
// shader that has some stops the run.
struct ShaderObjectServices {
  using enum InterfaceRec::CurveKind;
  uint32_t (*read)(uint32_t kind, const uint8_t* data, uint32_t size) = nullptr;  // its handle, 0 on failure
  void (*free)(uint32_t kind, uint32_t handle) = nullptr;
};
inline ShaderObjectServices shaderObjectServices;

// While one lives, shaders that ask for the lights of its sample find this light alone, with the answer that
// the sample holds.
struct AnsweredLight {
  AnsweredLight(const ShadingSampleRec& sample, const LightRec& light);
  ~AnsweredLight();
  AnsweredLight(const AnsweredLight&) = delete;

  const ShadingSampleRec& sample;
  const LightRec& light;

 private:
  const AnsweredLight* const outer;
};

// ---- Life ----

void ScalCreateShader(GroupRec* group, const ShaderHeaderRec& header, uint8_t* parameterBlocks,
                      const Vec3& boxFade, uint32_t blend);
void ScalInitializeShader(GroupRec& group, ShaderRec& shader);  // for the frame
void ScalFinishShader(ShaderRec& shader);
void ScalUnloadShader();  // all libraries, once their shaders are finished

// ---- Calls ----

// Shows in reflections, and looks where they come from.
inline bool IsMirrored(const ShaderRec& shader) {
  return (shader.call.target & kShaderChannel) == kTargetReflection;
}

// Before each of these the caller sets the call's coordinates: the sample's place in the group's object, or
// in its texture coordinates where the group has some and the shader is not kShaderInObjectSpace. Except for
// hits they have gone through ShaderCoordinates already. With kShaderNeighbors the neighbours' coordinates
// are set too.
Vec3 ShaderCoordinates(const ShaderRec& shader, const Vec3& position);

// How much of a shader's work the sample takes: 1, less towards the sides of its box, and 0 where the shader
// does nothing.
float ShaderShare(const ShaderRec& shader, const ShadingSampleRec& sample);

void ScalShadeSample(ShaderRec& shader, ShadingSampleRec& sample);
void ScalShadeHit(ShaderRec& shader, ShadingSampleRec& sample);
void ScalShadeNeighbour(ShaderRec& shader, ShadingSampleRec& sample, Vec3& normal);
void ScalShaderDisplacement(ShaderRec& shader, ShadingSampleRec& sample);  // into the call's displacement
bool ShaderKeepsSample(ShaderRec& shader, ShadingSampleRec& sample);       // for pictures of depths

// A shader that lies on no surface, and the directions of camera space in which it is seen there and, with
// kShaderNeighbors, a pixel further right and above.
struct ShaderView {
  Vec3 direction;
  Vec3 right = {}, above = {};
  bool hasNeighbors = false;
};
// The colour that it gives in place of the one below it, with its coverage as alpha.
AlphaColor ScalShadeView(ShaderRec& shader, const ShaderView& view, const Color3& below, uint32_t passKind);

int32_t ScalCallLayerShader(ShaderRec& shader, ShadingSampleRec& sample);

// The call in progress; null outside.
ShaderRec* ScalCurrentShader();

// ---- What shaders ask ----

int32_t PluginGeometryQuery(uint32_t request, uint32_t size, void* block);

}  // namespace engine
