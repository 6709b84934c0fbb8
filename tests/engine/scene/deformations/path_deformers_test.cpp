#include <gtest/gtest.h>

#include "engine/runtime/vector_math.h"
#include "tests/engine/scene/deformations/deformer_records.h"

namespace engine {
namespace {

const DeformationRegion kRegion{{1, 2, 3}, {9, 8, 7}, {}, {}};
const Point kCenter{5, 5, 5}, kSize{8, 6, 4};

Point Carried(Point point, const Matrix4d& matrix) {
  TransformPoint4d(point.x, point.y, point.z, matrix);
  return point;
}

double Scatter(int number) { return std::sin(number * 12.9898) * 3; }  // -3 to 3

// A path in the order of the longer kind's record: for each end itself, its up point and the handles up to
// the next end.
struct TestPath {
  int kind, axis, segments;
  std::vector<Point> points;
  bool squareToPath = true;
  double amount = 100;
  bool actsOn[3] = {true, true, true};

  // Straight through the middle of the region.
  TestPath(int kind, int axis, int segments = 1) : kind(kind), axis(axis), segments(segments) {
    for (int i = 0; i <= segments; ++i) {
      const Point end = OnAxis(3 * i);
      Point up = end;
      up.*kCoordinates[axis == 1 ? 0 : 1] += 2;
      points.insert(points.end(), {end, up, OnAxis(3 * i + 1), OnAxis(3 * i + 2)});
    }
    points.resize(size_t(4 * segments + 2));
  }

  Point OnAxis(int step) const {
    const auto along = kCoordinates[axis];
    Point point = kCenter;
    point.*along = kRegion.minimum.*along + kSize.*along * step / (3 * segments);
    return point;
  }

  void Carry(const Matrix4d& matrix) {
    for (Point& point : points) point = Carried(point, matrix);
  }

  void PutPoints(RecordBytes& record, size_t offset) const {
    constexpr size_t kSingleOrder[] = {0, 4, 1, 2, 3, 5};
    for (size_t i = 0; i < points.size(); ++i) {
      record.Put(offset + 24 * (kind == 9 ? kSingleOrder[i] : i), points[i]);
    }
  }

  RecordBytes Record() const {
    RecordBytes record;
    PutPoints(record, 32);
    if (kind == 9) return record.Put(184, uint8_t(squareToPath ? 2 : 0));
    return record.Put(528, uint8_t(squareToPath ? 1 : 2), uint8_t(segments));
  }

  // With a lattice that is none yet.
  RecordBytes Work() const {
    const size_t scale = kind == 9 ? 384 : 560;
    RecordBytes work(kind == 9 ? 576 : 608 + 96 * size_t(3 * segments + 1));
    work.Put(scale, kSize).Put(scale + 24, kCenter);
    return work;
  }

  std::unique_ptr<Deformer> Make(const RecordBytes& work) const {
    const DeformerHead head{uint16_t(kind), amount, uint8_t(axis), {actsOn[0], actsOn[1], actsOn[2]}};
    std::unique_ptr<Deformer> deformer;
    EXPECT_TRUE(MakePathDeformer(head, kRegion, Record(), work, deformer));
    return deformer;
  }
};

std::vector<TestPath> StraightPaths() {
  std::vector<TestPath> paths;
  for (int axis = 0; axis < 3; ++axis) {
    paths.emplace_back(9, axis);
    for (int segments = 1; segments <= 4; ++segments) paths.emplace_back(10, axis, segments);
  }
  return paths;
}

Matrix4d Turn(int from, int to, double degrees) {
  const double angle = degrees * 3.14159265358979323846 / 180;
  Matrix4d turn;
  turn[from][from] = turn[to][to] = std::cos(angle);
  turn[from][to] = std::sin(angle);
  turn[to][from] = -std::sin(angle);
  return turn;
}

void ExpectCarried(const TestPath& path, const Matrix4d& matrix) {
  const auto deformer = path.Make(path.Work());
  for (int i = 0; i < 60; ++i) {  // inside the region, around it and beyond both ends
    const Point point{5 + 2 * Scatter(i), 5 + 2 * Scatter(i + 100), 5 + 2 * Scatter(i + 200)};
    const Point moved = Deformed(deformer.get(), point), expected = Carried(point, matrix);
    ASSERT_LT(Distance(moved, expected), 1e-9)
        << "kind " << path.kind << " axis " << path.axis << " segments " << path.segments << ": " << point
        << " to " << moved << ", not " << expected;
  }
}

TEST(PathDeformers, CarryAllRigidlyAlongStraightPaths) {
  Matrix4d askew = MatrixProduct(MatrixProduct(Turn(0, 1, 70), Turn(1, 2, -130)), Turn(0, 2, 25));
  MatrixTranslate4d(askew, 4, -5, 6);
  const Matrix4d motions[] = {{},
                              askew,
                              Turn(0, 1, 90),
                              Turn(1, 2, 90),
                              Turn(0, 2, 90),
                              Turn(0, 1, 180),
                              Turn(1, 2, 180),
                              Turn(0, 2, 180)};
  for (const TestPath& straight : StraightPaths()) {
    for (const Matrix4d& motion : motions) {
      TestPath path = straight;
      path.Carry(motion);
      ExpectCarried(path, motion);
    }
    TestPath upright = straight;
    upright.squareToPath = false;
    ExpectCarried(upright, {});
  }
}

// By repeated halfway points, which is how such curves are defined.
Point OnCurve(std::vector<Point> points, double way) {
  for (; points.size() > 1; points.pop_back()) {
    for (size_t i = 0; i + 1 < points.size(); ++i) {
      for (const auto axis : kCoordinates) points[i].*axis += way * (points[i + 1].*axis - points[i].*axis);
    }
  }
  return points[0];
}

TEST(PathDeformers, TheAxisFollowsTheCurve) {
  int number = 0;
  for (TestPath path : StraightPaths()) {
    for (Point& point : path.points) {
      for (const auto axis : kCoordinates) point.*axis += Scatter(++number);
    }
    std::vector<Point> curve;
    for (size_t i = 0; i < path.points.size(); ++i) {
      if (i % 4 != 1) curve.push_back(path.points[i]);
    }
    path.squareToPath = number % 2 == 0;
    const auto deformer = path.Make(path.Work());
    for (const double way : {0.0, 0.2, 0.5, 0.9, 1.0}) {
      Point point = kCenter;
      point.*kCoordinates[path.axis] =
          kRegion.minimum.*kCoordinates[path.axis] + way * kSize.*kCoordinates[path.axis];
      EXPECT_LT(Distance(Deformed(deformer.get(), point), OnCurve(curve, way)), 1e-9) << way;
    }
  }
}

TEST(PathDeformers, GoTheirShareOfTheWayWhereTheyAct) {
  Matrix4d aside;
  MatrixTranslate4d(aside, 4, 6, 8);
  for (TestPath path : StraightPaths()) {
    path.Carry(aside);
    const Point middle{4, 5, 6};
    const struct { double amount, share; } cases[] = {{25, 0.25}, {0.5, 0.005}, {150, 1}, {-20, 0}, {0, 0}};
    for (const auto& test : cases) {
      path.amount = test.amount;
      path.actsOn[1] = false;
      const Point moved = Deformed(path.Make(path.Work()).get(), middle);
      EXPECT_LT(Distance(moved, {4 + 4 * test.share, 5, 6 + 8 * test.share}), 1e-9) << test.amount;
    }
  }
}

TEST(PathDeformers, TurnPartOfTheWayBeyondTheEnds) {
  const Point start{1, 5, 5};
  Matrix4d toStart, back;
  MatrixTranslate4d(toStart, -start.x, -start.y, -start.z);
  MatrixTranslate4d(back, start.x, start.y, start.z);
  const struct {
    Matrix4d turn;
    Point offset, expected;  // from the start
  } cases[] = {
      {Turn(0, 1, 90), {-2, 0, 0}, {-1, -1, 0}},
      {Turn(1, 2, 90), {-2, 2, 0}, {-2, 1, 1}},
  };
  for (const auto& test : cases) {
    TestPath path(9, 0);
    path.amount = 50;
    path.Carry(MatrixProduct(MatrixProduct(toStart, test.turn), back));
    const Point moved = Deformed(path.Make(path.Work()).get(), Carried(test.offset, back));
    EXPECT_LT(Distance(moved, Carried(test.expected, back)), 1e-9) << moved;
  }
}

// The stored lattice turns and leans the region, which shows every point that is out of place.
TEST(PathDeformers, AStoredLatticeCountsWhileItsPathIsTheSame) {
  const auto leaning = [](double x, double y, double z) {
    return Point{0.1 + y, 0.2 + z + x / 2, 0.3 + 2 * x};
  };
  for (TestPath path : StraightPaths()) {
    RecordBytes work = path.Work();
    path.PutPoints(work, path.kind == 9 ? 432 : 0);
    const double layers = 3 * path.segments;
    size_t offset = path.kind == 9 ? 0 : 608;
    const auto put = [&](double x, double y, double z) {
      work.Put(offset, leaning(x, y, z));
      offset += 24;
    };
    if (path.kind == 9) {
      const auto count = [&](int axis) { return axis == path.axis ? 3 : 1; };
      for (int i = 0; i <= count(0); ++i) {
        for (int j = 0; j <= count(1); ++j) {
          for (int k = 0; k <= count(2); ++k)
            put(double(i) / count(0), double(j) / count(1), double(k) / count(2));
        }
      }
    } else {
      for (int layer = 0; layer <= layers; ++layer) {
        for (const double up : {0.0, 1.0}) {
          for (const double side : {0.0, 1.0}) {
            const double way = layer / layers;
            path.axis == 0 ? put(way, up, side) : path.axis == 1 ? put(up, way, side) : put(side, up, way);
          }
        }
      }
    }
    const Point place{0.25, 0.75, 0.375}, target = leaning(place.x, place.y, place.z);
    const Point point{1 + 8 * place.x, 2 + 6 * place.y, 3 + 4 * place.z};
    const Point expected{1 + 8 * target.x, 2 + 6 * target.y, 3 + 4 * target.z};
    EXPECT_LT(Distance(Deformed(path.Make(work).get(), point), expected), 1e-9)
        << "kind " << path.kind << " axis " << path.axis;

    Matrix4d aside;
    MatrixTranslate4d(aside, 0, 0, 1);
    path.Carry(aside);
    EXPECT_LT(Distance(Deformed(path.Make(work).get(), point), Carried(point, aside)), 1e-9);
  }
}

TEST(PathDeformers, RefuseRecordsThatCannotBe) {
  const DeformerHead single{9, 100, 0}, longer{10, 100, 0};
  std::unique_ptr<Deformer> deformer;
  const auto make = [&](const DeformerHead& head, int segments, size_t size) {
    const RecordBytes record = RecordBytes().Put(529, uint8_t(segments));
    return MakePathDeformer(head, kRegion, record, RecordBytes(size), deformer);
  };
  EXPECT_TRUE(make(single, 0, 576));
  EXPECT_FALSE(make(single, 0, 575));
  for (const int segments : {0, 5, 255}) EXPECT_FALSE(make(longer, segments, 100000)) << segments;
  for (int segments = 1; segments <= 4; ++segments) {
    const size_t size = 608 + 96 * size_t(3 * segments + 1);
    EXPECT_TRUE(make(longer, segments, size));
    const Point moved = Deformed(deformer.get(), {5, 5, 5});  // all of the path and its scale are 0
    EXPECT_TRUE(std::isfinite(moved.x + moved.y + moved.z));
    EXPECT_FALSE(make(longer, segments, size - 1));
  }
  EXPECT_TRUE(make(single, 0, 0));
  EXPECT_FALSE(deformer);
}

}  // namespace
}  // namespace engine
