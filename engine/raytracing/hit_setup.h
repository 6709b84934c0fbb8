#pragma once

#include <array>
#include <bit>

#include "engine/raytracing/ray_context.h"

namespace engine {

// Describes the surface that the ray has hit by the ray's sample: its place, normal, material and colour.
void SetUpHit(RayContextRec& ray);
void TakeMaterial(RayContextRec& ray);  // the part of it that is the same all over the group

// The ray comes from the side to which the facet's plane has its normal turned away.
bool HitsBack(const RayContextRec& ray);

// Blends what `valueOf` finds at the corners of the hit triangle, which are numbered as the facet's vertices.
// A value is any record of floats.
template <class ValueOf>
auto BlendAtHit(const RayHit& hit, ValueOf valueOf) {
  using Value = decltype(valueOf(0u));
  using Floats = std::array<float, sizeof(Value) / sizeof(float)>;
  const auto floatsAt = [&](uint32_t corner) { return std::bit_cast<Floats>(valueOf(corner)); };
  const auto u = float(hit.u), v = float(hit.v);
  Floats result = floatsAt(0);
  const Floats second = floatsAt(hit.lastVertex - 1), third = floatsAt(hit.lastVertex);
  for (size_t i = 0; i < result.size(); ++i) {
    result[i] += (second[i] - result[i]) * u + (third[i] - result[i]) * v;
  }
  return std::bit_cast<Value>(result);
}

}  // namespace engine
