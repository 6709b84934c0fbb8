#pragma once

#include <algorithm>
#include <memory>

#include "engine/scene/deformations/deformers.h"

// What the deformers share that shape a region by its box and a few numbers.
namespace engine {

// The region as seen along the deformer's axis.
struct DeformerAxis {
  // The two coordinates across the axis come in the order x, y, z.
  struct Across {
    double Point::*coordinate;
    bool moves;
    double width, center;
  };

  double Point::*along;
  Across across[2];
  double low, high, length;

  DeformerAxis(const DeformerHead& head, const DeformationRegion& region)
      : along(kCoordinates[head.axis]),
        across{AcrossAt(head, region, head.axis == 0 ? 1 : 0),
               AcrossAt(head, region, head.axis == 2 ? 1 : 2)},
        low(region.minimum.*along),
        high(region.maximum.*along),
        length(high - low) {}

  // From 0 at the low end to 1 at the high end and beyond it.
  double Way(double place) const { return place > high ? 1 : (place - low) / length; }

  // From the line through the region's centre.
  double Distance(const Point& point) const {
    const double first = point.*across[0].coordinate - across[0].center;
    const double second = point.*across[1].coordinate - across[1].center;
    return std::sqrt(first * first + second * second);
  }

  // Of the square as large as the region's cross-section.
  double CrossSectionSide() const { return std::sqrt(std::fabs(across[0].width * across[1].width)); }

 private:
  static Across AcrossAt(const DeformerHead& head, const DeformationRegion& region, int index) {
    const auto coordinate = kCoordinates[index];
    const double low = region.minimum.*coordinate, high = region.maximum.*coordinate;
    return {coordinate, head.actsOn[index], high - low, (low + high) / 2};
  }
};

template <class Move>
class PointwiseDeformer : public Deformer {
 public:
  explicit PointwiseDeformer(const Move& move) : move(move) {}
  void Apply(const DeformedPoints& deformed) override {
    for (Point& point : deformed.points) move(point);
  }

 private:
  const Move move;
};

// `move` changes a point in place.
template <class Move>
std::unique_ptr<Deformer> MoveEachPoint(const Move& move) {
  return std::make_unique<PointwiseDeformer<Move>>(move);
}

// Each gives null when it moves nothing.
std::unique_ptr<Deformer> MakeBoxWarp(const DeformerHead& head, const DeformationRegion& region,
                                      const StoredRecord& record);
std::unique_ptr<Deformer> MakeRipple(const DeformerHead& head, const DeformerAxis& axis,
                                     const StoredRecord& record);
std::unique_ptr<Deformer> MakeNoise(const DeformerHead& head, const DeformerAxis& axis,
                                    const StoredRecord& record);

}  // namespace engine
