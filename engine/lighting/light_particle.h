#pragma once

#include "engine/raytracing/ray_context.h"
#include "engine/scene/light_record.h"

// Light that travels from its source into the scene, one ray after the other in the same context.
namespace engine {

// Where particles begin: no sample of the picture sends them. One will do for all of a light.
struct ParticleSource {
  ShadingSampleRec sample;
  ParticleSource();
};

// `facet` is the one that it leaves, or null.
void SendParticle(RayContextRec& ray, ParticleSource& source, const Point& from, const Point& direction,
                  FacetRec* facet);

// The next surface, whose light-taking qualities are then in the ray's sample. False when it leaves the
// scene.
bool FindSurface(RayContextRec& ray);

// What the light's projected picture and its gel leave of its colour, for the first surface that it falls on.
void FilterLight(RayContextRec& ray, const LightRec& light, Color3& color);

// On from there, and from a side of the surface: back into the medium that it came through, or into the next.
void GoBack(RayContextRec& ray, const Point& direction);
void GoThrough(RayContextRec& ray, const Point& direction);

// Into the next medium, by Snell's law. False when that doesn't take the light, which is mirrored then.
bool GoBent(RayContextRec& ray);

}  // namespace engine
