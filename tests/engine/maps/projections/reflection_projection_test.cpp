#include "engine/maps/projections/reflection_projection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

Vec3 Unit(Vec3 v) {
  Vec3Normalize(v, 0);
  return v;
}

// The normal of a mirror that shows at `point`, seen from the origin, what lies in this direction.
Vec3 MirrorNormal(const Vec3& point, const Vec3& direction) {
  const Vec3 sight = Unit(point);
  return Unit({direction.x - sight.x, direction.y - sight.y, direction.z - sight.z});
}

void ExpectNear(const Vec3& a, const Vec3& b) {
  EXPECT_NEAR(a.x, b.x, 1e-4f);
  EXPECT_NEAR(a.y, b.y, 1e-4f);
  EXPECT_NEAR(a.z, b.z, 1e-4f);
}

// A layer that lies askew in camera space, and its inverse.
struct AskewLayer {
  MapLayerRec layer;
  Matrix4f toCamera;

  explicit AskewLayer(int32_t projection) {
    layer.projection = projection;
    const float rows[3][3] = {{0.36f, -0.8f, 0.48f}, {0.48f, 0.6f, 0.64f}, {-0.8f, 0, 0.6f}};
    for (int i = 0; i < 9; ++i) layer.transform[i / 3][i % 3] = rows[i / 3][i % 3];
    toCamera = MatrixInvert4f(layer.transform);
  }
  Vec3 ToCamera(const Vec3& direction) const { return TransformPoint(direction, toCamera); }
};

class MirrorBall : public testing::Test {
 protected:
  float Draw(float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); }
  Vec3 DrawDirection() { return Unit({Draw(-1, 1), Draw(-1, 1), Draw(-1, 1)}); }

  std::mt19937 random{1};
  const Vec3 point = {1, -2, 7};
};

TEST_F(MirrorBall, ShowsTheDirectionThatTheMapHolds) {
  for (const int32_t projection : {kCylindrical, kSpherical, kSphericalDome, kAngularDome}) {
    AskewLayer askew(projection);
    askew.layer.offset.z = -2;  // no horizon
    for (int i = 0; i < 100; ++i) {
      const Vec3 direction = DrawDirection();
      Vec3 found = point;
      int32_t face = 3;
      ASSERT_TRUE(TrtnProjectReflection(askew.layer, face, found,
                                        MirrorNormal(point, askew.ToCamera(direction)), found));
      EXPECT_EQ(face, 0);
      const float height = projection == kCylindrical ? found.y : std::sin(found.y);
      const float level = std::sqrt(1 - height * height);
      ExpectNear({level * std::sin(found.x), height, -level * std::cos(found.x)}, direction);
    }
  }
}

// Each face of a cube map by the direction of its centre, and of its right and upper edge.
const struct {
  Vec3 center, right, up;
} kFaces[] = {
    {{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}}, {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}},
    {{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}},  {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
    {{0, 1, 0}, {1, 0, 0}, {0, 0, -1}},  {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}},
};

TEST_F(MirrorBall, FindsItsPlaceOnACube) {
  const AskewLayer askew(kCubic);
  for (int32_t expectedFace = 0; expectedFace < 6; ++expectedFace) {
    const auto& [center, right, up] = kFaces[expectedFace];
    for (int i = 0; i < 50; ++i) {
      const float u = Draw(-0.99f, 0.99f), v = Draw(-0.99f, 0.99f);
      const Vec3 direction = Unit({center.x + u * right.x + v * up.x, center.y + u * right.y + v * up.y,
                                   center.z + u * right.z + v * up.z});
      Vec3 found = point;
      int32_t face = kChooseCubeFace;
      ASSERT_TRUE(TrtnProjectReflection(askew.layer, face, found,
                                        MirrorNormal(point, askew.ToCamera(direction)), found));
      ASSERT_EQ(face, expectedFace);
      ExpectNear(found, direction);
      TrtnCubeFaceCoords(askew.layer, face, found);
      ExpectNear({found.x, found.y, 0}, {u, v, 0});
    }
  }
}

TEST_F(MirrorBall, MeetsAPlane) {
  AskewLayer askew(kPlanar);
  askew.layer.transform[3][2] = 3;  // the point is on the plane's positive side
  askew.toCamera = MatrixInvert4f(askew.layer.transform);
  for (int i = 0; i < 100; ++i) {
    const Vec3 onPlane = {Draw(-5, 5), Draw(-5, 5), 0};
    const Vec3 target = askew.ToCamera(onPlane);
    const Vec3 towards = Unit({target.x - point.x, target.y - point.y, target.z - point.z});
    for (const float side : {1.0f, -1.0f}) {
      const Vec3 normal = MirrorNormal(point, {side * towards.x, side * towards.y, side * towards.z});
      for (const uint32_t flags : {0u, uint32_t(kLayerNoDepthFade)}) {
        askew.layer.flags = flags;
        Vec3 found = point;
        int32_t face = 0;
        EXPECT_EQ(TrtnProjectReflection(askew.layer, face, found, normal, found), side > 0 || flags);
        EXPECT_NEAR(found.x, onPlane.x, 2e-3f);
        EXPECT_NEAR(found.y, onPlane.y, 2e-3f);
      }
    }
  }
}

TEST_F(MirrorBall, DomesEndAtTheirHorizon) {
  for (const int32_t projection : {kSphericalDome, kAngularDome, kCrossDome}) {
    AskewLayer askew(projection);
    askew.layer.offset.z = 0.2f;
    for (const float height : {0.1f, 0.3f}) {
      const Vec3 direction = Unit({1, height, 0});
      Vec3 found = point;
      int32_t face = kChooseCubeFace;
      const Vec3 normal = MirrorNormal(point, askew.ToCamera(direction));
      EXPECT_EQ(TrtnProjectReflection(askew.layer, face, found, normal, found), height > 0.2f);
      if (height > 0.2f) continue;
      ExpectNear(found, point);
      EXPECT_EQ(face, kChooseCubeFace);
    }
  }
}

}  // namespace
}  // namespace engine
