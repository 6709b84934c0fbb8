#pragma once

#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/scene/shading_sample.h"

// How much of a light with a shadow buffer reaches a sample.
namespace engine {

float ShdoShadowFraction(const ShadingSampleRec& sample, ShadowSettingsRec& settings);  // 1: all of it

// Whether that question may draw random numbers, or keep something for the next pixel.
bool ShdoLeavesTraces(const ShadingSampleRec& sample, const ShadowSettingsRec& settings);

// Dims the light; false when nothing is left.
bool ShdoApplyShadow(const ShadingSampleRec& sample, ShadowSettingsRec& settings, float& factor,
                     Color3& color);

}  // namespace engine
