#include "engine/surfaces/facet_sample.h"

#include <cmath>
#include <random>

#include "engine/runtime/vector_math.h"
#include "tests/engine/surfaces/facets_for_tests.h"

namespace engine {
namespace {

std::mt19937 random(1);
double Draw(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }

class FacetSampleTest : public SurfacesTest {
 protected:
  static bool SetUp(LooseFacet& facet, FacetSampleRec& facetSample) {
    facet.Project();
    return ClcsSetupFacetSample(facet.group, facet.facet, facetSample);
  }
};

Point Sum(const Point& a, double factorB, const Point& b, double factorC, const Point& c) {
  return {a.x + factorB * b.x + factorC * c.x, a.y + factorB * b.y + factorC * c.y,
          a.z + factorB * b.z + factorC * c.z};
}

// Goes from parameters to points by the definition of the patch, and back.
TEST_F(FacetSampleTest, FindsTheParametersOfEveryPointOfAFacet) {
  struct Shape {
    int corners;
    double x[4], y[4];
    bool isIrregular;  // corners move freely
  };
  const Shape shapes[] = {
      {3, {-2, 2, 0}, {-1, -2, 2}, true},         {4, {-1, 1, 1, -1}, {-1, -1, 1, 1}, false},
      {4, {-2, 2, 1, -1}, {-1, -1, 1, 1}, false}, {4, {-1, 1, 1, -1}, {-2, -1, 1, 2}, false},
      {4, {-2, 2, 2, -2}, {-2, -2, 2, 2}, true},
  };
  for (int i = 0; i < 2000; ++i) {
    const Shape& shape = shapes[i % 5];
    Point across{Draw(-1, 1), Draw(-1, 1), Draw(-1, 1)}, along{Draw(-1, 1), Draw(-1, 1), Draw(-1, 1)}, normal;
    PointCross(normal, across, along);
    if (PointLength(normal) < 0.1) continue;
    PointCross(along, normal, across);
    Normalize3d(across.x, across.y, across.z);
    Normalize3d(along.x, along.y, along.z);

    const double irregular = shape.isIrregular ? 0.8 : 0;
    Point corner[4];
    for (int k = 0; k < shape.corners; ++k) {
      corner[k] = Sum({0, 0, 10}, shape.x[k] + Draw(-1, 1) * irregular, across,
                      shape.y[k] + Draw(-1, 1) * irregular, along);
    }
    LooseFacet facet{corner[0], corner[1], corner[2], corner[3]};
    if (shape.corners == 3) {
      facet.facet.flags = 2;
      facet.facet.vertex[3] = nullptr;
    }
    FacetSampleRec facetSample;
    ASSERT_TRUE(SetUp(facet, facetSample));
    ASSERT_LT(PointDot(facetSample.normal, corner[0]), 0);

    double u = Draw(0, 1), v = Draw(0, 1);
    if (shape.corners == 3 && u + v > 1) u = 1 - u, v = 1 - v;
    const Point side1 = Sum(corner[1], -1, corner[0], 0, {});
    const Point side2 = Sum(corner[shape.corners == 3 ? 2 : 3], -1, corner[0], 0, {});
    Point point = Sum(corner[0], u, side1, v, side2);
    if (shape.corners == 4)
      point = Sum(point, u * v, Sum(corner[0], -1, corner[1], 0, {}), u * v,
                  Sum(corner[2], -1, corner[3], 0, {}));
    const SurfacePosition at = SurfacePositionOf(facetSample, point);
    ASSERT_NEAR(at.u, u, 1e-3) << i;
    ASSERT_NEAR(at.v, v, 1e-3) << i;
  }
}

TEST_F(FacetSampleTest, HalfOfAQuadrangleKeepsTheParametersOfTheWhole) {
  LooseFacet facet{{0, 0, 5}, {2, 0, 5}, {2, 2, 5}, {0, 2, 5}};
  facet.Project();
  facet.facet.flags = 2;
  FacetSampleRec facetSample;
  ASSERT_TRUE(ClcsSetupFacetSample(facet.group, facet.facet, facetSample));
  const SurfacePosition at = SurfacePositionOf(facetSample, {1.5, 0.5, 5});
  EXPECT_FLOAT_EQ(at.u, 0.75);
  EXPECT_FLOAT_EQ(at.v, 0.25);
}

TEST_F(FacetSampleTest, LinesRunFromTheirStartToTheirEnd) {
  for (const Point& end : {Point{2, 0, 5}, Point{-2, 2, 5}, Point{0, -1, 5}, Point{1, 1, 9}}) {
    LooseFacet line{{0, 0, 5}, end};
    FacetSampleRec facetSample;
    EXPECT_FALSE(SetUp(line, facetSample));
    EXPECT_EQ(facetSample.normal.z, 1);
    const SurfacePosition at = SurfacePositionOf(facetSample, Sum({0, 0, 5}, 0.75, end, -0.75, {0, 0, 5}));
    EXPECT_FLOAT_EQ(at.u, 0.75);
    EXPECT_EQ(at.v, 0);
  }
  LooseFacet nowhere{{0, 0, 5}, {0, 0, 5}}, point{{1, 2, 5}};
  for (LooseFacet* facet : {&nowhere, &point}) {
    FacetSampleRec facetSample;
    SetUp(*facet, facetSample);
    const SurfacePosition at = SurfacePositionOf(facetSample, {3, 4, 6});
    EXPECT_EQ(at.u, 0);
    EXPECT_EQ(at.v, 0);
  }
}

TEST_F(FacetSampleTest, StrokesTakeTheNormalsOfTheirVertices) {
  struct VertexWithNormal {
    VertexRec vertex;
    Vec3 normal;
  };
  struct Case {
    uint32_t corners, groupFlags, facetFlags;
    Vec3 normals[2];
    bool hasNormal;
    Point normal;
  };
  const uint32_t solid = kGroupPolylines | kGroupSolidLines;
  const Case cases[] = {
      {1, 0, 0, {{0, 0, 1}, {}}, true, {0, 0, -1}},
      {1, 0, 0, {{}, {}}, false, {0, 0, 1}},
      {2, 0, 0, {{0, 0, -2}, {0, 2, 0}}, true, {0, M_SQRT1_2, -M_SQRT1_2}},
      {2, 0, kFacetPlain, {{0, 0, -2}, {0, 2, 0}}, false, {0, 0, 1}},
      {2, kGroupPolylines, 0, {{0, 0, -2}, {}}, false, {0, 0, 1}},
      {2, solid, 0, {{0, 0, -2}, {}}, true, {0, 0, -1}},  // as the side of a tube
  };
  for (const Case& c : cases) {
    VertexWithNormal vertices[2] = {{{{0, 0, 5}}, c.normals[0]}, {{{3, 0, 5}}, c.normals[1]}};
    GroupRec group;
    group.flags = kGroupHasNormals | c.groupFlags;
    group.normalPlace = offsetof(VertexWithNormal, normal);
    FacetRec facet;
    facet.flags = (c.corners - 1) | c.facetFlags;
    for (int i = 0; i < 2; ++i) {
      Point& position = vertices[i].vertex.position;
      ClcsProjectPoint(position.x, position.y, position.z);
      facet.vertex[i] = &vertices[i].vertex;
    }
    FacetSampleRec facetSample;
    EXPECT_EQ(ClcsSetupFacetSample(group, facet, facetSample), c.hasNormal);
    EXPECT_NEAR(facetSample.normal.x, c.normal.x, 1e-6);
    EXPECT_NEAR(facetSample.normal.y, c.normal.y, 1e-6);
    EXPECT_NEAR(facetSample.normal.z, c.normal.z, 1e-6);
  }
}

TEST_F(FacetSampleTest, GradientsLeadToTheNeighboursOnTheTangentPlane) {
  ShadingSampleRec sample;
  sample.surfacePoint = {0.5, -0.25, 5};
  sample.normal = {0.6f, 0, -0.8f};
  sample.sampleX = 5;
  sample.sampleY = -2.5;
  sample.groupSampling = 4;
  ClcsSetupFacetGradients(sample);
  const auto expectNeighbor = [&](const Point& step, double column, double row) {
    const Point neighbor = Sum(sample.surfacePoint, -1, step, 0, {});
    EXPECT_NEAR(PointDot(step, PointFromVec3(sample.normal)), 0, 1e-5);
    EXPECT_NEAR(neighbor.x / neighbor.z * 50, column, 1e-4);
    EXPECT_NEAR(neighbor.y / neighbor.z * 50, row, 1e-4);
  };
  expectNeighbor(sample.footprintX, 9, -2.5);
  expectNeighbor(sample.footprintY, 5, 1.5);

  sample.normal = {1, 0, 0};
  sample.sampleX = -4;
  ClcsSetupFacetGradients(sample);
  EXPECT_EQ(sample.footprintX.x, 1);
  EXPECT_EQ(sample.footprintX.z, 0);
}

TEST_F(FacetSampleTest, MirroredGroupsAreRecognizedOnce) {
  GroupRec group;
  EXPECT_TRUE(ClcsIsFrontFacing(group));
  group.transform[0][0] = -1;
  EXPECT_TRUE(ClcsIsFrontFacing(group));
  group.flags = 0;
  EXPECT_FALSE(ClcsIsFrontFacing(group));
}

}  // namespace
}  // namespace engine
