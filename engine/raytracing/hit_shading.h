#pragma once

#include "engine/raytracing/ray_context.h"
#include "engine/scene/light_record.h"

namespace engine {

void RaytShadeHit(RayContextRec& ray);    // the sample's colour becomes that of what the ray has hit
void RaytBackground(RayContextRec& ray);  // or of what lies behind the scene

// The surface that the ray has hit, without any light: the sample's material, opacity and transmission.
void RaytShowSurface(RayContextRec& ray);

// Of a shadow ray: false when the surface takes all light. Else the sample's opacity and transmission tell
// what it takes.
bool RaytFilterShadowHit(RayContextRec& ray, const LightRec& light);

}  // namespace engine
