#pragma once

#include <span>
#include <utility>

#include "engine/lighting/photons/photon.h"

// A search tree without nodes of its own: the middle photon of a range parts the others by one coordinate,
// and so does the middle of each half.
namespace engine {

struct ProgressMeter;

// Puts the photons in that order.
void BuildPhotonTree(std::span<Photon> photons, ProgressMeter& progress);

namespace photon_tree {

constexpr size_t kLeafSize = 16;  // so few lie in any order

constexpr float Vec3::*kAxes[] = {&Vec3::x, &Vec3::y, &Vec3::z, &Vec3::z};

inline float Vec3::*AxisOf(const Photon& photon) { return kAxes[(photon.path & Photon::kAxis) >> 14]; }

inline float SquaredDistance(const Vec3& a, const Vec3& b) {
  const float x = a.x - b.x, y = a.y - b.y, z = a.z - b.z;
  return x * x + y * y + z * z;
}

template <class Visitor>
void VisitLeaf(const Vec3& place, std::span<const Photon> photons, float squaredReach, Visitor& visit) {
  float squaredDistance[kLeafSize];
  size_t near[kLeafSize], count = 0;
  for (size_t i = 0; i < photons.size(); ++i) {
    squaredDistance[i] = SquaredDistance(place, photons[i].place);
    near[count] = i;
    count += squaredDistance[i] < squaredReach;  // a branch could not be predicted
  }
  for (size_t i = 0; i < count; ++i) visit(photons[near[i]], squaredDistance[near[i]]);
}

}  // namespace photon_tree

// Shows the visitor all photons nearer than the reach, with their squared distances. It may shorten the
// reach, and most near ones come first, but some may still come that lie beyond it then.
template <class Visitor>
void VisitPhotonsNear(const Vec3& place, std::span<const Photon> photons, const float& squaredReach,
                      Visitor& visit) {
  using namespace photon_tree;
  while (photons.size() > kLeafSize) {
    const size_t middle = photons.size() / 2;
    const Photon& photon = photons[middle];
    const float Vec3::*axis = AxisOf(photon);
    const float beyond = place.*axis - photon.place.*axis;
    std::span<const Photon> near = photons.first(middle), far = photons.subspan(middle + 1);
    if (beyond > 0) std::swap(near, far);
    VisitPhotonsNear(place, near, squaredReach, visit);
    if (!(beyond * beyond < squaredReach)) return;
    VisitLeaf(place, {&photon, 1}, squaredReach, visit);
    photons = far;
  }
  VisitLeaf(place, photons, squaredReach, visit);
}

}  // namespace engine
