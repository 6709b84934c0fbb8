#include "engine/surfaces/projection.h"

#include "tests/engine/surfaces/facets_for_tests.h"

namespace engine {
namespace {

using ProjectionTest = SurfacesTest;

void ExpectPoint(const Point& point, double x, double y, double z) {
  EXPECT_DOUBLE_EQ(point.x, x);
  EXPECT_DOUBLE_EQ(point.y, y);
  EXPECT_DOUBLE_EQ(point.z, z);
}

TEST_F(ProjectionTest, ProjectsForBothKindsOfCamera) {
  struct Case {
    bool perspective, hasOffset;
    Point seen, shown;
  };
  const Case cases[] = {
      {true, false, {1, 2, 4}, {12.5, 25, -0.25}},
      {true, true, {1, 2, 4}, {15.5, 54, -0.25}},
      {true, false, {1, -1, 0}, {50e10, -50e10, -1e10}},
      {true, false, {1, -1, 1e-20}, {50e10, -50e10, -1e10}},
      {false, false, {1, 2, 4}, {50, 100, 4}},
      {false, true, {1, 2, -4}, {53, 204, -4}},
  };
  for (const Case& c : cases) {
    Projection projection{.perspective = c.perspective, .hasOffsetOrAspect = c.hasOffset};
    SetScale(projection, 50);
    if (c.hasOffset)
      projection.aspect = 2, projection.inverseAspect = 0.5, projection.offsetX = 3, projection.offsetY = 4;
    frame.camera.projection = projection;

    Point point = c.seen;
    ClcsProjectPoint(point.x, point.y, point.z);
    ExpectPoint(point, c.shown.x, c.shown.y, c.shown.z);
    if (c.seen.z < 1 && c.perspective) continue;
    ClcsUnprojectPoint(point.x, point.y, point.z);
    ExpectPoint(point, c.seen.x, c.seen.y, c.seen.z);

    frame.camera.projection = Projection();
    frame.camera.motionProjection = projection;
    ClcsProjectPointAlt(point.x, point.y, point.z);
    ExpectPoint(point, c.shown.x, c.shown.y, c.shown.z);
  }
}

TEST_F(ProjectionTest, EdgesEndAtTheNearestPlane) {
  struct Case {
    double clipDistance;  // 0 for no clip plane
    bool clipSide;
    Point kept, clipped, crossing;
  };
  const Case cases[] = {
      {0, false, {0, 0, 3}, {4, 0, -1}, {2, 0, 1}},
      {2, false, {0, 0, 4}, {4, 0, 0}, {2, 0, 2}},  // the clip plane comes first
      {0.5, false, {0, 0, 3}, {4, 0, -1}, {2, 0, 1}},
      {2, true, {0, 0, 1}, {4, 0, 5}, {1, 0, 2}},  // beyond the plane is clipped, and both ends are in front
  };
  frame.camera.nearDistance = 1;
  for (const Case& c : cases) {
    frame.camera.hasClipPlane = c.clipDistance != 0;
    frame.camera.clipC = c.clipDistance;
    frame.camera.clipSide = c.clipSide;
    EXPECT_FALSE(IsPointClipped(c.kept));
    EXPECT_TRUE(IsPointClipped(c.clipped));
    Point crossing;
    ClcsClipEdgePoint(c.kept, c.clipped, crossing);
    ExpectPoint(crossing, c.crossing.x, c.crossing.y, c.crossing.z);
  }
}

}  // namespace
}  // namespace engine
