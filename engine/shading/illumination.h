#pragma once

#include "engine/scene/shading_sample.h"

// The colour of a sample from its lights and its working material.
namespace engine {

void PrepareSampleLighting(ShadingSampleRec& sample);
void AskLights(ShadingSampleRec& sample);  // what each light gives is in `AnswerOf`
void IlluminateSample(ShadingSampleRec& sample);

// From the material's transparency; false when nothing of the surface is left.
bool SampleTransparency(ShadingSampleRec& sample);

void ShowPlainColor(ShadingSampleRec& sample);     // of a surface without light; fog takes it for near
void AddWhatLiesBehind(ShadingSampleRec& sample);  // of a transparent group
void ApplyFog(ShadingSampleRec& sample);
void AddLuminousColor(ShadingSampleRec& sample);  // in the glow pass of a group

}  // namespace engine
