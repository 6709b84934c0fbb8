#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformers.h"

// A decoded deformation block is a list of steps, which all points take one after the other.
namespace engine {

// Points of consecutive vertices, or of none. There may be no normals.
struct DeformationBatch {
  std::span<const int32_t> vertices;  // -1 for a point without one
  std::span<Point> points, normals;
  std::span<Point> testPoints;  // the same points as no deformer has moved them; regions look at these
};

class DeformationStep {
 public:
  virtual ~DeformationStep() = default;
  virtual void Apply(const DeformationBatch& batch) = 0;
};
using DeformationSteps = std::vector<std::unique_ptr<DeformationStep>>;

inline void CarryPoint(Point& point, const Matrix4d& matrix) {
  TransformPoint4d(point.x, point.y, point.z, matrix);
}
inline void CarryNormal(Point& normal, const Matrix4d& matrix) {
  const auto along = [&matrix, old = normal](int column) {
    return old.x * matrix[0][column] + old.y * matrix[1][column] + old.z * matrix[2][column];
  };
  normal = {along(0), along(1), along(2)};
}

// Into another space.
enum class TestPoints { restart, follow, stay };
std::unique_ptr<DeformationStep> MakeCarryStep(const Matrix4d& matrix, TestPoints testPoints);

// Each of the six flags keeps the deformer to one side of the region's box: lowest bit first, those are the
// least x, the greatest x, and the same for y and z. Normals are found from points that lie a step apart.
std::unique_ptr<DeformationStep> MakeDeformerStep(std::unique_ptr<Deformer> deformer,
                                                  const DeformationRegion& region, uint32_t regionFlags,
                                                  double normalStep);

// What the chunks of a skin say. Records name the lists by numbers from 1.
struct StoredSkin {
  uint32_t count = 0, type = 0;
  StoredRecord records;
  std::span<const StoredRecord> weightLists, byteLists;
};
// False when the records don't fit together. Unknown types and empty skins give null.
bool MakeSkinStep(const StoredSkin& skin, std::unique_ptr<DeformationStep>& step);

}  // namespace engine
