#pragma once

#include <optional>
#include <span>

#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/color_math.h"

// How much light arrives at a place, told from the photons around it.
namespace engine {

// Takes all photons that have landed, and puts them in order, so that those near a place are found quickly.
void PhmpBalanceKdTree();
void PhmpForgetPhotons();  // that it has taken

struct PhotonEstimate {
  Color3 front, back;

  PhotonEstimate operator+(const PhotonEstimate& other) const {
    return {front + other.front, back + other.back};
  }
  PhotonEstimate operator*(float factor) const { return {front * factor, back * factor}; }
};
enum class PhotonSides { front, both };

struct PhotonQuery {
  Vec3 place, normal;
  PhotonSides sides = PhotonSides::front;
  std::optional<Vec3> shadingNormal = std::nullopt;  // where it differs from the surface's own
  std::optional<float> gatheredFrom = std::nullopt;  // the length of the ray that gathers light here
};

// What the light gives, without its intensity.
PhotonEstimate PhmpEstimate(int32_t light, const PhotonQuery& query);

// The same for a place that bakes it.
PhotonEstimate PhmpEstimateAt(int32_t light, const Vec3& place, const Vec3& normal, PhotonSides sides);

// ---- The state of a frame ----

struct FoundPhoton {
  float squaredDistance;
  float weight;  // below 0 when it has arrived from behind
  uint32_t path, power;
};

struct PhotonSearch {
  // How a light looks around a place: so many photons lie in the radius where its strength is 1.
  struct Range {
    float radius = 0, count = 0;
    float mostCount = 0;  // close to the ray that looks
  };
  struct Light {
    Range ranges[LightPhotonSettings::kRanges];
    std::span<const Photon> direct, others;  // a tree each
  };
  GrowArray<Light> lights;       // in the order of the photon lights
  GrowArray<Photon> photons;     // of all trees
  GrowArray<FoundPhoton> found;  // room for one question
};
inline PhotonSearch photonSearch;

}  // namespace engine
