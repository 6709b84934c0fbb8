#include "engine/shading/map_walk.h"

#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/kept.h"
#include "engine/shading/illumination.h"
#include "engine/shading/material_falloff.h"

namespace engine {

// Lights as usual what the shader leaves of the sample. False when nothing of the surface shows.
static bool PrepareForShader(const ShaderRec& shader, ShadingSampleRec& sample, float rest) {
  const bool traces = shader.call.needFlags & kShaderTraces;
  PrepareSampleLighting(sample);
  // Shaders that trace rays themselves get a sample without any.
  if (traces && rest == 0) return SampleTransparency(sample) && sample.group->flags & kGroupInPass;
  const bool isSeen = RaytTraceSample(sample);
  if (traces) sample.behind *= rest;
  if (rest == 0 || !isSeen) return isSeen;

  const float alpha = sample.alpha;
  const Color3 color = sample.color;
  const Kept ambient(sample.ambientLight),
      specular(sample.specularSum);  // the shader gets indirect light too
  const Kept photons(sample.hasPhotonLight);
  IlluminateSample(sample);
  sample.alpha = alpha + rest * (sample.alpha - alpha);
  sample.color = Blend(color, sample.color, rest);
  return true;
}

void RunShader(ShadeFunction shade, ShaderRec& shader, ShadingSampleRec& sample, bool& needsLight) {
  if (shader.call.needFlags & kShaderTakesLighting) {
    if (!needsLight || frame.pass.indirectLight) return;
    const float share = ShaderShare(shader, sample);
    if (!(share > 0)) return;
    needsLight = false;
    if (!PrepareForShader(shader, sample, 1 - share)) return;
  }
  shade(shader, sample);
}

void FinishWithoutLight(ShadingSampleRec& sample, bool& needsLight) {
  if (!needsLight || frame.pass.indirectLight) return;
  needsLight = false;
  FinishMaterial(sample);
}

}  // namespace engine
