#pragma once

#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/scene/shading_sample.h"

// How much of a light with a shadow buffer reaches a sample.
namespace engine {

float ShdoShadowFraction(const ShadingSampleRec& sample, ShadowSettingsRec& settings);  // 1: all of it

// Dims the light; false when nothing is left.
bool ShdoApplyShadow(const ShadingSampleRec& sample, ShadowSettingsRec& settings, float& factor,
                     Color3& color);

}  // namespace engine
