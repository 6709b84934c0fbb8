#include "engine/lighting/photons/photon_columns.h"

#include <bit>
#include <cmath>
#include <cstring>

namespace engine {

static float OwnFacing(const Photon& photon) {
  const Vec3 way = UnpackDirection(photon.path), normal = UnpackDirection(photon.normal);
  return std::fabs(normal.x * way.x + normal.y * way.y + normal.z * way.z);
}

void PhotonColumns::Arrange(std::span<Photon> photons) {
  constexpr size_t kColumns = sizeof(Photon) / sizeof(uint32_t);
  uint32_t columns[kColumns * kMost];
  const size_t count = photons.size();
  for (size_t i = 0; i < count; ++i) {
    Photon& photon = photons[i];
    photon.normal = std::bit_cast<uint32_t>(OwnFacing(photon));
    uint32_t fields[kColumns];
    std::memcpy(fields, &photon, sizeof photon);
    for (size_t column = 0; column < kColumns; ++column) columns[column * count + i] = fields[column];
  }
  std::memcpy(photons.data(), columns, photons.size_bytes());
}

}  // namespace engine
