#pragma once

#include "engine/scene/shading_sample.h"

// What rays add to a shaded sample.
namespace engine {

// Adds what the sample reflects and lets through; whether it still needs lighting.
bool RaytTraceSample(ShadingSampleRec& sample);

// How light divides at the border of two media, by their refractive indices and the cosine to the normal.
struct FresnelShares {
  float reflected = 0, transmitted = 1;
};
FresnelShares FresnelSharesAt(double before, double behind, double cosine);

// Between the medium before the sample and its object.
FresnelShares RaytFresnel(const ShadingSampleRec& sample);

// A ray on behalf of a shader. Either result may be left out; the distance is 0 when the ray hits nothing.
void RaytTraceForShader(ShadingSampleRec& sample, const Point& origin, const Point& direction, Color3* color,
                        double* distance);

}  // namespace engine
