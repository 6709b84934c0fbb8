#include <algorithm>

#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformers.h"

// Carries a region along a path of cubic segments. A lattice around the path takes what lies between the
// region's ends along its axis; what lies before or behind them follows the path's ends rigidly.
namespace engine {

namespace {

Point operator+(const Point& a, const Point& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Point operator-(const Point& a, const Point& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
Point operator*(const Point& a, double factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
Point operator/(const Point& a, const Point& b) { return {a.x / b.x, a.y / b.y, a.z / b.z}; }

constexpr size_t kMostSegments = 4;
constexpr size_t kMostLayers = 3 * kMostSegments + 1;

// Numbers of the coordinates along the path, upwards and sideways.
struct PathAxes {
  size_t along, up, side;
};
constexpr PathAxes kPathAxes[3] = {{0, 1, 2}, {1, 0, 2}, {2, 1, 0}};

// ---- The stored path ----

// Each end of a segment, its up point and the handles behind it and before the next end, 4 points in all; the
// last end has no handles behind it.
struct Path {
  size_t segments;
  Point points[4 * kMostSegments + 2] = {};
  bool squareToPath;  // the cross-sections at the handles; otherwise they stay square to the region

  const Point& End(size_t end) const { return points[4 * end]; }
  const Point& Up(size_t end) const { return points[4 * end + 1]; }
  const Point& HandleAfter(size_t end) const { return points[4 * end + 2]; }
  const Point& HandleBefore(size_t end) const { return points[4 * end - 1]; }
};

// Places in the region: 0 to 1 from its minimum to its maximum. A layer across the path has 2 × 2 points.
struct Lattice {
  Point layers[kMostLayers][2][2];  // [along][up][side]
};

// Where the two kinds keep their parts.
struct PathLayout {
  size_t segments;
  uint8_t pointOrder[6];  // a path of one segment may store its points in an order of its own
  bool squareToPath;
  size_t workSize, cache, scale, reference, lattice;
  size_t strides[3];  // of the lattice's points along, upwards and sideways
};

PathLayout SinglePathLayout(const DeformerHead& head, const StoredRecord& record) {
  constexpr size_t kStrides[3][3] = {{4, 2, 1}, {2, 8, 1}, {1, 4, 8}};
  const auto& strides = kStrides[head.axis];
  return {.segments = 1,
          .pointOrder = {0, 4, 1, 2, 3, 5},
          .squareToPath = record.Get<uint8_t>(184) != 0,
          .workSize = 576,
          .cache = 432,
          .scale = 384,
          .reference = 408,
          .lattice = 0,
          .strides = {strides[0], strides[1], strides[2]}};
}

PathLayout LongPathLayout(const StoredRecord& record) {
  const size_t segments = record.Get<uint8_t>(529);
  return {.segments = segments,
          .pointOrder = {0, 1, 2, 3, 4, 5},
          .squareToPath = (record.Get<uint8_t>(528) & 1) != 0,
          .workSize = 608 + (3 * segments + 1) * 4 * sizeof(Point),
          .cache = 0,
          .scale = 560,
          .reference = 584,
          .lattice = 608,
          .strides = {4, 2, 1}};
}

Path LoadPath(const PathLayout& layout, const StoredRecord& record, size_t offset) {
  Path path{.segments = layout.segments, .squareToPath = layout.squareToPath};
  for (size_t i = 0; i < 4 * layout.segments + 2; ++i) {
    const size_t place = i < 6 ? layout.pointOrder[i] : i;
    path.points[i] = record.PointAt(offset + place * sizeof(Point));
  }
  return path;
}

Lattice LoadLattice(const PathLayout& layout, const StoredRecord& work) {
  Lattice lattice;
  for (size_t layer = 0; layer <= 3 * layout.segments; ++layer) {
    for (size_t corner = 0; corner < 4; ++corner) {
      const size_t up = corner / 2, side = corner % 2;
      const size_t place = layer * layout.strides[0] + up * layout.strides[1] + side * layout.strides[2];
      lattice.layers[layer][up][side] = work.PointAt(layout.lattice + place * sizeof(Point));
    }
  }
  return lattice;
}

// ---- A new lattice ----

Point WithLength(Point vector, double length) { return PointSetLength(vector, length); }

class LatticeBuilder {
 public:
  LatticeBuilder(const Path& path, size_t axis, const Point& minimum, const Point& scale)
      : path(path), axis(axis), minimum(minimum), scale(scale) {}

  Lattice Build() {
    for (size_t end = 0; end <= path.segments; ++end) {
      BuildEnd(end);
      if (end > 0) BuildHandle(end, 3 * end - 1, path.HandleBefore(end));
      if (end < path.segments) BuildHandle(end, 3 * end + 1, path.HandleAfter(end));
    }
    return lattice;
  }

 private:
  void BuildEnd(size_t end) {
    const auto& axes = kPathAxes[axis];
    const auto half = [&](size_t index) { return std::fabs(scale.*kCoordinates[index]) / 2; };
    const Point center = path.End(end), up = path.Up(end) - center;
    const Point forward = end > 0 ? center - path.HandleBefore(end) : path.HandleAfter(end) - center;
    // Only from x are forwards, upwards and sideways a right-handed system.
    const double sideLength = axis == 0 ? half(axes.side) : -half(axes.side);
    const Point toSide = WithLength(Cross(forward, up), sideLength) / scale;
    const Point toUp = WithLength(up, half(axes.up)) / scale;
    const Point base = (center - minimum) / scale;
    auto& layer = lattice.layers[3 * end];
    layer[0][0] = base - toSide - toUp;
    layer[0][1] = base + toSide - toUp;
    layer[1][0] = base - toSide + toUp;
    layer[1][1] = base + toSide + toUp;
  }

  void BuildHandle(size_t end, size_t index, const Point& handle) {
    const auto& axes = kPathAxes[axis];
    const Point move = (handle - path.End(end)) / scale, base = (handle - minimum) / scale;
    for (size_t up = 0; up < 2; ++up) {
      for (size_t side = 0; side < 2; ++side) {
        Point& point = lattice.layers[index][up][side];
        if (path.squareToPath) {
          point = lattice.layers[3 * end][up][side] + move;
        } else {
          point = base;
          point.*kCoordinates[axes.up] += double(up) - 0.5;
          point.*kCoordinates[axes.side] += double(side) - 0.5;
        }
      }
    }
  }

  const Path& path;
  size_t axis;
  Point minimum, scale;
  Lattice lattice;
};

// ---- Beyond the path's ends ----

Point Turned(const Point& point, const Point& axis, double angle) {
  const double cosine = std::cos(angle);
  return point * cosine + Cross(axis, point) * std::sin(angle) +
         axis * (PointDot(axis, point) * (1 - cosine));
}

// Goes the given share of the way to the place that turning leads to.
Matrix4d PartialTurn(const Point& center, const Point& axis, double angle, double share) {
  Matrix4d turn;
  Point rest = center;
  for (int row = 0; row < 3; ++row) {
    Point unit;
    unit.*kCoordinates[row] = 1;
    const Point turned = unit + (Turned(unit, axis, angle) - unit) * share;
    turn[row][0] = turned.x, turn[row][1] = turned.y, turn[row][2] = turned.z;
    rest = rest - turned * (center.*kCoordinates[row]);
  }
  turn[3][0] = rest.x, turn[3][1] = rest.y, turn[3][2] = rest.z;
  return turn;
}

// Carries what surrounds `from` to an end of the path, and turns it with the path's direction and up vector.
Matrix4d CarryToEnd(const Point& from, const Point& end, const Point& tangent, const Point& up,
                    const PathAxes& axes, double share) {
  constexpr double kLeastSlope = 1e-4, kLeastAngle = 1e-5;
  const auto along = kCoordinates[axes.along], upwards = kCoordinates[axes.up];
  Matrix4d carry;
  const Point way = (end - from) * share;
  MatrixTranslate4d(carry, way.x, way.y, way.z);

  Point direction = tangent, restDirection, restUp;
  if (!PointNormalize(direction)) return carry;
  restDirection.*along = 1;
  restUp.*upwards = 1;
  const double slope = std::max(std::fabs(tangent.*upwards), std::fabs(tangent.*kCoordinates[axes.side]));
  if (slope > kLeastSlope || direction.*along < 0) {
    Point hinge = Cross(restDirection, direction);
    const double angle = std::atan2(PointLength(hinge), direction.*along);
    if (!PointNormalize(hinge)) hinge = restUp;  // straight back
    MatrixConcat4d(carry, PartialTurn(end, hinge, angle, share));
    restUp = Turned(restUp, hinge, angle);
  }
  const double roll = std::atan2(PointDot(direction, Cross(restUp, up)), PointDot(restUp, up));
  if (std::fabs(roll) > kLeastAngle) MatrixConcat4d(carry, PartialTurn(end, direction, roll, share));
  return carry;
}

// ---- Moving points ----

class PathDeformer : public Deformer {
 public:
  PathDeformer(const DeformerHead& head, const DeformationRegion& region, const Point& scale,
               const Point& reference, const Path& path, const Lattice& lattice)
      : axes(kPathAxes[head.axis]),
        along(kCoordinates[head.axis]),
        low(region.minimum.*along),
        high(region.maximum.*along),
        origin(region.minimum),
        scale(scale),
        degree(3 * path.segments),
        lattice(lattice) {
    for (size_t i = 1; i <= degree; ++i) binomials[i] = binomials[i - 1] * double(degree + 1 - i) / double(i);

    const double share = std::clamp(head.amount / 100, 0.0, 1.0);
    for (int i = 0; i < 3; ++i) shares.*kCoordinates[i] = head.actsOn[i] ? share : 0;

    const auto carry = [&](double place, size_t end, const Point& tangent) {
      Point from = reference;
      from.*along = place;
      return CarryToEnd(from, path.End(end), tangent, path.Up(end) - path.End(end), axes, share);
    };
    const size_t last = path.segments;
    beforeStart = carry(low, 0, path.HandleAfter(0) - path.End(0));
    behindEnd = carry(high, last, path.End(last) - path.HandleBefore(last));
  }

  void Apply(const DeformedPoints& deformed) override {
    for (Point& point : deformed.points) {
      const double place = point.*along;
      if (place < low) {
        TransformPoint4d(point.x, point.y, point.z, beforeStart);
      } else if (place > high) {
        TransformPoint4d(point.x, point.y, point.z, behindEnd);
      } else {
        MoveWithLattice(point);
      }
    }
  }

 private:
  void MoveWithLattice(Point& point) const {
    const Point place = (point - origin) / scale;
    const Point target = LatticePoint(place);
    for (const auto axis : kCoordinates) {
      const double moved = place.*axis + shares.*axis * (target.*axis - place.*axis);
      point.*axis = origin.*axis + scale.*axis * moved;
    }
  }

  // Bernstein polynomials of the lattice's degree along the path, and of degree 1 across it.
  Point LatticePoint(const Point& place) const {
    const double way = place.*kCoordinates[axes.along];
    const double up = place.*kCoordinates[axes.up], side = place.*kCoordinates[axes.side];
    const double corners[4] = {(1 - up) * (1 - side), (1 - up) * side, up * (1 - side), up * side};

    double restPowers[kMostLayers] = {1};
    for (size_t i = 1; i <= degree; ++i) restPowers[i] = restPowers[i - 1] * (1 - way);
    Point sum;
    double power = 1;
    for (size_t i = 0; i <= degree; ++i, power *= way) {
      const auto& layer = lattice.layers[i];
      const Point across = layer[0][0] * corners[0] + layer[0][1] * corners[1] + layer[1][0] * corners[2] +
                           layer[1][1] * corners[3];
      sum = sum + across * (binomials[i] * power * restPowers[degree - i]);
    }
    return sum;
  }

  PathAxes axes;
  double Point::*along;
  double low, high;
  Point origin, scale, shares;
  size_t degree;
  double binomials[kMostLayers] = {1};
  Lattice lattice;
  Matrix4d beforeStart, behindEnd;
};

}  // namespace

bool MakePathDeformer(const DeformerHead& head, const DeformationRegion& region, const StoredRecord& record,
                      const StoredRecord& work, std::unique_ptr<Deformer>& deformer) {
  deformer = nullptr;
  const bool hasWork = !work.bytes.empty();  // a block may leave it out, and then nothing moves
  if (head.axis > 2 || !hasWork) return true;
  const PathLayout layout = head.kind == 9 ? SinglePathLayout(head, record) : LongPathLayout(record);
  if (layout.segments < 1 || layout.segments > kMostSegments || work.bytes.size() < layout.workSize)
    return false;
  const bool moves = head.kind == 9 ? head.amount >= 1e-7 : head.amount > 0.0001;
  if (!moves) return true;

  Point scale = work.PointAt(layout.scale);
  for (const auto axis : kCoordinates) {
    if (scale.*axis == 0) scale.*axis = 1;
  }
  const Path path = LoadPath(layout, record, 32);
  const bool latticeIsCurrent = std::ranges::equal(path.points, LoadPath(layout, work, layout.cache).points);
  const Lattice lattice = latticeIsCurrent ? LoadLattice(layout, work)
                                           : LatticeBuilder(path, head.axis, region.minimum, scale).Build();
  deformer =
      std::make_unique<PathDeformer>(head, region, scale, work.PointAt(layout.reference), path, lattice);
  return true;
}

}  // namespace engine
