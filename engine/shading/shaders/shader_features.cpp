#include "engine/maps/map_channels.h"
#include "engine/maps/map_records.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/material.h"
#include "engine/shading/shaders/shader_state.h"

// What a shader needs and changes, as far as the frame takes part in it.
namespace engine {
namespace {

using plugin_protocol::ShaderCallRecord;

void AskShader(ShaderRec& shader) {
  ShaderCallRecord& call = shader.call;
  plugin_protocol::ShaderInformationRecord answer = {};
  answer.parameterSize = call.parameterSize;
  answer.parameters = shader.Parameters();
  CallOutside(shader.module->information, &answer);
  call.outputFlags = answer.outputFlags;
  call.needFlags = answer.needFlags;
  call.informationWord = answer.word;
  if (call.needFlags & (kShaderCoverage | kShaderTransmission)) {
    call.outputFlags |= kChannelOpacity | kChannelTransparency;
  }
}

void DropNeedsOfTarget(ShaderCallRecord& call) {
  const uint32_t code = call.target & kShaderChannel;
  if (code == 0) {
    call.target = 0;
  } else if (call.needFlags & kShaderKeepsChannel) {
    call.needFlags &= ~kShaderReflection;
    if (code == kTargetHeight) call.needFlags &= ~kShaderKeepsChannel;
  }
}

template <class... Code>
constexpr uint32_t SetOf(Code... codes) {
  return ((1u << codes) | ...);
}

// The channel of a term, its weight and its power. Terms are those of MaterialRec::termWeight.
constexpr uint32_t ChannelsOfTerm(uint32_t channel, int term) {
  return channel | uint32_t{kChannelTermWeight} << term | uint32_t{kChannelTermPower} << term;
}

// Codes without a name here each stand for one channel of the material.
void DropWhatFrameLeavesOut(ShaderCallRecord& call) {
  const FrameSettings& settings = frame.settings;
  constexpr uint32_t kTransparency = kChannelTransparency | kChannelEdgeTransparency |
                                     kChannelTransparencyWeight | kChannelOpacity | kChannelTransparencyPower;
  const struct {
    bool isOn;
    uint32_t channels, needs, targets;
  } parts[] = {
      {settings.bumpMapsAllowed, 0, kShaderDisplaces | kShaderBumps, SetOf(kTargetHeight)},
      {settings.clipMapsAllowed, 0, 0, SetOf(kTargetClip)},
      {settings.diffuseFactorsAllowed, ChannelsOfTerm(kChannelDiffuseFactors, 0), 0, SetOf(11)},
      {settings.transparencies, kTransparency, 0, SetOf(kTargetClip, kTargetOpacity, 15, 22)},
      {settings.specularAllowed, ChannelsOfTerm(kChannelSpecular, 1), kShaderSpecular, SetOf(13)},
      {settings.addedColorAllowed, ChannelsOfTerm(kChannelAddedColor, 4) | kChannelColorMix, 0,
       SetOf(6, kTargetAddedColor)},
      {settings.translucencyAllowed, ChannelsOfTerm(kChannelTranslucency, 5), 0, SetOf(17)},
      {settings.reflections, ChannelsOfTerm(kChannelReflectivity, 2), kShaderReflection,
       SetOf(14, kTargetReflection)},
      {settings.rayTracedShaders, 0, kShaderTraces, 0},
  };
  for (const auto& [isOn, channels, needs, targets] : parts) {
    if (isOn) continue;
    call.outputFlags &= ~channels;
    call.needFlags &= ~needs;
    if (targets >> (call.target & kShaderChannel) & 1) call.target = 0;
  }
  if (!settings.transparencies) call.target &= ~kShaderDrivesOpacity;
  call.outputFlags |= MapChannelFlags(call.target);
}

// False when the pass sees nothing of the shader.
bool FitToPass(ShaderCallRecord& call, const GroupRec& group) {
  const int32_t glowGroup = frame.pass.glowGroup;
  if (glowGroup != 0) {
    const bool glows = group.glowGroup == glowGroup;
    call.outputFlags &= kChannelOpacity | (glows ? kChannelLuminous | kChannelLuminousThreshold : 0u);
    if (call.outputFlags == 0 && !(call.needFlags & kShaderDisplaces)) return false;
  }
  if (frame.settings.singleSample) {
    call.outputFlags &= kChannelOpacity;
    if (call.outputFlags == 0 && !(call.needFlags & (kShaderCoverage | kShaderDisplaces))) return false;
  }
  return true;
}

void FitToReflection(ShaderCallRecord& call) {
  if ((call.target & kShaderChannel) != kTargetReflection || call.needFlags & kShaderTakesLighting) return;
  call.needFlags &= ~(kShaderCoverage | kShaderTransmission | kShaderDisplaces | kShaderBumps);
  if (call.needFlags & kShaderNeighbors) call.needFlags |= kShaderReflectedNeighbors;
}

}  // namespace

bool ChooseShaderFeatures(const GroupRec& group, ShaderRec& shader) {
  AskShader(shader);
  DropNeedsOfTarget(shader.call);
  DropWhatFrameLeavesOut(shader.call);
  if (!FitToPass(shader.call, group)) return false;
  FitToReflection(shader.call);
  return true;
}

}  // namespace engine
