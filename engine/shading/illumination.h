#pragma once

#include "engine/scene/shading_sample.h"

// The colour of a sample from its lights and its working material.
namespace engine {

void PrepareSampleLighting(ShadingSampleRec& sample);
void AskLights(ShadingSampleRec& sample);     // what each light gives is in `AnswerOf`
void AskAllLights(ShadingSampleRec& sample);  // and those that only indirect light comes from
void IlluminateSample(ShadingSampleRec& sample);

// Parts of it: how much the surface makes of light from that side, and what becomes of the light.
float DiffuseShare(const ShadingSampleRec& sample, float cosine);
Color3 AddAmbientLight(const ShadingSampleRec& sample, const Color3& diffuse);
Color3 ReflectedColor(const ShadingSampleRec& sample);

bool ShowsHighlights(const ShadingSampleRec& sample);
// How strong the highlight of light from that direction is, for that normal and the cosine between both.
float HighlightAt(const ShadingSampleRec& sample, const Vec3& normal, const Vec3& direction, float cosine);

// From the material's transparency; false when nothing of the surface is left.
bool SampleTransparency(ShadingSampleRec& sample);

void ShowPlainColor(ShadingSampleRec& sample);     // of a surface without light; fog takes it for near
void AddWhatLiesBehind(ShadingSampleRec& sample);  // of a transparent group
void ApplyFog(ShadingSampleRec& sample);
void AddLuminousColor(ShadingSampleRec& sample);  // in the glow pass of a group

}  // namespace engine
