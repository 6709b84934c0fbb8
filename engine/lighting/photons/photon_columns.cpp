#include "engine/lighting/photons/photon_columns.h"

#include <algorithm>
#include <cmath>

namespace engine {

bool PhotonColumns::Fill(std::span<const Photon> photons) {
  constexpr int64_t kBehindLast = 3;  // which are read with it
  const auto count = int64_t(photons.size());
  for (GrowArray<float>& column : numbers) {
    if (column.capacity < count + kBehindLast && !column.Reserve(count + kBehindLast)) return false;
    std::fill_n(column.items + count, kBehindLast, 0.0f);
  }
  for (int64_t i = 0; i < count; ++i) {
    const Photon& photon = photons[size_t(i)];
    const Vec3 way = UnpackDirection(photon.path), normal = UnpackDirection(photon.normal);
    const float facing = std::fabs(normal.x * way.x + normal.y * way.y + normal.z * way.z);
    const float row[kColumns] = {photon.place.x, photon.place.y, photon.place.z, way.x, way.y, way.z, facing};
    for (int column = 0; column < kColumns; ++column) numbers[column][i] = row[column];
  }
  return true;
}

}  // namespace engine
