#pragma once

#include "engine/lighting/photons/photon_map.h"

// How much light arrives at a place, told from the photons around it.
namespace engine {

// Puts the photons in order, so that those near a place are found quickly. Again after any has come or gone.
void PhmpBalanceKdTree();

struct PhotonEstimate {
  Color3 front, back;
};
enum class PhotonSides { front, both };

// What the light gives to a place that bakes it, without the light's intensity.
PhotonEstimate PhmpEstimateAt(int32_t light, const Vec3& place, const Vec3& normal, PhotonSides sides);

}  // namespace engine
