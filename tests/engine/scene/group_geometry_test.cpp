#include "engine/scene/group_geometry.h"

#include <gtest/gtest.h>

#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/vector_math.h"
#include "tests/engine/scene/group_fixture.h"

namespace engine {
namespace {

class GroupGeometry : public GroupFixture {
 protected:
  ~GroupGeometry() override { gammaTables = {}; }

  FacetRec Corners(uint32_t count) {
    FacetRec facet;
    for (uint32_t i = 0; i < count; ++i) facet.vertex[i] = &Vertex(i);
    return facet;
  }
};

TEST_F(GroupGeometry, FacetsAreStoredWholeSplitOrAsOutlines) {
  constexpr auto kWhole = "0123", kHalves = "230(1), 012(3)", kPlainHalves = "230, 012";
  constexpr uint32_t kPluginWireframe = kGroupWireframe | kGroupPluginGeometry;
  const struct {
    uint32_t flags, vertexCount;
    QuadSplit split;
    bool rayTracer;
    double height;  // of the fourth vertex above the plane of the others
    std::string facets;
  } cases[] = {
      {0, 4, QuadSplit::none, false, 1, kWhole},
      {0, 4, QuadSplit::none, true, 2e-6, kHalves},
      {0, 4, QuadSplit::none, true, 5e-7, kWhole},
      {0, 4, QuadSplit::keepCorner, false, 0, kHalves},
      {0, 4, QuadSplit::plain, false, 0, kPlainHalves},
      {0, 4, QuadSplit(3), false, 0, kWhole},
      {kGroupSplitQuads, 4, QuadSplit::none, false, 0, kPlainHalves},
      {kGroupSplitQuads, 4, QuadSplit::keepCorner, false, 0, kPlainHalves},
      {kGroupSplitQuads, 3, QuadSplit::plain, false, 0, "012"},
      {kGroupWireframe, 4, QuadSplit::plain, false, 0, "01, 12, 23, 30"},
      {kGroupWireframe, 3, QuadSplit::none, false, 0, "01, 12, 20"},
      {kGroupWireframe, 1, QuadSplit::none, false, 0, "0"},
      {kPluginWireframe, 3, QuadSplit::none, false, 0, "012"},
  };
  group.lineWidth = 2.5f;
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    Clear();
    RrtnAddVertex(&group, 0, 0, 5);
    RrtnAddVertex(&group, 3, 0, 5);
    RrtnAddVertex(&group, 3, 3, 5);
    RrtnAddVertex(&group, 0, 3, 5 + test.height);
    group.flags = test.flags;
    frame.settings.rayTracing = test.rayTracer;
    frame.counters.bentFacets = 0;
    FacetRec facet = Corners(test.vertexCount);
    RrtnAddFacet(&group, facet, test.vertexCount, test.split);
    EXPECT_EQ(FacetText(&group), test.facets);
    EXPECT_EQ(frame.counters.bentFacets, test.facets.starts_with("230"));
    if (test.facets.starts_with("01,")) {
      EXPECT_EQ(ClcsFacetAt(&group, 0)->line.width[1], 2.5f);
    }
  }
}

// A flat quadrangle stays whole wherever it lies, in its object too, and however large it is; a bent one
// never does.
TEST_F(GroupGeometry, RoundedCornersLieInOnePlane) {
  frame.settings.rayTracing = true;
  for (const double size : {1e-4, 1.0, 500.0, 50'000.0}) {
    for (int turn = 0; turn < 200; ++turn) {
      const Point side{size * std::cos(turn), size * std::sin(turn), 0},
          up{size * -0.6 * std::sin(turn), size * 0.6 * std::cos(turn), size * 0.8};
      const double away = turn % 2 ? 300 * size : 0;  // from the object's origin
      group.transform = Matrix4d();
      MatrixTranslate4d(group.transform, -away, -away, 0);
      for (const double bend : {0.0, 0.01}) {
        Clear();
        group.flags = 0;
        for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
          const double off = x == 0 && y == 1 ? 1 + bend : 1;  // along an axis that no plane here holds
          RrtnAddVertex(&group, float(x * side.x + y * up.x + size + away) - away,
                        float(x * side.y + y * up.y + away) - away, float(x * side.z + y * up.z * off));
        }
        FacetRec facet = Corners(4);
        RrtnAddFacet(&group, facet, 4, QuadSplit::none);
        ASSERT_EQ(group.facets.count, bend == 0 ? 1u : 2u) << size << ", turn " << turn;
      }
    }
  }
}

// A bend of a millionth is one of rounding too, unless the quadrangle is hardly larger.
TEST_F(GroupGeometry, FineQuadranglesInMetresStayWhole) {
  frame.settings.rayTracing = true;
  const struct {
    double size, bend;
    uint32_t facets;
  } cases[] = {{0.001, 9e-7, 1}, {0.001, 2e-6, 2}, {0.0001, 9e-7, 2}};
  for (const auto& [size, bend, facets] : cases) {
    Clear();
    for (const auto& [x, y, z] : {Point{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, bend}}) {
      RrtnAddVertex(&group, x, y, z);
    }
    FacetRec facet = Corners(4);
    RrtnAddFacet(&group, facet, 4, QuadSplit::none);
    EXPECT_EQ(group.facets.count, facets) << size << ", " << bend;
  }
}

TEST_F(GroupGeometry, VerticesStartWithTheTextureOfTheirPlace) {
  group.flags = kGroupHasTextures;
  group.mapFlags = kMapsBump;
  VertexRec* vertex = RrtnAddVertex(&group, 1, 2, 3);
  ExpectNear(vertex->position, 1, 2, 3);
  ExpectNear(vertex->At<Vec3>(group.texturePlace), 1, 2, 3);
  EXPECT_EQ(vertex->At<Matrix3f>(group.bumpPlace), Matrix3f());
}

// ---- Streaks ----

TEST_F(GroupGeometry, MovingPointsBecomeStreaksOfTheSameLight) {
  constexpr float kHuge = 1e30f;
  const struct {
    Point now;
    Vec3 before;
    float lineWidth, streakFactor;
    ColorARGB color;
    float width;
    ColorARGB shown;
  } cases[] = {
      {{0, 0, 2}, {0, 0, 2}, 1, 4, {9, 255, 255, 255}, 4, {9, 255, 255, 255}},     // too much light: wider
      {{0, 0, 2}, {0, 12, 2}, 1, 1, {9, 200, 100, 40}, 1, {9, 50, 25, 10}},        // long: darker
      {{0, 0, 2}, {0, 0, 2}, 1, 10, {9, 51, 0, 51}, 2.828427f, {9, 255, 0, 255}},  // as bright as can be
                                                                                   // first
      {{0, 0, 2}, {0, 0, 2}, 1, 4, {9, 0, 0, 0}, 1, {9, 0, 0, 0}},
      {{0, 0, 2}, {0, 0, 2}, 0, 4, {9, 8, 8, 8}, 0, {9, 8, 8, 8}},
      {{0, 0, -1}, {0, 0, 0.5f}, 1, 4, {9, 8, 8, 8}, 1, {9, 8, 8, 8}},  // not in view
      // Half of the way lies before the near distance, so the streak ends at (4, 0, 1).
      {{0, 0, 2}, {8, 0, 0}, 1, 1.5f, {9, 200, 100, 40}, 1, {9, 100, 50, 20}},
      {{8, 0, 0}, {0, 0, 2}, 1, 1.5f, {9, 200, 100, 40}, 1, {9, 60, 30, 12}},
      // Factors that a damaged file may hold.
      {{0, 0, 2}, {0, 0, 2}, 1, -kHuge, {9, 8, 8, 8}, 1, {9, 0, 0, 0}},
      {{0, 0, 2}, {0, 0, 2}, 1, kHuge, {9, 1, 1, 1}, 2 * std::sqrt(kHuge / 255), {9, 255, 255, 255}},
  };
  frame.camera.nearDistance = 1;
  frame.camera.projection.scale = 2;  // the previous frame's stays 1
  group.flags = kGroupGeometricBlur | kGroupHasMotion | kGroupStreaks;
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    Clear();
    group.streakFactor = test.streakFactor;
    RrtnAddVertex(&group, test.now.x, test.now.y, test.now.z);
    Motion(0) = test.before;
    FacetRec facet = Corners(1);
    facet.color = test.color;
    facet.line.width[0] = facet.line.width[1] = test.lineWidth;
    uint32_t count = 1;
    RrtnMakeStreak(&group, facet, count);

    EXPECT_EQ(count, 2u);
    ExpectNear(facet.vertex[1]->position, test.before.x, test.before.y, test.before.z);
    EXPECT_TRUE(std::isnan(Motion(1).x));
    EXPECT_FLOAT_EQ(facet.line.width[0], test.width);
    EXPECT_FLOAT_EQ(facet.line.width[1], test.width);
    EXPECT_EQ(facet.color, test.shown)
        << int(facet.color.red) << ' ' << int(facet.color.green) << ' ' << int(facet.color.blue);
  }
}

TEST_F(GroupGeometry, FacetsWithoutAFirstSideBecomeStreaksOfTheLineWidth) {
  group.flags = kGroupGeometricBlur | kGroupHasMotion;
  group.lineWidth = 3;
  for (const double x : {0, 0, 1, 1}) RrtnAddVertex(&group, x, 0, 5);
  FacetRec quad = Corners(4);
  uint32_t count = 4;
  RrtnMakeStreak(&group, quad, count);
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(quad.line.width[0], 3);
  EXPECT_EQ(quad.line.width[1], 3);

  Vertex(1).position.y = 1;
  FacetRec triangle = Corners(3);
  count = 3;
  RrtnMakeStreak(&group, triangle, count);
  EXPECT_EQ(count, 3u);
  EXPECT_EQ(triangle.vertex[2], &Vertex(2));
}

TEST_F(GroupGeometry, StreaksAddUpLinearLight) {
  const double gamma = 2;
  gammaTables.mapGamma = true;
  for (int i = 0; i < 256; ++i) {
    gammaTables.mapDecode[i] = float(std::pow(i / 255.0, gamma));
    gammaTables.mapExpand[i] =
        std::max(uint32_t(std::lround(4080 * std::pow(i / 255.0, gamma))), uint32_t(i));
  }
  for (int i = 0; i <= 4096; ++i) {
    gammaTables.mapEncode[i] = uint32_t(std::lround(255 * std::pow(std::min(i / 4080.0, 1.0), 1 / gamma)));
  }
  const struct {
    float factor;
    int level, shown;
  } cases[] = {{0.25f, 200, 100}, {0, 200, 0}, {1e20f, 100, 255}, {1e20f, 1, 255}};
  group.flags = kGroupGeometricBlur | kGroupHasMotion | kGroupStreaks;
  for (const auto& test : cases) {
    Clear();
    group.streakFactor = test.factor;
    RrtnAddVertex(&group, 0, 0, 2);
    Motion(0) = {0, 0, 2};
    FacetRec facet = Corners(1);
    facet.color.green = uint8_t(test.level);
    facet.line.width[0] = facet.line.width[1] = 1;
    uint32_t count = 1;
    RrtnMakeStreak(&group, facet, count);
    EXPECT_EQ(facet.color.green, test.shown);
    EXPECT_EQ(facet.color.red, 0);
  }
}

// ---- Camera space ----

Matrix4d Turn(double angle) {
  Matrix4d matrix;
  matrix[0][0] = matrix[1][1] = std::cos(angle);
  matrix[0][1] = std::sin(angle);
  matrix[1][0] = -std::sin(angle);
  return matrix;
}

void SetTransforms(GroupRec& group, const Matrix4d& now, const Matrix4d& previous) {
  group.transform = now;
  group.inverseTransform = MatrixInvert4d(now);
  group.previousTransform = previous;
  group.inversePreviousTransform = MatrixInvert4d(previous);
  group.motionTransform = MatrixProduct(MatrixProduct(now, group.inversePreviousTransform), now);
}

TEST_F(GroupGeometry, NormalsStayUprightInCameraSpace) {
  Matrix4d transform = Turn(0.3);
  MatrixScale4d(transform, 1, 5, 0.5);
  MatrixTranslate4d(transform, 10, 20, 300);
  SetTransforms(group, transform, transform);
  group.flags = kGroupHasNormals;
  const Point corners[3] = {{0, 0, 0}, {1, 0, 1}, {0, 2, 1}};
  for (const Point& corner : corners) RrtnAddVertex(&group, corner.x, corner.y, corner.z);
  for (uint32_t i = 0; i < 3; ++i) Normal(i) = {-2, -1, 2};

  RrtnTransformVertices(&group);
  ExpectNear(Vertex(0).position, 10, 20, 300);
  ExpectNear(Vertex(1).position, 10 + std::cos(0.3), 20 + 5 * std::sin(0.3), 300.5);
  for (uint32_t i = 1; i < 3; ++i) {
    Point side;
    PointSubtract(side, Vertex(i).position, Vertex(0).position);
    EXPECT_NEAR(PointDot(side, PointFromVec3(Normal(i))), 0, 1e-5);
  }
}

TEST_F(GroupGeometry, MotionIsAShareOfTheWay) {
  frame.motionFactor = 0.5;
  const Matrix4d still = Turn(0), turned = Turn(0.2);
  Matrix4d moved;
  MatrixTranslate4d(moved, 4, 0, 6);
  // Vector blur follows the tangent of a turn, as long as half the chord; the other blur follows the chord.
  const double halfChord = std::sin(0.1);
  const struct {
    uint32_t flags;
    Matrix4d now, previous;
    Point motion;
  } cases[] = {
      {kGroupGeometricBlur, moved, still, {3, 0, 3}},
      {kGroupVectorBlur, moved, still, {3, 0, 3}},
      {kGroupGeometricBlur, still, turned, {(1 + std::cos(0.2)) / 2, std::sin(0.2) / 2, 0}},
      {kGroupVectorBlur, still, turned, {1, halfChord, 0}},
      {kGroupVectorBlur, still, still, {1, 0, 0}},
      {kGroupVectorBlur | kGroupPluginGeometry, still, moved, {5, 0, 6}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    Clear();
    group.flags = test.flags | kGroupHasMotion;
    SetTransforms(group, test.now, test.previous);
    RrtnAddVertex(&group, 1, 0, 0);
    RrtnTransformVertices(&group);
    ExpectNear(Motion(0), test.motion.x, test.motion.y, test.motion.z);

    // A plug-in gives both positions in camera space and must get the same motion.
    if (test.flags & kGroupPluginGeometry) continue;
    Point previous{1, 0, 0};
    TransformPoint4d(previous.x, previous.y, previous.z, test.previous);
    Vec3FromPoint(Motion(0), previous);
    RrtnSetMotionPosition(&group, &group, &Vertex(0));
    ExpectNear(Motion(0), test.motion.x, test.motion.y, test.motion.z);
  }
}

TEST_F(GroupGeometry, PluginVerticesStayWithoutDeformation) {
  GroupRec plugin;
  Matrix4d transform = Turn(1);
  MatrixScale4d(transform, 2, 3, 4);
  SetTransforms(plugin, transform, Turn(2));
  group.flags = kGroupHasNormals | kGroupHasMotion;
  RrtnAddVertex(&group, 1, 2, 30);
  Normal(0) = {1, 2, 3};
  Motion(0) = {4, 5, 6};
  GroupDeformations deformations(plugin);
  RrtnDeformViewSpacePoint(&plugin, deformations, &group, &Vertex(0));
  ExpectNear(Vertex(0).position, 1, 2, 30);
  ExpectNear(Normal(0), 1, 2, 3);
  ExpectNear(Motion(0), 4, 5, 6);
}

}  // namespace
}  // namespace engine
