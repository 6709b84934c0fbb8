#include "engine/lighting/photons/photon_estimates.h"

namespace engine {

void PhmpBalanceKdTree() {}
PhotonEstimate PhmpEstimateAt(int32_t, const Vec3&, const Vec3&, PhotonSides) { return {}; }

}  // namespace engine
