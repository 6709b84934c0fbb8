#pragma once

#include <cstdint>

#include "engine/scene/shading_sample.h"

// What a looked-up map value does to a sample. The word is MapLayerRec::target.
namespace engine {

void BlendMapColor(Color3& color, const AlphaColor& value, uint32_t target);
void BlendMapScalar(float& scalar, const AlphaColor& value, uint32_t target);
void SetColorLuminance(Color3& color, float luminance);
void ApplyMapToMaterial(ShadingSampleRec& sample, AlphaColor& value, uint32_t target);

inline float Luminance(const Color3& color) {
  return 0.299f * color.red + 0.587f * color.green + 0.114f * color.blue;
}

// 1 at the centre of a box, 0 from its sides on; axes without an extent don't count.
float BoxFade(const Vec3& extents, const Point& position);
Point ObjectPosition(const ShadingSampleRec& sample);  // where the box of a layer or shader is

}  // namespace engine
