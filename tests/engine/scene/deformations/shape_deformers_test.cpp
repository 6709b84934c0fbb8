#include <gtest/gtest.h>

#include <cstdlib>
#include <numbers>

#include "engine/runtime/lattice_noise.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "tests/engine/scene/deformations/deformer_records.h"

namespace engine {
namespace {

constexpr double kHalfRoot = std::numbers::sqrt2 / 2;
constexpr double kRadius = 20 / std::numbers::pi;  // of a quarter circle as long as the region
const DeformationRegion kRegion{{0, 0, 0}, {10, 10, 10}, {}, {}};

DeformerHead Head(int kind, double amount, int axis = 0, const char* actsOn = "xyz") {
  const std::string_view letters = actsOn;
  const auto has = [&](char letter) { return letters.find(letter) != letters.npos; };
  return {uint16_t(kind), amount, uint8_t(axis), {has('x'), has('y'), has('z')}};
}

template <Number... T>
RecordBytes With(T... numbers) {
  return RecordBytes().Put(32, numbers...);
}

RecordBytes BoxOf(double size, double margin, bool on = true) {
  return RecordBytes()
      .Put(56, Point{size, size, size})
      .Put(80, Matrix4d())
      .Put(208, Matrix4d())
      .Put(336, margin, uint32_t(on ? 1 << 24 : 0));
}

RecordBytes Packets(double height, double gap) { return With(1u, height, 1.0, gap, 1.0, 0.5); }

TEST(ShapeDeformers, MovePointsAsWorkedOutByHand) {
  const uint8_t on = 1, off = 0;
  const struct {
    const char* name;
    DeformerHead head;
    RecordBytes record;
    Point point, expected;
  } cases[] = {
      {"scale", Head(0, 50), {}, {1, 2, 3}, {1.5, 3, 4.5}},
      {"scale one way", Head(0, 50, 0, "y"), {}, {1, 2, 3}, {1, 3, 3}},
      {"scale by nearly nothing", Head(0, 5e-8), {}, {1e9, 2, 3}, {1e9, 2, 3}},
      {"axis that is none", Head(2, 90, 3), {}, {1, 2, 3}, {1, 2, 3}},

      {"tilt x", Head(1, 90), {}, {10, 1, 2}, {0, 11, 12}},
      {"tilt y halfway", Head(1, 90, 1), {}, {1, 5, 2}, {6, 0, 7}},
      {"tilt z", Head(1, 90, 2), {}, {1, 2, 10}, {11, -8, 0}},
      {"tilt beyond the region", Head(1, 90, 2, "y"), {}, {1, 2, 13}, {1, -8, 3}},
      {"tilt at the low end", Head(1, 90, 2), {}, {1, 2, 0}, {1, 2, 0}},

      {"twist x", Head(2, 90), {}, {10, 1, 0}, {10, 0, 1}},
      {"twist y beyond", Head(2, 90, 1), {}, {1, 99, 0}, {0, 99, 1}},
      {"twist z halfway", Head(2, 90, 2), {}, {1, 0, 5}, {kHalfRoot, kHalfRoot, 5}},
      {"twist one way", Head(2, 90, 2, "x"), {}, {1, 0, 5}, {kHalfRoot, 0, 5}},
      {"twist at the low end", Head(2, 90, 2), {}, {1, 2, 0}, {1, 2, 0}},

      {"taper", Head(3, 100), With(off, off), {5, 2, 4}, {5, 3, 6}},
      {"taper, eased in", Head(3, 100), With(on, off), {5, 1, 1}, {5, 2 - kHalfRoot, 2 - kHalfRoot}},
      {"taper, eased out", Head(3, 100, 0, "xz"), With(off, on), {5, 1, 1}, {5, 1, 1 + kHalfRoot}},
      {"taper, eased", Head(3, 100, 1), With(on, on), {0, 2.5, 2}, {0, 2.5, 3 - kHalfRoot}},

      {"bend beyond", Head(4, 90, 0, "y"), With(off), {12, 0, 7}, {kRadius, kRadius + 2, 7}},
      {"bend twice", Head(4, 90), With(off), {12, 0, 0}, {kRadius, kRadius + 2, kRadius + 2}},
      {"bend x, led by y", Head(4, 90), With(off), {10, 1, 2}, {kRadius - 1, kRadius, kRadius}},
      {"bend y, led by z", Head(4, 90, 1), With(off), {1, 10, 2}, {kRadius, kRadius - 2, kRadius}},
      {"bend z, led by y", Head(4, 90, 2), With(off), {1, 2, 10}, {kRadius, kRadius, kRadius - 2}},
      {"bend below", Head(4, 90), With(off), {-1, 2, 3}, {-1, 2, 3}},
      {"bend both ways", Head(4, 180, 0, "y"), With(on), {-2, 0, 0}, {5 - kRadius / 2, kRadius / 2 + 2, 0}},

      {"bulge", Head(5, 100), With(off), {2.5, 1, 1}, {2.5, 1 + kHalfRoot, 1 + kHalfRoot}},
      {"bulge softly", Head(5, 100), With(on), {2.5, 2, 4}, {2.5, 3, 6}},
      {"bulge beyond", Head(5, 100), With(off), {11, 1, 1}, {11, 1, 1}},

      {"wave", Head(6, 3, 2), With(2.0, 0.0, uint16_t(0)), {0, 1, 7.5}, {-3, -2, 7.5}},
      {"shifted wave", Head(6, 3, 2, "x"), With(1.0, 90.0, uint16_t(0)), {0, 1, 0}, {3, 1, 0}},
      {"one-sided wave", Head(6, 3, 2), With(2.0, 0.0, uint16_t(1)), {0, 1, 7.5}, {3, 4, 7.5}},

      {"ring wave", Head(7, 100), With(int16_t(1)), {7, 6.25, 5}, {-3, 6.25, 5}},
      {"ring wave moved out", Head(7, 150), With(int16_t(1)), {7, 5, 11.25}, {17, 5, 11.25}},
      {"ring wave inside", Head(7, 150), With(int16_t(1)), {7, 5, 6}, {7, 5, 6}},
      {"ring wave backwards", Head(7, 100), With(int16_t(-1)), {7, 6.25, 5}, {7, 6.25, 5}},

      {"box warp", Head(8, 100, 0, "xz"), BoxOf(1, 0), {0.5, 1, 0}, {5, 1, 0}},
      {"box warp in the margin", Head(8, 100), BoxOf(2, 0.5), {2.25, 1, 1}, {6.75, 3, 3}},
      {"box warp without a margin", Head(8, 100), BoxOf(2, 0), {2.25, 1, 1}, {2.25, 1, 1}},
      {"box warp, off", Head(8, 100), BoxOf(2, 0, false), {1, 1, 1}, {1, 1, 1}},

      {"ripple", Head(12, 8.75), Packets(3, 0.5), {1, 5, 5}, {2.5, 5, 5}},
      {"ripple as high as the region", Head(12, 8.75), Packets(0, 0.5), {1, 5, 5}, {6, 5, 5}},
      {"ripple's gap", Head(12, 6.25), Packets(3, 0.5), {1, 5, 5}, {1, 5, 5}},
      {"ripple fading out", Head(12, 12.5), Packets(3, 0.5), {1, 8.75, 5}, {1.75, 8.75, 5}},
      {"ripple beyond its reach", Head(12, 13.75), Packets(3, 0.5), {1, 10, 5}, {1, 10, 5}},
      {"ripple yet to come", Head(12, 1), Packets(3, 0.5), {1, 8, 5}, {1, 8, 5}},
  };
  for (const auto& test : cases) {
    const Point moved = Deformed(MakeShapeDeformer(test.head, kRegion, test.record).get(), test.point);
    EXPECT_LT(Distance(moved, test.expected), 1e-5) << test.name << ": " << moved;
  }
}

TEST(ShapeDeformers, BendingKeepsTheLengthOfTheAxis) {
  const DeformationRegion region{{2, 2, 2}, {12, 12, 12}, {}, {}};
  for (int axis = 0; axis < 3; ++axis) {
    const auto along = kCoordinates[axis], across = kCoordinates[axis == 1 ? 2 : 1];
    const auto bend = MakeShapeDeformer(Head(4, 90, axis, axis == 1 ? "z" : "y"), region, RecordBytes());
    Point last;
    last.*along = 2;
    double length = 0;
    for (int i = 1; i <= 1000; ++i) {
      Point next;
      next.*along = 2 + i * 0.01;
      next = Deformed(bend.get(), next);
      length += Distance(last, next);
      last = next;
    }
    EXPECT_NEAR(length, 10, 1e-3);
    EXPECT_NEAR(last.*along, 2 + 6.3662, 1e-4);
    EXPECT_NEAR(last.*across, 6.3662, 1e-4);
  }
}

TEST(ShapeDeformers, TwistingKeepsDistancesFromTheAxis) {
  for (int axis = 0; axis < 3; ++axis) {
    const auto twist = MakeShapeDeformer(Head(2, -400, axis), kRegion, RecordBytes());
    for (double place = 0.5; place < 15; place += 0.5) {
      Point point{3, 4, 5}, onAxis;
      point.*kCoordinates[axis] = onAxis.*kCoordinates[axis] = place;
      const Point moved = Deformed(twist.get(), point);
      EXPECT_NEAR(Distance(moved, onAxis), Distance(point, onAxis), 1e-12);
      EXPECT_EQ(moved.*kCoordinates[axis], place);
    }
  }
}

TEST(ShapeDeformers, TheBoxWarpWorksInTheSpaceAroundTheRegion) {
  DeformationRegion region = kRegion;
  MatrixTranslate4d(region.outward, 100, 0, 0);
  MatrixTranslate4d(region.inward, -100, 0, 0);
  Matrix4d intoBox;
  MatrixTranslate4d(intoBox, -101, 0, 0);
  const auto warp = MakeShapeDeformer(Head(8, 100), region, BoxOf(2, 0).Put(208, intoBox));
  EXPECT_LT(Distance(Deformed(warp.get(), {2, 1, 1}), {5, 5, 5}), 1e-9);
}

class NoiseDeformer : public testing::Test {
 protected:
  NoiseDeformer() { InitLatticeNoise(std::malloc, nullptr); }
  ~NoiseDeformer() override { FreeLatticeNoise(std::free); }

  // Cells of unit size, and a lattice that lies shifted by (1, 2, 3).
  static double Height(uint32_t octaves, double exponent, const Point& point) {
    const auto record = With(10.0, octaves, exponent).Put(52, Point{1, 2, 3}).Put(76, Point{1, 1, 1});
    const Point moved = Deformed(MakeShapeDeformer(Head(13, 4, 1), kRegion, record).get(), point);
    EXPECT_EQ(moved.x, point.x);
    EXPECT_EQ(moved.z, point.z);
    return (moved.y - point.y) / 4;
  }
};

TEST_F(NoiseDeformer, SumsOctavesAcrossTheAxis) {
  const double coarse = (LatticeNoise(5.5 + 6, 9, 2.25 + 10) - 0.52) / 2;
  const double fine = (LatticeNoise(11 + 6, 9, 4.5 + 10) - 0.52) / 4;
  for (const double y : {-3.0, 0.0, 8.5}) {
    EXPECT_NEAR(Height(1, 1, {5.5, y, 2.25}), coarse, 1e-6);
    EXPECT_NEAR(Height(2, 1, {5.5, y, 2.25}), coarse + fine, 1e-6);
  }
  EXPECT_EQ(Height(0, -1, {5.5, 0, 2.25}), 0);
  EXPECT_NEAR(Height(UINT32_MAX, 1, {5.5, 0, 2.25}), Height(30, 1, {5.5, 0, 2.25}), 1e-6);
}

TEST_F(NoiseDeformer, AnExponentKeepsTheSign) {
  int hollows = 0;
  for (double x = 0; x < 10; x += 0.5) {
    const double plain = Height(1, 1, {x, 0, 0});
    EXPECT_NEAR(Height(1, 2, {x, 0, 0}), plain * std::fabs(plain), 1e-6);
    hollows += plain < 0;
  }
  EXPECT_GT(hollows, 0);
  EXPECT_LT(hollows, 20);
}

// Every kind, with what its record may hold and regions without a size.
TEST_F(NoiseDeformer, FlatRegionsGiveNumbers) {
  const Point corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}};
  const Point places[] = {{0, 0, 0}, {1, 1, 1}, {-1, 2, 0.5}, {0, 1e-9, 3}};
  const RecordBytes records[] = {RecordBytes(), With(3u, 1.0, 1.0, -1.0, 1.0, 0.5), With(1.0, 2u, -1.0),
                                 BoxOf(0, 1)};
  for (const int kind : {0, 1, 2, 3, 4, 5, 6, 7, 8, 12, 13}) {
    for (const Point& corner : corners) {
      for (const RecordBytes& record : records) {
        for (int axis = 0; axis < 3; ++axis) {
          const DeformationRegion region{{0, 0, 0}, corner, {}, {}};
          const auto deformer = MakeShapeDeformer(Head(kind, 60, axis), region, record);
          for (const Point& place : places) {
            const Point moved = Deformed(deformer.get(), place);
            ASSERT_TRUE(std::isfinite(moved.x + moved.y + moved.z)) << "kind " << kind << " axis " << axis;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace engine
