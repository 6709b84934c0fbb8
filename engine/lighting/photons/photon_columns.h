#pragma once

#include <span>

#include "engine/lighting/photons/photon.h"
#include "engine/runtime/four_floats.h"

namespace engine {

// What searches read of a few photons that lie side by side. In the memory of their records stands first the
// x of them all, then the y, and so on, so that four are read at once. A single photon stays as it was, but
// for its normal.
class PhotonColumns {
 public:
  enum Column { x, y, z, path, ownFacing, power };  // the way's cosine to the photon's surface
  static constexpr size_t kMost = 16;
  static constexpr int64_t kBehindLast = 1;  // photon, of which some is read with the last ones

  static void Arrange(std::span<Photon> photons);  // once

  explicit PhotonColumns(std::span<const Photon> photons)
      : numbers(reinterpret_cast<const float*>(photons.data())), count(int64_t(photons.size())) {}
  int64_t Count() const { return count; }
  Floats Four(Column column, int64_t first) const { return _mm_loadu_ps(numbers + column * count + first); }

 private:
  const float* numbers;
  const int64_t count;
};

}  // namespace engine
