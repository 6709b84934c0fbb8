#include "engine/surfaces/scan_conversion.h"

#include <cmath>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "engine/runtime/vector_math.h"
#include "tests/engine/surfaces/facets_for_tests.h"

namespace engine {
namespace {

std::mt19937 random(1);
double Draw(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }

// How often the facets drawn into it cover each sample of the view.
struct Coverage {
  Rect view;
  std::vector<int> counts = std::vector<int>(size_t(view.width * view.height));

  int& At(int column, int row) { return counts[size_t((row - view.top) * view.width + column - view.left)]; }

  // The rows come from the facet itself, as the band renderer takes them.
  void Draw(const FacetRec& facet) {
    FacetScanRec scan;
    ClcsSetupScanFacet(facet, scan, &view);
    int32_t firstRow, lastRow, first, last;
    if (!ClcsFacetScanRows(scan, facet.flags, firstRow, lastRow)) return;
    ClcsSetupFacetSpans(facet, scan);
    for (int row = std::max(firstRow, view.top); row <= std::min(lastRow, view.bottom - 1); ++row) {
      if (!ClcsNextSpan(scan, row, first, last)) continue;
      ASSERT_LE(view.left, first);
      ASSERT_LT(last, view.right);
      for (int column = first; column <= last; ++column) ++At(column, row);
    }
  }
};

class ScanConversionTest : public SurfacesTest {
 protected:
  Coverage coverage{kView};
};

// Above 0 inside a convex polygon of either winding, measured as the distance to the nearest edge.
double DepthInside(const std::vector<Point>& corners, double x, double y) {
  double nearest = INFINITY, farthest = -INFINITY;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Point &a = corners[i], &b = corners[(i + 1) % corners.size()];
    const double distance =
        ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / std::hypot(b.x - a.x, b.y - a.y);
    nearest = std::min(nearest, distance);
    farthest = std::max(farthest, distance);
  }
  return std::max(nearest, -farthest);
}

// Corners on a circle make a convex polygon.
std::vector<Point> DrawPolygon(int count, double radius) {
  const double centerX = Draw(-30, 30), centerY = Draw(-30, 30), turn = Draw(0, 2 * M_PI);
  std::vector<Point> corners;
  for (int i = 0; i < count; ++i) {
    const double angle = turn + (i + Draw(0, 0.9)) * 2 * M_PI / count;
    corners.push_back({centerX + radius * std::cos(angle), centerY + radius * std::sin(angle), -0.5});
  }
  return corners;
}

TEST_F(ScanConversionTest, SpansCoverWhatLiesInsideThePolygon) {
  for (int i = 0; i < 300; ++i) {
    const std::vector<Point> corners = DrawPolygon(3 + i % 2, Draw(1, 60));
    LooseFacet facet{corners[0], corners[1], corners[2]};
    if (corners.size() == 4) {
      facet.vertices[3].position = corners[3];
      facet.facet.vertex[3] = &facet.vertices[3];
      facet.facet.flags = 3;
    }
    coverage = {kView};
    coverage.Draw(facet.facet);
    for (int row = kView.top; row < kView.bottom; ++row) {
      for (int column = kView.left; column < kView.right; ++column) {
        const double inside = DepthInside(corners, column, row);
        if (std::fabs(inside) > 1e-6) {
          ASSERT_EQ(coverage.At(column, row), inside > 0) << column << " " << row;
        }
      }
    }
  }
}

// A net of triangles with corners that often lie on rows, and edges that often meet samples exactly.
TEST_F(ScanConversionTest, NeighboursShareNoSampleAndLeaveNone) {
  constexpr int kCells = 6;
  Point net[kCells + 1][kCells + 1];
  for (int y = 0; y <= kCells; ++y) {
    for (int x = 0; x <= kCells; ++x) {
      const bool border = x % kCells == 0 || y % kCells == 0;
      const auto shift = [border] { return border ? 0 : std::round(Draw(-4, 4)) / 2; };
      net[y][x] = {x * 10 - 30.25 + shift(), y * 10 - 30 + shift(), -0.5};
    }
  }
  for (int y = 0; y < kCells; ++y) {
    for (int x = 0; x < kCells; ++x) {
      coverage.Draw(LooseFacet{net[y][x], net[y][x + 1], net[y + 1][x]}.facet);
      coverage.Draw(LooseFacet{net[y + 1][x], net[y][x + 1], net[y + 1][x + 1]}.facet);
    }
  }
  for (int row = kView.top; row < kView.bottom; ++row) {
    for (int column = kView.left; column < kView.right; ++column) {
      const bool inside = row > -30 && row <= 30 && column > -30.25 && column < 29.75;
      ASSERT_EQ(coverage.At(column, row), inside) << column << " " << row;
    }
  }
}

// What a ray through the sample meets, without any projection of corners. None near an edge.
std::optional<bool> IsSeen(const std::vector<Point>& corners, int column, int row) {
  Point side1, side2, normal;
  PointSubtract(side1, corners[1], corners[0]);
  PointSubtract(side2, corners[2], corners[1]);
  PointCross(normal, side1, side2);
  const Point ray{column / 50.0, row / 50.0, 1};
  const double distance = PointDot(normal, corners[0]) / PointDot(normal, ray);
  Point hit;
  PointScale(hit, ray, distance);

  // The facets of these tests are seen from above just as well.
  std::vector<Point> floor;
  for (const Point& corner : corners) floor.push_back({corner.x, corner.z, 0});
  const Camera& camera = frame.camera;
  double inside = std::min(DepthInside(floor, hit.x, hit.z), hit.z - camera.nearDistance);
  if (camera.hasClipPlane) {
    const double beyond = hit.z - (camera.clipA * hit.x + camera.clipB * hit.y + camera.clipC);
    inside = std::min(inside, camera.clipSide ? -beyond : beyond);
  }
  if (std::fabs(inside) < 1e-6 || !(std::fabs(distance) < 1e6)) return {};
  return inside > 0;
}

void ExpectSeen(Coverage& coverage, const std::vector<Point>& corners) {
  for (int row = coverage.view.top; row < coverage.view.bottom; ++row) {
    for (int column = coverage.view.left; column < coverage.view.right; ++column) {
      const std::optional<bool> seen = IsSeen(corners, column, row);
      if (seen) {
        ASSERT_EQ(coverage.At(column, row), *seen) << column << " " << row;
      }
    }
  }
}

TEST_F(ScanConversionTest, ShowsWhatLiesBetweenTheClippingPlanes) {
  frame.camera.nearDistance = 0.5;
  int clippedCounts[4] = {};
  for (int i = 0; i < 300; ++i) {
    frame.camera.hasClipPlane = i % 2;
    if (frame.camera.hasClipPlane) {
      frame.camera.nearDistance = -1e99;  // the clip plane alone cuts, in front of the eye
      frame.camera.clipA = Draw(-0.2, 0.2), frame.camera.clipC = Draw(1, 2);
    } else {
      frame.camera.nearDistance = 0.5;
    }
    // Floor tiles below the eye.
    std::vector<Point> corners;
    for (const Point& corner : DrawPolygon(4, 10))
      corners.push_back({corner.x / 10, 0.4 + corner.x / 100, corner.y / 10 + 1});
    LooseFacet facet{corners[0], corners[1], corners[2], corners[3]};
    uint32_t clipped = 0;
    for (const Point& corner : corners) clipped += IsPointClipped(corner);
    if (clipped == 4) continue;
    ++clippedCounts[clipped];
    facet.facet.flags |= clipped << kFacetClippedShift;
    facet.Project();
    coverage = {kView};
    coverage.Draw(facet.facet);
    ExpectSeen(coverage, corners);
    if (HasFatalFailure()) return;
  }
  for (int count : clippedCounts) EXPECT_GT(count, 5);
}

TEST_F(ScanConversionTest, KeepsTheMiddleOfAQuadrangleCutAtOppositeCorners) {
  frame.camera.nearDistance = 0.5;
  frame.camera.hasClipPlane = true;
  frame.camera.clipSide = true;
  frame.camera.clipC = 3;
  const std::vector<Point> corners = {{0, 1, -1}, {1.5, 1, 2}, {0, 1, 5}, {-1.5, 1, 2}};
  LooseFacet facet{corners[0], corners[1], corners[2], corners[3]};
  facet.facet.flags |= 2 << kFacetClippedShift;
  facet.Project();
  coverage.Draw(facet.facet);
  ExpectSeen(coverage, corners);
}

TEST_F(ScanConversionTest, PointsAndLinesHaveTheirWidth) {
  struct Case {
    std::vector<Point> corners;
    float width, endWidth;
    uint32_t flags;
    std::vector<Point> outline;
  };
  const Case cases[] = {
      {{{0.5, 0.5, 0}}, 3, 0, 0, {{-2.5, -2.5, 0}, {3.5, -2.5, 0}, {3.5, 3.5, 0}, {-2.5, 3.5, 0}}},
      // Drawn out beyond its ends by half its width there.
      {{{0.5, 0.5, 0}, {20.5, 0.5, 0}},
       2,
       4,
       0,
       {{-1.5, -1.5, 0}, {24.5, -3.5, 0}, {24.5, 4.5, 0}, {-1.5, 2.5, 0}}},
      {{{0.5, 0.5, 0}, {20.5, 0.5, 0}},
       2,
       2,
       kFacetOneSided,
       {{-1.5, 0.5, 0}, {22.5, 0.5, 0}, {22.5, -3.5, 0}, {-1.5, -3.5, 0}}},
      {{{0.5, 0.5, 0}, {0.505, 0.5, 0}},
       2,
       4,
       0,
       {{-2.5, -2.5, 0}, {3.505, -2.5, 0}, {3.505, 3.5, 0}, {-2.5, 3.5, 0}}},
  };
  for (const Case& c : cases) {
    LooseFacet facet{c.corners[0], c.corners.back()};
    facet.facet.flags = uint32_t(c.corners.size() - 1) | c.flags;
    facet.SetWidths(c.width, c.endWidth);
    coverage = {kView};
    coverage.Draw(facet.facet);
    for (int row = kView.top; row < kView.bottom; ++row) {
      for (int column = kView.left; column < kView.right; ++column)
        ASSERT_EQ(coverage.At(column, row), DepthInside(c.outline, column, row) > 0) << column << " " << row;
    }
  }
}

TEST_F(ScanConversionTest, WidthsInTheWorldShrinkWithTheDistance) {
  struct Case {
    bool perspective;
    Point start, end;
    float size, size2;
  };
  const Case cases[] = {
      {true, {0, 0, 2}, {1, 0, 5}, 25, 20},
      {false, {0, 0, 2}, {1, 0, 5}, 50, 100},
      {true, {0, 0, -3}, {0, 0, 5}, 100, 20},  // as wide as it is where it passes the near plane
  };
  for (const Case& c : cases) {
    frame.camera.nearDistance = 0.5;
    if (!c.perspective) UseOrthographicCamera();
    LooseFacet facet{c.start, c.end};
    facet.group.flags = kGroupPolylines;
    facet.SetWidths(1, 2);
    if (c.start.z < 0) facet.facet.flags |= 1 << kFacetClippedShift;
    facet.Project();
    FacetScanRec scan;
    ClcsSetupScanFacet(facet.facet, scan, nullptr);
    EXPECT_FLOAT_EQ(scan.size, c.size);
    EXPECT_FLOAT_EQ(scan.size2, c.size2);
    frame.camera.projection.perspective = true;
  }
}

TEST_F(ScanConversionTest, DepthPlanesPassThroughTheCorners) {
  const Point a{3, 4, -0.5}, b{20, 9, -0.25}, c{7, 30, -0.125};
  struct Case {
    std::vector<Point> corners;
    bool exists, facing;
  };
  const Case cases[] = {
      {{a}, true, false},
      {{a, b}, true, false},
      {{a, c}, true, false},
      {{a, b, c}, true, false},
      {{a, c, b}, true, true},
      {{a, b, b}, false, false},          // without area
      {{a, b, {3, 4, 7}}, false, false},  // edge-on
  };
  for (const Case& test : cases) {
    FacetScanRec scan;
    for (const Point& corner : test.corners) scan.corners[scan.cornerCount++] = &corner;
    FacetRec facet;
    bool facing = true;
    ASSERT_EQ(ClcsFacetDepthPlane(scan, facet.depthPlane, facing), test.exists);
    EXPECT_EQ(facing, test.facing);
    if (!test.exists) continue;
    for (const Point& corner : test.corners)
      EXPECT_NEAR(FacetDepthAt(facet, corner.x, corner.y), corner.z, 1e-12);
  }
}

TEST_F(ScanConversionTest, CoordinatesBeyondAllIntegersSaturate) {
  const double far = 1e30;
  coverage.Draw(LooseFacet{{-far, -far, -0.5}, {far, -far, -0.5}, {0, far, -0.5}}.facet);
  EXPECT_EQ(coverage.At(0, 0), 1);
  coverage.Draw(LooseFacet{{far, -10, -0.5}, {2 * far, -10, -0.5}, {far, 10, -0.5}}.facet);
  EXPECT_EQ(coverage.At(49, 0), 1);
  coverage.Draw(LooseFacet{{NAN, NAN, NAN}, {0, 10, -0.5}, {10, NAN, -0.5}}.facet);
}

}  // namespace
}  // namespace engine
