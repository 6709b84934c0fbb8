#include "engine/lighting/photons/photon_tree.h"

#include <algorithm>

#include "engine/runtime/long_sorting.h"
#include "engine/runtime/progress.h"

namespace engine {

static uint32_t LongestAxis(std::span<const Photon> photons) {
  Vec3 low = photons[0].place, high = low;
  for (const Photon& photon : photons) {
    for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
      low.*axis = std::min(low.*axis, photon.place.*axis);
      high.*axis = std::max(high.*axis, photon.place.*axis);
    }
  }
  const float size[] = {high.x - low.x, high.y - low.y, high.z - low.z};
  return uint32_t(std::max_element(size, size + 3) - size);
}

void BuildPhotonTree(std::span<Photon> photons, ProgressMeter& progress) {
  if (photons.size() <= photon_tree::kLeafSize) {
    ProgressMeterAdd(progress, photons.size());
    return PhotonColumns::Arrange(photons);
  }
  const uint32_t axis = LongestAxis(photons);
  const auto middle = photons.begin() + ptrdiff_t(photons.size() / 2);
  const auto isBefore = [at = photon_tree::kAxes[axis]](const Photon& a, const Photon& b) {
    return a.place.*at < b.place.*at;
  };
  const auto halve = [&](auto compare) { std::ranges::nth_element(photons, middle, compare); };
  if (!SortWithTurns(int64_t(photons.size()), isBefore, halve)) return;
  middle->path = (middle->path & ~Photon::kAxis) | axis << 14;
  PhotonColumns::Arrange({middle, 1});
  BuildPhotonTree({photons.begin(), middle}, progress);
  BuildPhotonTree({middle + 1, photons.end()}, progress);
}

}  // namespace engine
