#pragma once

#include "engine/lighting/response_curves.h"

// Lights may have a second curve, for what they give to a place on the way over other surfaces. It reshapes
// the mean over all directions from which such light comes, so that what each direction brings is kept apart.
namespace engine {

struct LightAccumulation {
  LightAccumulation* next = nullptr;
  const LightResponseCurve* curve = nullptr;
  Color3 sum;                    // over the directions; at the end their mean
  Color3* directions = nullptr;  // what each one has brought
  Color3 gain;                   // by which the curve changes the mean
  bool hasLight = false;
};

// ---- For a frame ----

// False without memory. Any place may have up to `count` directions.
bool AccumulationAllocateBuffers(int32_t count);

// The first light that shines by photons hands its curve over to all of them. Null for a light without one.
LightAccumulation* TakePhotonAccumulation(LightRec& light);
void ApplyPhotonAccumulationCurve(Color3& color);

// ---- For a place that gathers light ----

void AccumulationBegin(int32_t directionCount);
void AccumulationBeginDirection(int32_t direction);  // all that is recorded belongs to it
// From one surface after the other.
void AccumulationRecord(LightAccumulation& accumulation, const Color3& color);
void AccumulationFinish();
void AccumulationApply(Color3& color, int32_t direction);  // to all that this one has brought

// ---- The state of a frame ----

struct IndirectLight {
  float scale = 1;         // of light that has fallen on a surface,
  float addedScale = 1;    // and of what surfaces shine by themselves
  float desaturation = 0;  // 1: surfaces reflect it as if they were grey
  LightAccumulation* first = nullptr;
  LightAccumulation* ofPhotons = nullptr;
  int32_t directionCount = 0, direction = 0;
  Color3 share{1, 1, 1};  // of what a surface scatters that arrives at the place
};
inline IndirectLight indirectLight;

// Null without memory.
LightAccumulation* ReadAccumulationCurve(RecordReader& in);

void AccumulationSetParameters(float scale, float addedScale, float saturation);

}  // namespace engine
