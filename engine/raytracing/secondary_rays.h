#pragma once

#include "engine/raytracing/ray_context.h"

// One ray each from a shaded sample, in a context that the caller has pushed. Adds the colour that it brings
// back, unless the ray counts for too little.
namespace engine {

void RaytReflect(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum);
void RaytRefract(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum);
void RaytTransmit(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum);  // without bending

Point Mirrored(const Point& direction, const Point& normal);

// By Snell's law, with the quotient of the refractive indices before and behind the surface. False when the
// surface lets nothing through at that angle.
bool Refract(Point& direction, const Point& normal, double ratio);
float IndexBehind(const ShadingSampleRec& sample);  // the refractive one

// The media before the sample's surface, or those behind it, become the ray's. True when it enters the
// sample's object.
void TravelBefore(RayContextRec& ray, const ShadingSampleRec& sample);
bool TravelBehind(RayContextRec& ray, ShadingSampleRec& sample);

// What a mirrored ray from the sample brings back, and what one does that hits nothing.
Color3 SeenInMirror(RayContextRec& ray, const ShadingSampleRec& sample);
Color3 SeenPastAll(RayContextRec& ray, const ShadingSampleRec& sample);

constexpr float kLeastRayWeight = 0.003f;  // a ray that weighs no more is not traced

}  // namespace engine
