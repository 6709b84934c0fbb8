#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/shape_deformers.h"

namespace engine {

namespace {

// A box that may lie askew in the space around the region.
class WarpBox {
 public:
  WarpBox(const Point& minimum, const Point& maximum, double margin)
      : minimum(minimum), maximum(maximum), margin(margin) {
    for (const auto axis : kCoordinates) GiveThickness(this->minimum.*axis, this->maximum.*axis);
  }

  // 1 inside; from there it falls to 0 across a margin that is a share of half the box.
  double Weight(const Point& point) const {
    double weight = 1;
    for (const auto axis : kCoordinates) {
      const double outside = std::max(minimum.*axis - point.*axis, point.*axis - maximum.*axis);
      if (outside <= 0) continue;
      if (margin <= 0) return 0;
      weight = std::min(weight, 1 - outside / (margin * (maximum.*axis - minimum.*axis) / 2));
    }
    return std::max(weight, 0.0);
  }

  Point CarriedInto(const DeformationRegion& region, const Point& point) const {
    Point carried;
    for (const auto axis : kCoordinates) {
      const double share = (point.*axis - minimum.*axis) / (maximum.*axis - minimum.*axis);
      carried.*axis = region.minimum.*axis + share * (region.maximum.*axis - region.minimum.*axis);
    }
    return carried;
  }

 private:
  static void GiveThickness(double& low, double& high) {
    constexpr double kThinnest = 1e-5;
    if (high - low >= kThinnest) return;
    const double center = (low + high) / 2;
    low = center - kThinnest, high = center + kThinnest;
  }

  Point minimum, maximum;
  double margin;
};

}  // namespace

// Draws what lies in the box towards its place in the region. Both are compared in the enclosing space.
std::unique_ptr<Deformer> MakeBoxWarp(const DeformerHead& head, const DeformationRegion& region,
                                      const StoredRecord& record) {
  const bool on = record.Get<uint32_t>(344);
  if (!on || head.amount == 0) return nullptr;
  const WarpBox box(record.PointAt(32), record.PointAt(56), record.Get<double>(336));
  return MoveEachPoint([=, intoBox = record.MatrixAt(208)](Point& point) {
    TransformPoint4d(point.x, point.y, point.z, region.outward);
    Point inBox = point;
    TransformPoint4d(inBox.x, inBox.y, inBox.z, intoBox);
    const double share = head.amount / 100 * box.Weight(inBox);
    if (share != 0) {
      Point target = box.CarriedInto(region, inBox);
      TransformPoint4d(target.x, target.y, target.z, region.outward);
      for (int i = 0; i < 3; ++i) {
        const auto axis = kCoordinates[i];
        if (head.actsOn[i]) point.*axis += share * (target.*axis - point.*axis);
      }
    }
    TransformPoint4d(point.x, point.y, point.z, region.inward);
  });
}

}  // namespace engine
