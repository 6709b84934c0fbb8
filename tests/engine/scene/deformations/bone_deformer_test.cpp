#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformers.h"

namespace engine {
namespace {

enum BoneFlag : uint32_t { kOff = 1, kFallsOff = 2, kWeighsLength = 4, kBulges = 8 };

struct TestBone {
  uint32_t flags = 0;
  Matrix4d rest = {}, placed = {};  // the bone's own space to the skeleton's, before and after it moved
  double length = 0;
  double strength = 1;
  double inner = 0, outer = 0, width = 0;
  double bulge = 0;
  uint32_t falloffKind = 1;
  uint32_t byteList = 0;
};

Matrix4d Shifted(double x, double y, double z) {
  Matrix4d matrix;
  return MatrixTranslate4d(matrix, x, y, z);
}

Matrix4d TurnedAboutZ(double angle) {
  Matrix4d matrix;
  matrix[0][0] = matrix[1][1] = std::cos(angle);
  matrix[0][1] = std::sin(angle);
  matrix[1][0] = -matrix[0][1];
  return matrix;
}

void Store(std::vector<uint8_t>& bytes, size_t place, const Matrix4d& matrix) {
  for (int i = 0; i < 16; ++i) StoreBigEndian(&bytes[place + 8 * size_t(i)], matrix[i / 4][i % 4]);
}

class BoneDeformers : public testing::Test {
 protected:
  BoneDeformers() : record(544) {
    Store(record, 32, {});
    Store(record, 160, {});
  }

  bool Make(const std::vector<TestBone>& bones, size_t workSize = SIZE_MAX) {
    std::vector<uint8_t> work(432 * bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
      const TestBone& bone = bones[i];
      const auto store = [&](size_t place, auto value) { StoreBigEndian(&work[432 * i + place], value); };
      store(40, bone.width);
      Store(work, 432 * i + 48, MatrixInvert4d(bone.rest));
      Store(work, 432 * i + 176, bone.placed);
      store(304, bone.flags);
      store(308, bone.falloffKind);
      store(312, bone.length);
      store(320, bone.strength);
      store(328, bone.inner);
      store(336, bone.outer);
      store(344, bone.bulge);
      store(364, bone.byteList);
    }
    StoreBigEndian(&record[288], uint32_t(bones.size()));
    work.resize(std::min(work.size(), workSize));
    return MakeBoneDeformer({.kind = 11}, region, {record}, {work}, byteLists, deformer);
  }

  void SetBlend(uint32_t mode, uint32_t power = 1) {
    StoreBigEndian(&record[296], mode);
    StoreBigEndian(&record[300], power);
  }

  Point Moved(Point point, int32_t vertex = -1) {
    deformer->Apply({{&point, 1}, {&vertex, 1}});
    return point;
  }

  std::vector<uint8_t> record;
  DeformationRegion region;
  std::vector<VertexBytes> byteLists;
  std::unique_ptr<Deformer> deformer;
};

void ExpectAt(const Point& point, const Point& expected) {
  EXPECT_NEAR(point.x, expected.x, 1e-9);
  EXPECT_NEAR(point.y, expected.y, 1e-9);
  EXPECT_NEAR(point.z, expected.z, 1e-9);
}

constexpr uint32_t kByWeight = 2, kByWeightedDistance = 3, kByDistance = 0;

// A quarter turn about an elbow at (1, 2, 0), from whatever spaces the skeleton and the region lie in.
TEST_F(BoneDeformers, OneBoneCarriesItsPointsRigidly) {
  const Matrix4d outward = Shifted(3, -4, 5), intoSkeleton = TurnedAboutZ(0.7);
  region.outward = outward;
  region.inward = MatrixInvert4d(outward);
  Store(record, 32, intoSkeleton);
  Store(record, 160, MatrixInvert4d(intoSkeleton));
  const Matrix4d into = MatrixProduct(outward, intoSkeleton), back = MatrixInvert4d(into);

  const Matrix4d rest = Shifted(1, 2, 0);
  ASSERT_TRUE(Make({{.rest = rest, .placed = MatrixProduct(TurnedAboutZ(M_PI / 2), rest), .length = 3}}));
  for (const Point& offset : {Point{0, 0, 0}, {1, 0, 0}, {0, 1, 7}, {-5, 2, 1}}) {
    Point start{1 + offset.x, 2 + offset.y, offset.z}, end{1 - offset.y, 2 + offset.x, offset.z};
    TransformPoint4d(start.x, start.y, start.z, back);
    TransformPoint4d(end.x, end.y, end.z, back);
    ExpectAt(Moved(start), end);
  }
}

TEST_F(BoneDeformers, BonesShareAPoint) {
  const TestBone right{.placed = Shifted(12, 0, 0)}, up{.placed = Shifted(0, 12, 0)};
  const auto with = [](TestBone bone, auto change) { return change(bone), bone; };
  const auto strong = with(up, [](TestBone& bone) { bone.strength = 3; });
  const auto off = with(up, [](TestBone& bone) { bone.flags = kOff; });
  const auto beyond = with(up, [](TestBone& bone) { bone.flags = kFallsOff, bone.outer = 1; });
  const auto longer = with(up, [](TestBone& bone) { bone.flags = kWeighsLength, bone.length = 2; });
  // At rest this bone lies twice as far from (2, 0, 0) as the others.
  const auto farther =
      with(up, [](TestBone& bone) { bone.rest = Shifted(6, 0, 0), bone.placed = Shifted(6, 12, 0); });

  struct Case {
    const char* name;
    TestBone second;
    uint32_t mode, power;
    double share;  // of the second bone
  };
  const Case cases[] = {
      {"equal", up, kByWeight, 1, 0.5},
      {"stronger", strong, kByWeight, 1, 0.75},
      {"off", off, kByWeight, 1, 0},
      {"beyond its reach", beyond, kByWeight, 1, 0},
      {"longer", longer, kByWeight, 1, 2 / 3.0},
      {"farther, by weight", farther, kByWeight, 1, 0.5},
      {"farther", farther, kByDistance, 1, 1 / 3.0},
      {"farther, squared", farther, kByDistance, 2, 0.2},
      {"farther, to the 32nd", farther, kByDistance, 6, 1 / (1 + std::pow(2, 32))},
      {"stronger, by distance", strong, kByDistance, 2, 0.75},
      {"stronger, by weighted distance", strong, kByWeightedDistance, 2, 0.25},  // 3 / 3^2
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    SetBlend(c.mode, c.power);
    ASSERT_TRUE(Make({right, c.second}));
    ExpectAt(Moved({2, 0, 0}), {2 + 12 * (1 - c.share), 12 * c.share, 0});
  }
}

// Powers of tiny distances pass what a number can hold.
TEST_F(BoneDeformers, TheBoneThatAPointTouchesTakesIt) {
  SetBlend(kByDistance, 6);
  ASSERT_TRUE(Make({{.placed = Shifted(1, 0, 0)}, {.rest = Shifted(9, 0, 0), .placed = Shifted(9, 5, 0)}}));
  for (const double x : {0.0, 1e-200, 1e-12, 1e-3}) ExpectAt(Moved({x, 0, 0}), {x + 1, 0, 0});
}

TEST_F(BoneDeformers, InfluenceFallsFromTheInnerToTheOuterRadius) {
  struct Case {
    Point point;
    uint32_t kind;
    double way;
  };
  const Case cases[] = {
      {{1, 0, 0}, 1, 1},   {{2, 0, 0}, 1, 0.75}, {{2, 0, 0}, 2, 0.5625}, {{3, 0, 0}, 0, 0.5},
      {{0, 5.1, 0}, 1, 0}, {{0, 3, 7}, 1, 0.5},  // beside the bone, which reaches from z = 0 to 10
      {{3, 0, 14}, 1, 0},  {{0, 0, -3}, 1, 0.5},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    ASSERT_TRUE(Make({{.flags = kFallsOff,
                       .placed = Shifted(0, 0, 8),
                       .length = 10,
                       .inner = 1,
                       .outer = 5,
                       .width = 4,
                       .falloffKind = c.kind}}));
    ExpectAt(Moved(c.point), {c.point.x, c.point.y, c.point.z + 8 * c.way});
  }
}

TEST_F(BoneDeformers, BulgesPushPointsAwayFromTheBone) {
  const TestBone bulge{.flags = kBulges, .placed = Shifted(1, 0, 0), .length = 10, .bulge = 0.5};
  ASSERT_TRUE(Make({bulge}));
  ExpectAt(Moved({3, 4, 5}), {4, 6, 5});    // sideways only
  ExpectAt(Moved({1, 0, 5}), {1, 0, 5});    // on the bone
  ExpectAt(Moved({1, 0, 12}), {1, 0, 13});  // beyond its end
  ExpectAt(Moved({1, 0, -2}), {1, 0, -3});  // before its start
}

TEST_F(BoneDeformers, BytesSayHowMuchAVertexFeelsABone) {
  const uint8_t bytes[] = {0, 51, 255};
  byteLists = {{}, bytes};
  for (const uint32_t flags : {0u, uint32_t(kBulges)}) {
    ASSERT_TRUE(
        Make({{.flags = flags, .placed = Shifted(flags ? 0 : 10, 0, 0), .bulge = 10, .byteList = 2}}));
    ExpectAt(Moved({1, 0, 0}, 0), {1, 0, 0});
    ExpectAt(Moved({1, 0, 0}, 1), {3, 0, 0});
    ExpectAt(Moved({1, 0, 0}, 2), {11, 0, 0});
    ExpectAt(Moved({1, 0, 0}, -1), {11, 0, 0});
    ExpectAt(Moved({1, 0, 0}, 3), {11, 0, 0});  // the list ends before this vertex
  }
}

TEST_F(BoneDeformers, RefuseWorkThatCannotBe) {
  EXPECT_TRUE(Make({}));
  EXPECT_FALSE(deformer);
  EXPECT_TRUE(Make(std::vector<TestBone>(2), 864));
  EXPECT_FALSE(Make(std::vector<TestBone>(2), 863));
  byteLists.resize(1);
  EXPECT_TRUE(Make({{.byteList = 1}}));
  EXPECT_FALSE(Make({{.byteList = 2}}));
  EXPECT_FALSE(Make({{.byteList = UINT32_MAX}}));
  EXPECT_FALSE(deformer);
}

}  // namespace
}  // namespace engine
