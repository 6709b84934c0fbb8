#include "engine/maps/projections/map_projection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "engine/maps/projections/reflection_projection.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr int32_t kCubeSides[] = {kCubeBack, kCubeFront, kCubeTop, kCubeBottom, kCubeRight, kCubeLeft};

MapLayerRec Layer(const Vec3& scale = {1, 1, 1}, const Vec3& offset = {}) {
  MapLayerRec layer;
  layer.scale = scale;
  layer.offset = offset;
  return layer;
}

Vec3 Projected(const MapLayerRec& layer, int32_t projection, Vec3 point) {
  TrtnProjectPoint(layer, projection, point);
  return point;
}

Vec3 Moved(const Vec3& point, const Vec3& direction, float distance) {
  return {point.x + direction.x * distance, point.y + direction.y * distance,
          point.z + direction.z * distance};
}

void ExpectNear(const Vec3& a, const Vec3& b, float tolerance, int32_t what) {
  EXPECT_NEAR(a.x, b.x, tolerance) << what;
  EXPECT_NEAR(a.y, b.y, tolerance) << what;
  EXPECT_NEAR(a.z, b.z, tolerance) << what;
}

bool IsFinite(const Vec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

Matrix3f Rotation() {
  Matrix3f rotation;
  SetMatrix3f(rotation, 0.36f, 0.48f, -0.8f, -0.8f, 0.6f, 0, 0.48f, 0.64f, 0.6f);
  return rotation;
}

Matrix3f Transposed(const Matrix3f& m) {
  Matrix3f transposed;
  for (int i = 0; i < 9; ++i) transposed[i / 3][i % 3] = m[i % 3][i / 3];
  return transposed;
}

TEST(MapProjection, KnownPoints) {
  frame = {};
  frame.camera.nearDistance = 2;
  const MapLayerRec layer = Layer({10, 100, 1000}, {1, 2, 3});
  const struct {
    int32_t projection;
    Vec3 point, expected;
  } cases[] = {
      {kPlanar, {1, 2, 3}, {11, 202, 3003}},
      {kCubic, {1, 2, 3}, {11, 202, 3003}},
      {kCubeFront, {1, 2, 3}, {11, 202, 3003}},
      {kCubeBack, {1, 2, 3}, {-9, 202, 3003}},
      {kCubeTop, {1, 2, 3}, {-9, 302, 2003}},
      {kCubeBottom, {1, 2, 3}, {11, 302, 2003}},
      {kCubeRight, {1, 2, 3}, {-29, 202, 1003}},
      {kCubeLeft, {1, 2, 3}, {31, 202, 1003}},
      {kCylindrical, {3, 2, 0}, {5 * kPi + 1, 202, 3003}},
      {kCylindrical, {0, 2, -3}, {1, 202, 3003}},
      {kSpherical, {-2, 0, 0}, {-5 * kPi + 1, 2, 2003}},
      {kSpherical, {0, 3, -4}, {1, 100 * std::asin(0.6f) + 2, 5003}},
      {kPerspective, {1, 2, 4}, {3.5f, 52, 4003}},
      {kScreen, {1, 2, 1}, {6, 102, 2003}},  // as if at the near distance
      {kSphericalDome, {1, 2, 3}, {1, 2, 3}},
  };
  for (const auto& test : cases)
    ExpectNear(Projected(layer, test.projection, test.point), test.expected, 1e-3f, test.projection);
}

// A step along the first tangent raises u alone, one along the second lowers v alone.
void ExpectTangents(const MapLayerRec& layer, int32_t projection, const Vec3& point) {
  constexpr float kStep = 1e-2f;
  const Matrix3f rotation = Rotation(), back = Transposed(rotation);
  Vec3 here = point;
  TangentFrame tangents;
  TrtnProjectFootprint(layer, projection, rotation, here, tangents);
  ExpectNear(here, Projected(layer, projection, point), 0, projection);

  const auto change = [&](const Vec3& tangent) {
    const Vec3 along = TurnVector(tangent, back);
    const Vec3 before = Projected(layer, projection, Moved(point, along, -kStep / 2));
    const Vec3 after = Projected(layer, projection, Moved(point, along, kStep / 2));
    return Vec3{(after.x - before.x) / kStep, (after.y - before.y) / kStep, (after.z - before.z) / kStep};
  };
  const Vec3 right = change(tangents.tangent), down = change(tangents.bitangent);
  EXPECT_GT(right.x, 0.1f) << projection;
  EXPECT_LT(down.y, -0.1f) << projection;
  ExpectNear({0, right.y, right.z}, {}, 2e-3f, projection);
  ExpectNear({down.x, 0, down.z}, {}, 2e-3f, projection);
}

TEST(MapProjection, TangentsFollowTheMap) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> coordinate(0.4f, 1);
  const auto draw = [&] { return random() & 1 ? coordinate(random) : -coordinate(random); };
  for (int i = 0; i < 50; ++i) {
    const Vec3 point = {draw(), draw(), draw()};
    const MapLayerRec layer = Layer({draw(), draw(), 1});
    for (const int32_t side : kCubeSides) ExpectTangents(layer, side, point);
    ExpectTangents(layer, kPlanar, point);
    ExpectTangents(layer, kCylindrical, point);
    ExpectTangents(Layer(), kSpherical, point);
  }
}

TEST(MapProjection, DisplacementPushesOutwards) {
  const MapLayerRec layer = Layer({10, 100, 1});
  const struct {
    int32_t projection;
    Vec3 expected, direction;
  } cases[] = {
      {kPlanar, {10, 200, 3}, {0, 0, -1}},      {kCubeBack, {10, 200, 3}, {0, 0, -1}},
      {kCubeFront, {-10, 200, 3}, {0, 0, 1}},   {kCubeTop, {10, 300, 2}, {0, 1, 0}},
      {kCubeBottom, {-10, 300, 2}, {0, -1, 0}}, {kCubeRight, {30, 200, 1}, {1, 0, 0}},
      {kCubeLeft, {-30, 200, 1}, {-1, 0, 0}},
  };
  const Matrix3f rotation = Rotation();
  for (const auto& test : cases) {
    Vec3 point = {1, 2, 3}, direction;
    TrtnProjectVertices(layer, test.projection, rotation, point, direction);
    ExpectNear(point, test.expected, 1e-4f, test.projection);
    ExpectNear(direction, TurnVector(test.direction, rotation), 1e-6f, test.projection);
  }
  for (const int32_t projection : {kCylindrical, kSpherical}) {
    const Vec3 start = {0.3f, -0.5f, 0.7f};
    Vec3 point = start, direction;
    TrtnProjectVertices(layer, projection, Matrix3f(), point, direction);
    const Vec3 pushed = Projected(layer, projection, Moved(start, direction, 2));
    ExpectNear(pushed, {point.x, point.y, point.z + 2}, 1e-4f, projection);
  }
}

TEST(MapProjection, PointsWithoutAnImageStayFinite) {
  frame = {};
  frame.camera.nearDistance = -1e99;  // of a parallel camera
  MapLayerRec layer = Layer({10, 10, 10});
  for (int32_t projection : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 249, 250, 251, 252, 253, 254, 999}) {
    for (const Vec3 start : {Vec3{0, 0, 0}, Vec3{1, 1, 0}, Vec3{0, 1e-23f, 0}, Vec3{0, 1, 0}}) {
      Vec3 point = start, direction;
      TangentFrame tangents;
      TrtnProjectFootprint(layer, projection, Matrix3f(), point, tangents);
      EXPECT_TRUE(IsFinite(point) && IsFinite(tangents.tangent) && IsFinite(tangents.bitangent))
          << projection;
      point = start;
      TrtnProjectVertices(layer, projection, Matrix3f(), point, direction);
      EXPECT_TRUE(IsFinite(point) && IsFinite(direction)) << projection;
    }
  }
  for (layer.projection = 0; layer.projection <= 9; ++layer.projection) {
    Vec3 point;
    int32_t face = kChooseCubeFace;
    TrtnProjectReflection(layer, face, point, {0, 0, 1}, point);
    TrtnCubeFaceCoords(layer, face, point);
    EXPECT_TRUE(IsFinite(point)) << layer.projection;
  }
}

}  // namespace
}  // namespace engine
