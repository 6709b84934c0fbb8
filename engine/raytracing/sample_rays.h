#pragma once

#include "engine/scene/shading_sample.h"

// What rays add to a shaded sample, and the media that they travel in.
namespace engine {

// Adds what the sample reflects and lets through; whether it still needs lighting.
bool RaytTraceSample(ShadingSampleRec& sample);

// How light divides at the border between the sample's object and the medium before it.
struct FresnelShares {
  float reflected = 0, transmitted = 1;
};
FresnelShares RaytFresnel(const ShadingSampleRec& sample);

void RaytInitInsideLists(ShadingSampleRec& sample);
void RaytCopyInsideList(InsideList& destination, const InsideList& source);

// The ray crosses the group's surface; true when it leaves the group.
bool RaytToggleInside(InsideList& list, const GroupRec* group);
bool RaytPrepareInsideLists(ShadingSampleRec& sample);  // the media behind the sample's surface

}  // namespace engine
