#pragma once

#include "engine/lighting/light_particle.h"
#include "engine/lighting/photons/photon_map.h"

namespace engine {

// Follows the photons of one light through the scene, and keeps them where they land.
class PhotonTracing {
 public:
  explicit PhotonTracing(int32_t light);
  ~PhotonTracing();
  PhotonTracing(const PhotonTracing&) = delete;

  // The seed decides which of its ways the photon takes. `facet` is the one that it leaves, or null.
  void PhmpTracePhoton(uint32_t seed, const Point& from, const Point& direction, const Color3& power,
                       FacetRec* facet);

 private:
  const int32_t light;
  ParticleSource source;
  RayContextRec& ray;
};

}  // namespace engine
