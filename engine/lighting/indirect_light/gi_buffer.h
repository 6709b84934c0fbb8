#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/scene/shading_sample.h"

// The pixels of the buffer and the places that they show.
namespace engine {

// For the prepared frame. False without memory.
bool GillBuildState();
void GillReportNoMemory(uint64_t size);

void GillStoreSample(const ShadingSampleRec& sample);

// The light of a sample, which gets some now.
GiLight& GillLightRecordOf(GiSample& sample);

// Whose normal holds for all that is asked about its place from now on.
void GillSetReferenceSample(const ShadingSampleRec& sample);
Vec3 GillNormalOf(const ShadingSampleRec& sample);

// Brings the samples of this layer to the front.
void GillBeginBand(const Rect& samples, int32_t layer);

}  // namespace engine
