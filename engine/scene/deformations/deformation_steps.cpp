#include "engine/scene/deformations/deformation_steps.h"

#include <limits>
#include <utility>

namespace engine {
namespace {

class CarryStep : public DeformationStep {
 public:
  CarryStep(const Matrix4d& matrix, TestPoints testPoints) : matrix(matrix), testPoints(testPoints) {}

  void Apply(const DeformationBatch& batch) override {
    for (Point& point : batch.points) CarryPoint(point, matrix);
    for (Point& normal : batch.normals) CarryNormal(normal, matrix);
    if (testPoints == TestPoints::restart) std::ranges::copy(batch.points, batch.testPoints.begin());
    if (testPoints == TestPoints::follow) {
      for (Point& point : batch.testPoints) CarryPoint(point, matrix);
    }
  }

 private:
  const Matrix4d matrix;
  const TestPoints testPoints;
};

// ---- Deformers ----

// The region's box without the sides that don't count.
struct TestBox {
  Point least, most;

  TestBox(const DeformationRegion& region, uint32_t flags) {
    constexpr double kOpen = std::numeric_limits<double>::infinity();
    for (const auto axis : kCoordinates) {
      least.*axis = flags & 1 ? region.minimum.*axis : -kOpen;
      most.*axis = flags & 2 ? region.maximum.*axis : kOpen;
      flags >>= 2;
    }
  }
  bool Holds(const Point& point) const {
    return point.x >= least.x && point.x <= most.x && point.y >= least.y && point.y <= most.y &&
           point.z >= least.z && point.z <= most.z;
  }
};

// At right angles to the normal, which has a length.
Point TangentOf(const Point& normal) {
  const auto& [x, y, z] = normal;
  if (x != 0) return {-(y + z) / x, 1, 1};
  if (y != 0) return {1, -(z + x) / y, 1};
  return {1, 1, -(x + y) / z};
}

Point Moved(const Point& point, const Point& way) {
  return {point.x + way.x, point.y + way.y, point.z + way.z};
}

class DeformerStep : public DeformationStep {
 public:
  DeformerStep(std::unique_ptr<Deformer> deformer, const TestBox& box, double normalStep)
      : deformer(std::move(deformer)), box(box), normalStep(normalStep) {}

  void Apply(const DeformationBatch& batch) override {
    Gather(batch);
    if (places.empty()) return;
    points = undeformed;
    deformer->Apply({points, vertices});
    if (!batch.normals.empty()) TurnNormals(batch.normals);
    for (size_t i = 0; i < places.size(); ++i) batch.points[places[i]] = points[i];
  }

 private:
  void Gather(const DeformationBatch& batch) {
    places.clear(), vertices.clear(), undeformed.clear();
    for (size_t i = 0; i < batch.points.size(); ++i) {
      if (!box.Holds(batch.testPoints[i])) continue;
      places.push_back(i);
      vertices.push_back(batch.vertices[i]);
      undeformed.push_back(batch.points[i]);
    }
  }

  // The deformer moves two more points that lie beside each one in its surface.
  void TurnNormals(std::span<Point> normals) {
    beside = besideAcross = undeformed;
    for (size_t i = 0; i < places.size(); ++i) {
      const Point& normal = normals[places[i]];
      if (PointLength(normal) == 0) continue;
      Point tangent = TangentOf(normal), across;
      PointSetLength(tangent, normalStep);
      PointSetLength(PointCross(across, normal, tangent), normalStep);
      beside[i] = Moved(undeformed[i], tangent);
      besideAcross[i] = Moved(undeformed[i], across);
    }
    deformer->Apply({beside, vertices});
    deformer->Apply({besideAcross, vertices});
    for (size_t i = 0; i < places.size(); ++i) {
      Point& normal = normals[places[i]];
      const double length = PointLength(normal);
      PointSubtract(beside[i], beside[i], points[i]);
      PointSubtract(besideAcross[i], besideAcross[i], points[i]);
      PointSetLength(PointCross(normal, beside[i], besideAcross[i]), length);
    }
  }

  const std::unique_ptr<Deformer> deformer;
  const TestBox box;
  const double normalStep;
  // Of the points in the box. They keep their memory from batch to batch.
  std::vector<size_t> places;
  std::vector<int32_t> vertices;
  std::vector<Point> undeformed, points, beside, besideAcross;
};

}  // namespace

std::unique_ptr<DeformationStep> MakeCarryStep(const Matrix4d& matrix, TestPoints testPoints) {
  return std::make_unique<CarryStep>(matrix, testPoints);
}

std::unique_ptr<DeformationStep> MakeDeformerStep(std::unique_ptr<Deformer> deformer,
                                                  const DeformationRegion& region, uint32_t regionFlags,
                                                  double normalStep) {
  return std::make_unique<DeformerStep>(std::move(deformer), TestBox(region, regionFlags), normalStep);
}

}  // namespace engine
