#pragma once

#include "engine/scene/material.h"
#include "engine/scene/shading_sample.h"

// Shaders that make light of their own, like highlights, asked about any point of a surface: one that is
// neither a sample of the picture nor what a ray has hit.
namespace engine {

// One serves for all points of a frame, one after the other.
struct SurfacePointRec {
  ShadingSampleRec sample;
  MaterialRec material;
};

void ShdwBeginFrame(SurfacePointRec& point);
ShadingSampleRec& ShdwPrepareHitSample(SurfacePointRec& point, FacetRec& facet, const Point& position,
                                       const Vec3& normal);

bool HasLuminousShaders(const GroupRec& group);

// How many shaders there are. What they shine is the sample's specular sum; without any it stays as it was.
int ShdwEvaluateLuminousShaders(ShadingSampleRec& sample);

}  // namespace engine
