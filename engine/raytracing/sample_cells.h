#pragma once

#include "engine/raytracing/ray_context.h"

namespace engine {

// Which rays a sample sends out.
struct RayNeeds {
  bool reflection = false, refraction = false;
};

// For a sample that stands for a block of them, each with rays of its own: the sample gets their mean.
void RaytTraceSampleCells(RayContextRec& ray, ShadingSampleRec& sample, RayNeeds needs);

}  // namespace engine
