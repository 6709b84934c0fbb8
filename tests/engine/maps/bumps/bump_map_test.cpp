#include <gtest/gtest.h>

#include <cmath>

#include "engine/maps/bumps/bump_frames.h"
#include "engine/maps/bumps/bump_layers.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/facet_scene.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

constexpr int kSize = 64;
constexpr float kHeightPerTexel = 1.0f / 128;

void ExpectNear(const Vec3& a, const Vec3& b, float tolerance = 2e-3f) {
  EXPECT_NEAR(a.x, b.x, tolerance);
  EXPECT_NEAR(a.y, b.y, tolerance);
  EXPECT_NEAR(a.z, b.z, tolerance);
}

Vec3 Unit(Vec3 v) {
  Vec3Normalize(v, 0);
  return v;
}

// Heights that grow with the column and the row.
auto Ramp(float perColumn, float perRow) {
  return [=](int x, int y) { return Grey(0.5f + (x - kSize / 2) * perColumn + (y - kSize / 2) * perRow); };
}

struct BumpedSample : MappedSample {
  template <class TexelAt>
  explicit BumpedSample(TexelAt texelAt) : MappedSample(kSize, kSize, texelAt) {
    layer.flags |= kLayerBumps;
    layer.target = kTargetHeight;
    layer.bumpStrength = 1;
    layer.offset = {kSize / 2, kSize / 2, 0};
  }
  Vec3 NormalAt(float x, float y) {
    sample.normal = sample.baseNormal;
    SampleAt({x, y, 1});
    return sample.normal;
  }
};

TEST(BumpMap, ARampTiltsThePlaneByItsSlope) {
  constexpr float kTexelsPerUnit = 8, kStrength = 3;
  constexpr float kSlope = kHeightPerTexel * kTexelsPerUnit * kStrength;
  for (const bool alongV : {false, true}) {
    BumpedSample bumped(alongV ? Ramp(0, kHeightPerTexel) : Ramp(kHeightPerTexel, 0));
    bumped.layer.scale = {kTexelsPerUnit, kTexelsPerUnit, 1};
    bumped.layer.bumpStrength = kStrength;
    // What rises to the right faces left, what rises upwards faces down.
    const Vec3 expected = Unit(alongV ? Vec3{0, kSlope, -1} : Vec3{-kSlope, 0, -1});
    for (const float x : {-2.5f, 0.1f, 3.0f}) {
      for (const float y : {-3.0f, 0.0f, 1.7f}) ExpectNear(bumped.NormalAt(x, y), expected);
    }
  }
}

// The camera's y may point down or up.
class AnyCamera : public testing::TestWithParam<float> {
 protected:
  AnyCamera() { frame.camera.projection.aspect = up == 1 ? -1 : 1; }
  ~AnyCamera() override { frame.camera = Camera(); }
  const float up = GetParam();
};
INSTANTIATE_TEST_SUITE_P(BumpMap, AnyCamera, testing::Values(-1.0f, 1.0f));

TEST_P(AnyCamera, SeesABrightSpotAsAHill) {
  BumpedSample bumped([](int x, int y) {
    const float distance = std::hypot(float(x - kSize / 2), float(y - kSize / 2));
    return Grey(std::max(0.0f, 1 - distance / 30));
  });
  bumped.axes[1][1] = up;
  bumped.layer.bumpStrength = 20;
  EXPECT_LT(bumped.NormalAt(-12, 0).x, -0.3f);
  EXPECT_GT(bumped.NormalAt(12, 0).x, 0.3f);
  EXPECT_GT(bumped.NormalAt(0, 12).y * up, 0.3f);
  EXPECT_LT(bumped.NormalAt(0, -12).y * up, -0.3f);
}

TEST(BumpMap, AnEvenMapLeavesTheNormal) {
  for (const uint32_t target : {kTargetHeight, kTargetMatte}) {
    BumpedSample bumped([](int, int) { return Grey(0.7f, 0.6f); });
    bumped.layer.target = target;
    bumped.layer.matteKind = 4;
    bumped.layer.baseAmount = 0.5f;
    bumped.layer.bumpStrength = 50;
    ExpectNear(bumped.NormalAt(0.3f, 0.6f), {0, 0, -1}, 1e-4f);
  }
}

// Whatever its scales mirror, a map shows hills alone or dents alone, on the side from which the surface is
// seen.
TEST(BumpMap, MirroredMapsAreHillsOrDents) {
  for (const int32_t projection : {kPlanar, kCylindrical, kSpherical, kCubic}) {
    for (int signs = 0; signs < 8; ++signs) {
      SCOPED_TRACE(testing::Message() << "projection " << projection << ", mirrored " << signs);
      const Vec3 scale{signs & 1 ? -1.0f : 1.0f, signs & 2 ? -1.0f : 1.0f, signs & 4 ? -1.0f : 1.0f};
      Vec3 normal[2];
      for (const int axis : {0, 1}) {
        BumpedSample bumped(axis == 0 ? Ramp(kHeightPerTexel, 0) : Ramp(0, kHeightPerTexel));
        bumped.layer.projection = projection;
        bumped.layer.scale = scale;
        bumped.layer.bumpStrength = 30;
        // Where spheres and cylinders have the axes of a plane.
        const bool isRound = projection == kCylindrical || projection == kSpherical;
        bumped.sample.normal = bumped.sample.baseNormal;
        bumped.SampleAt({0, 0, isRound ? -1.0f : 1.0f});
        normal[axis] = bumped.sample.normal;
        EXPECT_LT(normal[axis].z, -0.9f);
      }
      const float reliefX = -normal[0].x * scale.x, reliefY = normal[1].y * scale.y;
      const bool hasHills = (scale.y > 0) == (projection != kCubic || scale.z > 0);
      EXPECT_GT(hasHills ? reliefX : -reliefX, 0.1f);
      EXPECT_NEAR(reliefX, reliefY, 2e-3f);
    }
  }
}

TEST(BumpMap, ScalesOfNothingChangeNothing) {
  BumpedSample bumped(Ramp(kHeightPerTexel, kHeightPerTexel));
  const auto expectUnchanged = [&] {
    const Vec3 normal = bumped.NormalAt(0, 0);
    EXPECT_TRUE(normal.x == 0 && normal.y == 0 && normal.z == -1) << normal.x << ' ' << normal.y;
  };
  bumped.layer.scale = {0, 0, 0};
  expectUnchanged();
  bumped.layer.projection = kSpherical;
  expectUnchanged();
  bumped.layer.scale = {1, 1, 1};
  bumped.layer.projection = kPlanar;
  bumped.axes[0][0] = 0;  // no direction in which u grows
  expectUnchanged();
}

TEST(BumpMap, NeighborsAreBentAsTheSampleIs) {
  BumpedSample bumped(Ramp(kHeightPerTexel, 2 * kHeightPerTexel));
  bumped.layer.bumpStrength = 20;
  const Vec3 normal = bumped.NormalAt(0, 0);
  Vec3 neighbor{0, 0, -1};
  SampleBumpMap(bumped.sample, neighbor);
  ExpectNear(neighbor, normal);
}

// ---- Normal maps ----

struct NormalMap : BumpedSample {
  explicit NormalMap(const Color3& color) : BumpedSample([=](int, int) { return AlphaColor{1, color}; }) {
    layer.target = kTargetNormal;
  }
};

TEST_P(AnyCamera, SeesColorsAsDirections) {
  const float side = std::sqrt(0.5f);
  struct {
    Color3 color;
    float strength;
    Vec3 normal;
  } const cases[] = {
      {{0.5f, 0.5f, 1}, 1, {0, 0, -1}},
      {{1, 0.5f, 1}, 1, {side, 0, -side}},       // to the right
      {{0.5f, 1, 1}, 1, {0, up * side, -side}},  // up
      {{1, 0.5f, 1}, 0, {0, 0, -1}},
  };
  for (const auto& each : cases) {
    NormalMap map(each.color);
    map.axes[1][1] = up;
    map.layer.bumpStrength = each.strength;
    ExpectNear(map.NormalAt(0, 0), each.normal, 1e-4f);
  }
}

TEST(NormalMap, FadesWithItsAmountAndEndsWithTheMap) {
  NormalMap map({1, 0.5f, 0.5f});
  map.sample.mapResult = {1, {0, 1, 0}};  // whatever an earlier map left
  map.layer.baseAmount = 0.5f;
  ExpectNear(map.NormalAt(0, 0), {std::sqrt(0.5f), 0, -std::sqrt(0.5f)}, 1e-4f);
  ExpectNear(map.NormalAt(1000, 0), {0, 0, -1}, 0);
}

// ---- Texture coordinates ----

// A wall that faces the camera, seen askew, with texture coordinates that are turned against it.
class TexturedWall : public testing::Test {
 protected:
  static constexpr float kUnitsPerTexture = 4;

  TexturedWall() {
    group.mapFlags = kMapsTextureSpace | kMapsBump;
    group.normalPlace = sizeof(VertexRec);
    group.texturePlace = group.normalPlace + sizeof(Vec3);
    group.bumpPlace = group.texturePlace + sizeof(Vec3);
    group.vertices.stride = (group.bumpPlace + sizeof(Matrix3f) + 7) & ~7u;
    group.transform[3][0] = 3;
    group.inverseTransform = MatrixInvert4d(group.transform);
  }

  static Vec3 TextureAt(const Point& corner) {  // u grows upwards and v to the left, y points down
    return {float(-corner.y) / kUnitsPerTexture, float(-corner.x) / kUnitsPerTexture, 0};
  }

  void AddFacet(std::initializer_list<Point> corners) {
    const FacetRec& facet = scene.AddFacet(group, corners);
    for (size_t i = 0; i < corners.size(); ++i) {
      facet.vertex[i]->position = corners.begin()[i];  // not on the screen yet
      facet.vertex[i]->At<Vec3>(group.normalPlace) = {0, 0, -1};
      facet.vertex[i]->At<Vec3>(group.texturePlace) = TextureAt(corners.begin()[i]);
    }
  }

  test_support::FacetScene scene{64};
  GroupRec& group = scene.AddGroup(kGroupHasTextures | kGroupHasNormals);
};

TEST_F(TexturedWall, BumpsRunOnAcrossTheHalvesOfAQuadrangle) {
  const Point a{-1, -1, 5}, b{2, -1, 5}, c{2, 2, 5}, d{-1, 2, 5};
  AddFacet({a, b, c});
  AddFacet({a, c, d});
  AddFacet({d, c, b, a});  // the whole one, listed the other way round
  BuildBumpFrames(group);
  EXPECT_NEAR(group.bumpScale, kUnitsPerTexture, 1e-4f);

  BumpedSample bumped(Ramp(kHeightPerTexel, 0));
  bumped.sample.group = &group;
  bumped.layer.scale = {kSize, kSize, 1};
  bumped.layer.bumpStrength = 5;
  const float slope = kHeightPerTexel * kSize / kUnitsPerTexture * 5;
  ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
    bumped.axes = vertex.At<Matrix3f>(group.bumpPlace);
    ExpectNear(bumped.NormalAt(0.1f, 0.1f), Unit({0, slope, -1}));
    return true;
  });
}

TEST_F(TexturedWall, DisplacedFacetsRememberTheirPlane) {
  group.mapFlags = kMapsDisplace;
  group.facetBumpPlace = kPlainFacetSize;
  group.facets.stride = kPlainFacetSize + sizeof(FacetPlane);
  AddFacet({{0, 0, 5}, {0, 1, 5}, {1, 0, 5}});
  AddFacet({{0, 0, 5}, {1, 0, 5}, {0, 1, 5}});
  BuildBumpFrames(group);
  float side = -1;
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    const FacetPlane& plane = UndisplacedPlane(facet);
    ExpectNear(plane.normal, {0, 0, side}, 1e-6f);
    EXPECT_NEAR(plane.distance, -5 * side, 1e-5f);
    side = -side;
    return true;
  });
}

TEST_F(TexturedWall, CornersWithoutTextureGetTheObjectsAxes) {
  AddFacet({{0, 0, 5}, {1, 0, 5}, {0, 1, 5}});
  ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
    vertex.At<Vec3>(group.texturePlace) = {0.5f, 0.5f, 0};
    return true;
  });
  BuildBumpFrames(group);
  EXPECT_EQ(group.bumpScale, 1);
  ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
    EXPECT_EQ(vertex.At<Matrix3f>(group.bumpPlace), Matrix3f());
    return true;
  });
}

}  // namespace
}  // namespace engine
