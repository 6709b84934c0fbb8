#pragma once

#include "engine/raytracing/ray_context.h"

// Surfaces that are not quite smooth: what they mirror is the mean of a cone of rays around the mirrored one.
namespace engine {

struct GlossySample {
  Point direction;
  Color3 color;
  bool isSeen = false;
};

// The rays of one cone, row by row.
struct GlossySamples {
  static constexpr int32_t kMostPerSide = 50;
  GlossySample samples[kMostPerSide * kMostPerSide];
};

// How much of the sample's reflection is blurred. The rest is a plain mirror's, which takes over where the
// cone becomes too narrow to be seen.
float BlurredShare(const ShadingSampleRec& sample);

// For a ray that is ready to leave the sample in the mirrored direction.
Color3 TraceGlossyRays(RayContextRec& ray, const ShadingSampleRec& sample);

}  // namespace engine
