#include "engine/surfaces/surface_passes.h"

#include <cmath>
#include <random>
#include <vector>

#include "engine/plugins/flare_plugin.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/scene/scene_services.h"
#include "engine/surfaces/scan_conversion.h"
#include "tests/engine/surfaces/facets_for_tests.h"

namespace engine {
namespace {

std::mt19937 random(1);
double Draw(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }

using SurfacePasses = GroupSurfacesTest;

TEST_F(SurfacePasses, KeepWhatShowsAndCountTheRest) {
  const std::vector<Point> ahead = {{0, 0, 5}, {1, 0, 5}, {0, 1, 5}};
  const std::vector<Point> turned = {{0, 0, 5}, {0, 1, 5}, {1, 0, 5}};
  const std::vector<Point> behind = {{0, 0, -5}, {1, 0, -5}, {0, 1, -5}};
  const std::vector<Point> beside = {{-9, 0, 5}, {-8, 0, 5}, {-9, 1, 5}};
  const std::vector<Point> edgeOn = {{0, 0, 5}, {1, 1, 5}, {2, 2, 8}};
  const std::vector<Point> passing = {{-1, 1, -1}, {1, 1, -1}, {1, 1, 9}, {-1, 1, 9}};
  enum Fate { kDropped, kRemoved, kKept };
  struct Case {
    const std::vector<Point>& corners;
    SeenSides sides;
    Fate plain, withEdges, rayTraced;
    uint32_t purged, xyClipped, zClipped;
  };
  using enum SeenSides;
  const Case cases[] = {
      {ahead, both, kKept, kKept, kKept, 0, 0, 0},
      {ahead, facing, kDropped, kRemoved, kRemoved, 1, 0, 0},
      {ahead, averted, kKept, kKept, kKept, 0, 0, 0},
      {turned, facing, kKept, kKept, kKept, 0, 0, 0},
      {turned, averted, kDropped, kRemoved, kRemoved, 1, 0, 0},
      {behind, both, kDropped, kDropped, kRemoved, 1, 0, 0},
      {beside, both, kDropped, kRemoved, kRemoved, 0, 1, 0},
      {edgeOn, both, kDropped, kRemoved, kRemoved, 1, 0, 0},
      {passing, both, kKept, kKept, kKept, 0, 0, 1},
  };
  for (const Case& c : cases) {
    for (int variant = 0; variant < 3; ++variant) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << " variant " << variant);
      Begin(variant == 2);
      if (variant == 1) group.flags |= kGroupEdgeLines;
      group.seenSides = c.sides;
      Add(c.corners);
      RunPasses();
      const Fate expected = variant == 0 ? c.plain : variant == 1 ? c.withEdges : c.rayTraced;
      Fate fate = kDropped;
      if (group.facets.count) fate = ClcsFacetAt(&group, 0)->flags & kFacetRemoved ? kRemoved : kKept;
      EXPECT_EQ(fate, expected);
      EXPECT_EQ(frame.counters.purgedFacets, c.purged);
      EXPECT_EQ(frame.counters.xyClippedFacets, c.xyClipped);
      EXPECT_EQ(frame.counters.zClippedFacets, c.zClipped);
      EXPECT_EQ(frame.counters.elements, fate == kKept || (variant == 2 && fate == kRemoved));
      EXPECT_EQ(frame.counters.elements, frame.counters.triangles + frame.counters.quadrangles);
    }
  }
}

TEST_F(SurfacePasses, MoveTheFacetsThatStayTogether) {
  std::vector<double> places;
  for (int i = 0; i < 300; ++i) {
    const double x = i % 3 ? i * 0.01 : -90;
    Add({{x, 0, 5}, {x + 1, 0, 5}, {x, 1, 5}});
    if (i % 3) places.push_back(x);
  }
  RunPasses();
  ASSERT_EQ(group.facets.count, places.size());
  for (uint32_t i = 0; i < places.size(); ++i) {
    FacetRec* facet = ClcsFacetAt(&group, i);
    EXPECT_EQ(FacetOfRef(facet->self), facet);
    EXPECT_DOUBLE_EQ(facet->vertex[0]->position.x, places[i] * 10);
  }
  EXPECT_EQ(ClcsFacetAt(&group, 199),
            reinterpret_cast<FacetRec*>(group.facets.tail->Record(7, group.facets.stride)));
  EXPECT_EQ(group.facets.tail->next, nullptr);
}

TEST_F(SurfacePasses, FacetsKnowThePointsThatTheyShow) {
  for (bool perspective : {true, false}) {
    if (!perspective) UseOrthographicCamera();
    for (int i = 0; i < 50; ++i) {
      Begin(true);
      const std::vector<Point> corners = {{Draw(-1, 0), Draw(-1, 0), Draw(2, 9)},
                                          {Draw(0, 1), Draw(-1, 0), Draw(2, 9)},
                                          {Draw(0, 1), Draw(0, 1), Draw(2, 9)}};
      Add(corners);
      RunPasses();
      const FacetRec& facet = *ClcsFacetAt(&group, 0);
      if (facet.flags & kFacetRemoved) continue;
      const Point seen = ClcsProjectOnFacetPlane(facet, Draw(-9, 9), Draw(-9, 9));
      const Point normal{facet.plane[0], facet.plane[1], facet.plane[2]};
      EXPECT_NEAR(PointLength(normal), 1, 1e-12);
      EXPECT_NEAR((PointDot(normal, seen) + facet.plane[3]) / PointLength(seen), 0, 1e-9);
      for (int k = 0; k < 3; ++k) {
        EXPECT_NEAR(PointDot(normal, corners[k]) + facet.plane[3], 0, 1e-12);
        EXPECT_EQ(facet.vertex[k]->At<Point>(24).z, corners[k].z);
        EXPECT_LE(rayTracedBounds.minimum.z, corners[k].z);
      }
      EXPECT_LT(perspective ? PointDot(normal, corners[0]) : normal.z, 0);
    }
  }
}

TEST_F(SurfacePasses, FlatFacetsAreShadedOnce) {
  static int shaded;
  sceneServices.shadeFlat = [](GroupRec&, FacetRec&) { ++shaded; };
  for (uint32_t level = 0; level < 4; ++level) {
    shaded = 0;
    Begin(false);
    group.renderingLevel = level;
    Add({{0, 0, 5}, {1, 0, 5}, {0, 1, 5}});
    Add({{0, 0, -5}, {1, 0, -5}, {0, 1, -5}});
    RunPasses();
    EXPECT_EQ(shaded, level < 2);
  }
  sceneServices.shadeFlat = nullptr;
}

TEST_F(SurfacePasses, BoxesShowFromOutsideAndInside) {
  struct Case {
    Point center;
    double size;
    bool isVisible;
  };
  const Case cases[] = {
      {{0, 0, 5}, 1, true}, {{0, 0, -5}, 1, false}, {{9, 0, 5}, 1, false},
      {{4, 0, 5}, 1, true}, {{0, 0, 0}, 1, true},   {{-9, 0, 0}, 1, false},
  };
  for (const Case& c : cases) {
    std::fill_n(group.box, 3, float(-c.size)), std::fill_n(group.box + 3, 3, float(c.size));
    Matrix4d transform;
    MatrixTranslate4d(transform, c.center.x, c.center.y, c.center.z);
    EXPECT_EQ(ClcsGroupBoxVisible(&group, &transform), c.isVisible) << c.center.x << " " << c.center.z;
  }
}

// Widths of points and lines stand with the facets, in samples or in world units, or with the outline.
TEST_F(SurfacePasses, BoxesShowWhenTheirStrokesDo) {
  std::fill_n(group.box, 6, 0.f);  // a single point
  for (const double width : {0.5, 20.0}) {
    for (const int place : {0, 1, 2, 3}) {
      GroupRec points = group;
      const bool isInWorld = place == 3;
      const float size = float(isInWorld ? width / 10 : width);  // at a distance of 5
      points.lineWidth = place == 0 ? size : 0;
      points.flags |= place == 2 ? kGroupEdgeLines : isInWorld ? kGroupPolylines : 0u;
      points.outline.line[1].width = place == 2 ? size : 0;
      if (place == 1 || isInWorld) points.widestStroke = size;
      for (const double column : {0.0, 49.0, 60.0, -60.0, 120.0}) {
        Matrix4d transform;
        MatrixTranslate4d(transform, column / 10, 0, 5);
        EXPECT_EQ(ClcsGroupBoxVisible(&points, &transform), std::fabs(column) < 50 + width)
            << width << ' ' << place << ' ' << column;
      }
    }
  }
}

// Each sample in the outline of a cylinder shows one of its strips, however narrow they are.
TEST_F(SurfacePasses, ClosedBodiesHaveNoSlits) {
  constexpr int kStrips = 256;
  for (int view = 0; view < 400; ++view) {
    SCOPED_TRACE(view);
    Begin(false);
    const double turn = view % 20 * M_PI / kStrips / 10, x = view / 40 * 0.25 - 1.25;
    std::vector<VertexRec*> rings[2];
    for (int i = 0; i < kStrips; ++i) {
      const double angle = turn + 2 * M_PI * i / kStrips;
      for (const int ring : {0, 1})
        rings[ring].push_back(AddVertex({x + std::cos(angle), ring * 4 - 2.0, 5 + std::sin(angle)}));
    }
    for (size_t i = 0; i < kStrips; ++i) {
      const size_t next = (i + 1) % kStrips;
      Add({rings[0][i], rings[0][next], rings[1][next], rings[1][i]});
    }
    group.seenSides = view / 20 % 2 ? SeenSides::facing : SeenSides::averted;  // the near side, the far one
    RunPasses();

    int32_t shown[100] = {};  // in the middle row
    ForEachRecord<FacetRec>(group.facets, [&](const FacetRec& facet) {
      FacetScanRec scan;
      ClcsSetupScanFacet(facet, scan, &kView);
      ClcsSetupFacetSpans(facet, scan);
      int32_t first, last;
      for (int32_t row = std::max(facet.firstRow, kView.top); row <= 0; ++row) {
        if (!ClcsNextSpan(scan, row, first, last) || row < 0) continue;
        for (int32_t column = first; column <= last; ++column) ++shown[column - kView.left];
      }
      return true;
    });
    const int32_t* end = std::find_if(std::rbegin(shown), std::rend(shown), [](int n) { return n; }).base();
    const int32_t* begin = std::find_if(std::begin(shown), std::end(shown), [](int n) { return n; });
    EXPECT_GE(end - begin, 20);
    EXPECT_TRUE(std::all_of(begin, end, [](int n) { return n == 1; })) << testing::PrintToString(shown);
  }
}

// The signed volumes of the ray with the sides of a triangle agree when it passes.
bool StandsBefore(const std::vector<Point>& corners, const Point& light) {
  int sides = 0;
  for (int i = 0; i < 3; ++i) {
    Point across;
    sides += PointDot(PointCross(across, corners[i], corners[(i + 1) % 3]), light) > 0 ? 1 : -1;
  }
  if (std::abs(sides) != 3) return false;
  Point side1, side2, normal;
  PointSubtract(side1, corners[1], corners[0]);
  PointSubtract(side2, corners[2], corners[0]);
  PointCross(normal, side1, side2);
  const double share = PointDot(normal, corners[0]) / PointDot(normal, light);
  return share > 0 && share < 1;
}

TEST_F(SurfacePasses, HideTheFlaresOfLightsBehindFacets) {
  int hiddenLights = 0;
  for (int i = 0; i < 300; ++i) {
    Begin(i % 2);
    std::vector<LightRec> sources(40);
    std::vector<FlareRec> flares(sources.size());
    for (size_t k = 0; k < sources.size(); ++k) {
      sources[k].position = {Draw(-9, 9), Draw(-9, 9), Draw(1, 20)};
      sources[k].flags = kLightFlareHideable;
      sources[k].flare = &flares[k];
      flares[k].points = &sources[k].position;
      flares[k].pointCount = flares[k].seenCount = 1;
      flares[k].box = ScreenBox::Everything();
      sources[k].nextOfAll = k + 1 < sources.size() ? &sources[k + 1] : nullptr;
      sources[k].number = uint32_t(k);
    }
    lights.firstOfAll = sources.data();
    frame.counters.hideableFlares = uint32_t(sources.size());
    uint8_t excluded[5] = {0, 0x40};  // light 9
    group.excludedLights = excluded;

    std::vector<std::vector<Point>> triangles;
    const Point middle{Draw(-3, 3), Draw(-3, 3), Draw(2, 9)};
    for (int k = 0; k < 5; ++k) {
      std::vector<Point> corners;
      for (int n = 0; n < 3; ++n)
        corners.push_back({middle.x + Draw(-3, 3), middle.y + Draw(-3, 3), middle.z + Draw(-1, 1)});
      triangles.push_back(corners);
      Add(corners);
    }
    ClcsCheckFacets(&group);

    uint32_t visible = 0;
    for (const LightRec& light : sources) {
      bool isHidden = false;
      for (const std::vector<Point>& corners : triangles) isHidden |= StandsBefore(corners, light.position);
      isHidden &= light.number != 9;
      EXPECT_EQ((light.flags2 & kLightHidden) != 0, isHidden);
      EXPECT_EQ((light.flags & kLightFlareHideable) != 0, !isHidden);
      visible += !isHidden;
      hiddenLights += isHidden;
    }
    EXPECT_EQ(frame.counters.hideableFlares, visible);
  }
  EXPECT_GT(hiddenLights, 100);
}

}  // namespace
}  // namespace engine
