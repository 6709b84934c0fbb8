#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "common/byte_order.h"
#include "engine/runtime/math_types.h"

// The kinds of deformers that a deformation block can hold. A deformer prepares all that does not depend on
// the point once, and then moves arrays of points.
namespace engine {

// Part of a deformation block, with numbers as they are stored. Whoever makes it has checked its size.
struct StoredRecord {
  std::span<const uint8_t> bytes;

  template <Number T>
  T Get(size_t offset) const {
    return LoadBigEndian<T>(&bytes[offset]);
  }
  Point PointAt(size_t offset) const {
    return {Get<double>(offset), Get<double>(offset + 8), Get<double>(offset + 16)};
  }
  Matrix4d MatrixAt(size_t offset) const {
    Matrix4d matrix;
    for (int i = 0; i < 16; ++i) matrix[i / 4][i % 4] = Get<double>(offset + 8 * size_t(i));
    return matrix;
  }
};

// The box in which a deformer acts, and its place in the space around it.
struct DeformationRegion {
  Point minimum, maximum;
  Matrix4d outward, inward;  // to the enclosing space, and back
};

// What all kinds have in common.
struct DeformerHead {
  uint16_t kind = 0;
  double amount = 0;
  uint8_t axis = 0;                     // 0 x, 1 y, 2 z
  bool actsOn[3] = {true, true, true};  // x, y, z
};

// Points in the region's space. The numbers of their vertices, as many, are -1 for points without one.
struct DeformedPoints {
  std::span<Point> points;
  std::span<const int32_t> vertices;
};

class Deformer {
 public:
  virtual ~Deformer() = default;
  virtual void Apply(const DeformedPoints& deformed) = 0;
};

// Each gives null for a deformer that moves nothing. `record` holds 544 bytes at least.
std::unique_ptr<Deformer> MakeShapeDeformer(const DeformerHead& head, const DeformationRegion& region,
                                            const StoredRecord& record);  // kinds 0 to 8, 12 and 13

// Kinds with a work record of their own. False when that is too short or what it says cannot be.
bool MakePathDeformer(const DeformerHead& head, const DeformationRegion& region, const StoredRecord& record,
                      const StoredRecord& work, std::unique_ptr<Deformer>& deformer);  // kinds 9 and 10

// A bone may weigh each vertex with a byte; the lists of these are numbered from 1.
using VertexBytes = std::span<const uint8_t>;
bool MakeBoneDeformer(const DeformerHead& head, const DeformationRegion& region, const StoredRecord& record,
                      const StoredRecord& work, std::span<const VertexBytes> vertexBytes,
                      std::unique_ptr<Deformer>& deformer);  // kind 11

// ---- What bones and skins share ----

// A vertex without a byte of its own feels the whole bone.
inline double VertexByteWeight(VertexBytes bytes, int32_t vertex) {
  return vertex >= 0 && size_t(vertex) < bytes.size() ? bytes[size_t(vertex)] / 255.0 : 1;
}

// How a bone's influence falls from 1 to 0 while `way` goes from 0 to 1.
inline double BoneFalloff(uint32_t kind, double way) {
  const double rest = 1 - way;
  switch (kind) {
    case 1:
      return rest;
    case 2:
      return std::pow(rest, 2);
    case 3:
      return std::pow(rest, 4);
    case 4:
      return std::pow(rest, 8);
    case 5:
      return std::pow(rest, 16);
    default:
      return (1 + std::cos(3.14159265358979323846 * way)) / 2;
  }
}

// 1 / distance to a power; a bone that the point lies on counts for everything. Sums of these stay finite.
inline double InverseDistancePower(uint32_t kind, double distance) {
  constexpr double kEverything = 1e280;  // bones close to a joint may reach 1e200
  if (distance <= 0) return kEverything;
  const int power = kind >= 2 && kind <= 6 ? 1 << (kind - 1) : 1;
  return std::min(1 / std::pow(distance, power), kEverything);
}

}  // namespace engine
