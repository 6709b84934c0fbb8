#pragma once

#include <span>
#include <utility>

#include "engine/lighting/photons/photon_columns.h"

// A search tree without nodes of its own: the middle photon of a range parts the others by one coordinate,
// and so does the middle of each half.
namespace engine {

struct ProgressMeter;

// Puts the photons in that order, and those that it doesn't part any more in columns.
void BuildPhotonTree(std::span<Photon> photons, ProgressMeter& progress);

namespace photon_tree {

constexpr size_t kLeafSize = PhotonColumns::kMost;  // so few lie in any order

constexpr float Vec3::*kAxes[] = {&Vec3::x, &Vec3::y, &Vec3::z, &Vec3::z};

inline float Vec3::*AxisOf(const Photon& photon) { return kAxes[(photon.path & Photon::kAxis) >> 14]; }

}  // namespace photon_tree

// Shows the visitor all photons nearer than the reach, a few at once with some that are not. It may shorten
// the reach, and most near ones come first.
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
    visit(PhotonColumns({&photon, 1}));
    photons = far;
  }
  visit(PhotonColumns(photons));
}

}  // namespace engine
