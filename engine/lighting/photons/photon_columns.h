#pragma once

#include <span>

#include "engine/lighting/photons/photon.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/growable_array.h"

namespace engine {

// What searches compare of each photon. The same number of all photons stands in one column, so that four are
// read at once.
class PhotonColumns {
 public:
  enum Column { x, y, z, wayX, wayY, wayZ, ownFacing, kColumns };  // the way's cosine to the photon's surface

  bool Fill(std::span<const Photon> photons);  // false without memory
  Floats Four(Column column, int64_t first) const { return _mm_loadu_ps(numbers[column].items + first); }

 private:
  GrowArray<float> numbers[kColumns];
};

}  // namespace engine
