#include "engine/shading/map_walk.h"

#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/illumination.h"
#include "engine/shading/material_falloff.h"

namespace engine {

// Shaders that trace rays themselves get a sample without any.
static bool PrepareForShader(const ShaderRec& shader, ShadingSampleRec& sample) {
  PrepareSampleLighting(sample);
  if (!(shader.call.needFlags & kShaderTraces)) return RaytTraceSample(sample);
  return SampleTransparency(sample) && sample.group->flags & kGroupInPass;
}

void RunShader(ShadeFunction shade, ShaderRec& shader, ShadingSampleRec& sample, bool& needsLight) {
  if (shader.call.needFlags & kShaderTakesLighting) {
    if (!needsLight || frame.pass.indirectLight) return;
    needsLight = false;
    if (!PrepareForShader(shader, sample)) return;
  }
  shade(shader, sample);
}

void FinishWithoutLight(ShadingSampleRec& sample, bool& needsLight) {
  if (!needsLight || frame.pass.indirectLight) return;
  needsLight = false;
  FinishMaterial(sample);
}

}  // namespace engine
