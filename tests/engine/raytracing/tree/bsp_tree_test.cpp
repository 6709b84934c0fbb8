#include "engine/raytracing/tree/bsp_tree.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "tests/support/ray_mesh.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

using test_support::RayMesh;
using test_support::RayScene;

struct TracedRay : RayContextRec {
  TracedRay() {
    kind = kReflectionRay;
    length = 1e9;
  }

  // The facet that it hits.
  FacetRec* Trace(const Point& from, const Point& towards) {
    origin = from;
    direction = towards;
    return RaytTraceNearest(*this) ? hit.facet : nullptr;
  }
};

FacetRec& AddSquare(GroupRec& group, double halfSide, double z) {
  const double a = halfSide;
  return RayScene::AddFacet(group, {{-a, -a, z}, {a, -a, z}, {a, a, z}, {-a, a, z}});
}

// ---- All facets, one by one ----

Point Sum(const Point& a, const Point& b, double share = 1) {
  return {a.x + share * b.x, a.y + share * b.y, a.z + share * b.z};
}

// By the plane of each facet.
FacetRec* NearestFacet(const std::vector<FacetRec*>& facets, const Point& origin, const Point& direction,
                       double& distance) {
  FacetRec* nearest = nullptr;
  distance = 1e9;
  for (FacetRec* facet : facets) {
    const Point normal{facet->plane[0], facet->plane[1], facet->plane[2]};
    const double t = -(PointDot(normal, origin) + facet->plane[3]) / PointDot(normal, direction);
    FacetPlace place;
    if (!(t > 1e-6 && t < distance) || !RaytPointInFacet(*facet, Sum(origin, direction, t), place)) continue;
    nearest = facet;
    distance = t;
  }
  return nearest;
}

TEST(BspTree, FindsTheNearestOfAllFacets) {
  struct Case {
    const char* name;
    int facetCount;
    double facetSize;
    double distance;  // of the scene from the origin
    double horizon;   // a wall around it all
  };
  for (const Case& test :
       {Case{"a facet", 1, 5, 0, 0}, Case{"one leaf", 8, 5, 0, 0}, Case{"two leaves", 9, 5, 0, 0},
        Case{"many facets", 3000, 1, 0, 0}, Case{"facets that no plane divides", 1500, 15, 0, 0},
        Case{"far away", 1000, 1, 1e5, 0}, Case{"small ones under a wide sky", 1000, 1, 0, 1e7}}) {
    SCOPED_TRACE(test.name);
    RayScene scene;
    std::mt19937 random(1);
    const auto place = [&](double size) {
      const auto part = [&] { return std::uniform_real_distribution(-size, size)(random); };
      return Point{part(), part(), part()};
    };
    const Point center{test.distance, 2 * test.distance, test.distance};
    GroupRec& group = scene.AddGroup();
    std::vector<FacetRec*> facets;
    for (int i = 0; i < test.facetCount; ++i) {
      const Point a = Sum(center, place(10)), side = place(test.facetSize), b = Sum(a, side),
                  d = Sum(a, place(test.facetSize));
      facets.push_back(i % 2 ? &scene.AddFacet(group, {a, b, d})
                             : &scene.AddFacet(group, {a, b, Sum(d, side, 0.8), d}));
    }
    if (const double h = test.horizon) {
      facets.push_back(&scene.AddFacet(group, {{-h, -h, h}, {h, -h, h}, {h, h, h}, {-h, h, h}}));
    }
    scene.Prepare();
    ASSERT_FALSE(errors.AbortFlag);

    TracedRay ray;
    int hits = 0;
    for (int i = 0; i < 2000; ++i) {
      const Point origin = Sum(center, place(12)),
                  corner = facets[size_t(i) % facets.size()]->vertex[i % 3]->InSpace(),
                  direction = i % 2 ? place(1) : Sum(corner, origin, -1);
      double distance;
      FacetRec* nearest = NearestFacet(facets, origin, direction, distance);
      ASSERT_EQ(ray.Trace(origin, direction), nearest) << i;
      if (!nearest) continue;
      ++hits;
      ASSERT_NEAR(ray.hit.distance, distance, 1e-12 * (1 + distance + test.distance));
      FacetPlace place;
      ASSERT_TRUE(RaytPointInFacet(*nearest, ray.hit.point, place));
      ASSERT_EQ(ray.hit.lastVertex, place.lastVertex);
      ASSERT_NEAR(ray.hit.u, place.u, 1e-8);
      ASSERT_NEAR(ray.hit.v, place.v, 1e-8);
    }
    EXPECT_GT(hits, 0);
  }
}

TEST(BspTree, AgreesWithAnotherTracer) {
#ifdef __SANITIZE_ADDRESS__
  constexpr uint32_t kRays = 20'000;
#else
  constexpr uint32_t kRays = 1'000'000;
#endif
  RayMesh mesh;
  mesh.scene.Prepare();
  mesh.BuildEmbree();
  ASSERT_FALSE(errors.AbortFlag);

  TracedRay ray;
  uint32_t hits = 0, differences = 0;  // where a ray passes an edge
  for (const RayMesh::Ray& way : RayMesh::RandomRays(kRays)) {
    const RTCRayHit expected = mesh.TraceEmbree(way);
    const bool isHit = expected.hit.geomID != RTC_INVALID_GEOMETRY_ID;
    const FacetRec* facet = ray.Trace(way.origin, way.direction);
    hits += isHit;
    if (facet != (isHit ? mesh.facets[expected.hit.primID] : nullptr)) {
      ++differences;
    } else if (isHit) {
      ASSERT_NEAR(ray.hit.distance, expected.ray.tfar, 1e-5 * (ray.hit.distance + 1));
    }
  }
  EXPECT_GT(hits, kRays / 4);
  EXPECT_LT(differences, kRays / 10'000);
}

TEST(BspTree, HasNoGapsBetweenFacetsOfABall) {
  RayMesh mesh;
  mesh.scene.Prepare();
  TracedRay ray;
  const Point center{0, 0, RayMesh::kCenter};
  for (const FacetRec* facet : mesh.facets) {
    const Point &a = facet->vertex[0]->InSpace(), &b = facet->vertex[1]->InSpace();
    for (const double share : {0.0, 0.3, 0.5}) {
      const Point onEdge{a.x + share * (b.x - a.x), a.y + share * (b.y - a.y), a.z + share * (b.z - a.z)};
      ASSERT_TRUE(ray.Trace(center, Sum(onEdge, center, -1)));
      ASSERT_NEAR(ray.hit.distance, 1, 1e-6);
    }
  }
}

TEST(BspTree, HasNoGapsBetweenFacetsOfAPlane) {
  constexpr int kSide = 32;
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < kSide; ++x) {
      const double left = x, right = x + 1, top = y, bottom = y + 1;
      scene.AddFacet(group, {{left, top, 5}, {right, top, 5}, {right, bottom, 5}, {left, bottom, 5}});
    }
  }
  scene.Prepare();
  TracedRay ray;
  for (double y = 0.25; y < kSide; y += 0.25) {
    for (double x = 0.25; x < kSide; x += 0.25) {
      ASSERT_TRUE(ray.Trace({x, y, 0}, {0, 0, 1}));
      ASSERT_LE(ray.hit.facet->vertex[0]->InSpace().x, x);
      ASSERT_GE(ray.hit.facet->vertex[2]->InSpace().y, y);
      ASSERT_TRUE(ray.Trace({16, 16, 0}, {x - 16, y - 16, 5}));
    }
  }
  EXPECT_FALSE(ray.Trace({1, 1, 5}, {1, 1, 0}));  // along the plane
  EXPECT_FALSE(ray.Trace({1, 1, 0}, {0, 0, -1}));
}

TEST(BspTree, EndsWhateverTheNumbers) {
  constexpr double kStrange[] = {0, 1, 1e31, 4e38, -1e39, 1e300, INFINITY, -INFINITY, NAN};
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  std::mt19937 random(1);
  const auto any = [&] { return kStrange[random() % std::size(kStrange)]; };
  for (int i = 0; i < 100; ++i) AddSquare(group, 1, 1 + i % 50);
  for (int i = 0; i < 20; ++i) scene.AddFacet(group, {{any(), any(), any()}, {any(), 0, 1}, {0, any(), 1}});
  for (const bool isStrange : {true, false}) {
    if (!isStrange) rayTracedBounds = {{-1, -1, 1}, {1, 1, 50}};
    scene.Prepare();
    ASSERT_FALSE(errors.AbortFlag);
    for (int i = 0; i < 5000; ++i) TracedRay().Trace({any(), any(), any()}, {any(), any(), any()});
    EXPECT_FALSE(TracedRay().Trace({NAN, NAN, NAN}, {0, 0, 1}));
  }
  EXPECT_TRUE(TracedRay().Trace({0.1, 0.2, 0}, {0, 0, 1}));
}

// What waits while a ray walks the tree has a place for each part beside its way down.
TEST(BspTree, LeadsToEachNodeOnceAndNotTooDeep) {
  const auto check = [] {
    std::vector<int> visits(bsp.nodeCount);
    const auto visit = [&](auto& self, uint32_t place, uint32_t depth) -> void {
      ASSERT_LE(depth, kBspDepth);
      ASSERT_EQ(++visits[place], 1);
      for (const BspLink link : bsp.nodes[place].links) {
        if (!link.IsLeaf()) self(self, link.Place(), depth + 1);
      }
    };
    visit(visit, 0, 1);
    EXPECT_EQ(std::ranges::count(visits, 1), int64_t{bsp.nodeCount});
  };
  for (const int count : {1, 9, 5000}) {  // smaller and smaller things around one place
    RayScene scene;
    GroupRec& group = scene.AddGroup();
    for (int i = 0; i < count; ++i) AddSquare(group, std::exp2(-i % 900), 1 + std::exp2(-i % 900));
    scene.Prepare();
    check();
  }
}

// A thing that is small beside the scene still has cells of its own when there is little memory.
TEST(BspTree, DividesWhatStandsOnAWideGroundOrFails) {
  constexpr int kCount = 20'000;
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  std::mt19937 random(1);
  const auto part = [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
  for (int i = 0; i < kCount; ++i) {
    const Point a{part(), part(), part()};
    scene.AddFacet(group,
                   {a, Sum(a, {part(), part(), part()}, 0.01), Sum(a, {part(), part(), part()}, 0.01)});
  }
  AddSquare(group, 1e5, 2);
  int built = 0;
  for (int bytes = 60; bytes < 130; bytes += 2) {
    void* mark = EngineAlloc(1);
    const int64_t taken = int64_t(HeapFreeBudget()) - kCount * bytes;
    HeapReserve(taken);
    RaytBuildBsp();
    EXPECT_TRUE(built == 0 || !errors.AbortFlag) << bytes;  // else more memory would make it worse
    if (!errors.AbortFlag) {
      ++built;
      uint64_t facets = 0, met = 0;  // by all facets together
      for (uint32_t i = 0; i < bsp.nodeCount; ++i) {
        for (const BspLink link : bsp.nodes[i].links) {
          if (!link.IsLeaf()) continue;
          const uint64_t count = bsp.LeafOf(link).facetCount;
          facets += count;
          met += count * count;
        }
      }
      EXPECT_LT(met / facets, 300u) << bytes;
    }
    ResetErrorState();
    ForgetBsp();
    HeapReserve(-taken);
    EngineFreeAll(mark);
  }
  EXPECT_GT(built, 20);
}

// The box of the whole scene has no thickness, or ends where coordinates are small beside those of its
// middle.
TEST(BspTree, ShowsWhatLiesAtItsBorder) {
  constexpr double kBorder = -0.00435;
  for (double other = kBorder; other < 2.5; other += 0.0173) {
    SCOPED_TRACE(other);
    RayScene scene;
    GroupRec& group = scene.AddGroup();
    const FacetRec& square = AddSquare(group, 0.7, kBorder);
    AddSquare(group, 0.9, other);
    scene.Prepare();
    std::mt19937 random(1);
    const auto part = [&] { return std::uniform_real_distribution(-0.6, 0.6)(random); };
    for (int i = 0; i < 200; ++i) {
      const Point start{part(), part(), 0.001 * part()};
      const FacetRec* const hit =
          TracedRay().Trace(start, {part() - start.x, part() - start.y, kBorder - start.z});
      ASSERT_TRUE(hit && (hit == &square || other < 0)) << i;
    }
  }
}

// ---- What rays see ----

TEST(BspTree, ShowsRaysTheSidesAndGroupsThatTheyMaySee) {
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  FacetRec& square = AddSquare(group, 1, 5);
  scene.Prepare();
  TracedRay ray;
  const auto isSeen = [&](double from) { return ray.Trace({0, 0, from}, {0, 0, 5 - from}) == &square; };
  const struct {
    SeenSides sides;
    bool fromFront, fromBack;
  } cases[] = {
      {SeenSides::both, true, true}, {SeenSides::facing, false, true}, {SeenSides::averted, true, false}};
  for (const auto& test : cases) {
    group.seenSides = test.sides;
    EXPECT_EQ(isSeen(0), test.fromFront) << int32_t(test.sides);
    EXPECT_EQ(isSeen(9), test.fromBack) << int32_t(test.sides);
  }
  group.seenSides = SeenSides::both;
  group.flags &= ~kGroupReflected;
  EXPECT_FALSE(isSeen(0));
  ray.kind = kRefractionRay;
  EXPECT_TRUE(isSeen(0));
  ray.skipFacet = &square;
  EXPECT_FALSE(isSeen(0));
  ray.skipFacet = nullptr;
  ray.length = 0.999;
  EXPECT_FALSE(isSeen(0));
}

// A smooth surface would meet itself where a ray leaves it along an edge.
TEST(BspTree, PassesSmoothNeighborsOfTheStart) {
  RayScene scene;
  GroupRec& group = scene.AddGroup(true);
  VertexRec *left = scene.AddVertex(group, {0, 0, 0}), *right = scene.AddVertex(group, {0, 1, 0}),
            *low = scene.AddVertex(group, {-1, 0, 0}), *high = scene.AddVertex(group, {1, 0, 1});
  VertexRec* copy = scene.AddVertex(group, right->InSpace());
  VertexRec* far = scene.AddVertex(group, {1, 1, 1});
  const FacetRec& start = scene.AddFacet(group, {left, right, low});
  FacetRec& neighbor = scene.AddFacet(group, {left, high, right});
  FacetRec& touching = scene.AddFacet(group, {copy, high, far});
  scene.Prepare();

  TracedRay ray;
  ray.startFacet = ray.skipFacet = &start;
  EXPECT_EQ(ray.Trace({-0.1, 0.5, 0}, {1, 0, 0.3}), &neighbor);
  EXPECT_EQ(ray.Trace({0, 0.9, 0.6}, {1, 0, 0}), &touching);
  ray.checksNeighbors = true;
  EXPECT_FALSE(ray.Trace({0, 0.5, 0}, {1, 0, 1}));
  EXPECT_FALSE(ray.Trace({-0.1, 0.5, 0}, {1, 0, 0.3}));
  EXPECT_FALSE(ray.Trace({0, 0.9, 0.6}, {1, 0, 0}));
  copy->At<Vec3>(group.normalPlace) = {0, 0, 1};  // a crease
  EXPECT_EQ(ray.Trace({0, 0.9, 0.6}, {1, 0, 0}), &touching);
}

// ---- Surfaces at the same place ----

TEST(BspTree, LeavesTheFirstOfTwoTouchingBoxes) {
  for (const bool isFirstInList : {true, false}) {
    SCOPED_TRACE(isFirstInList);
    RayScene scene;
    GroupRec &one = scene.AddGroup(), &other = scene.AddGroup();
    GroupRec &near = isFirstInList ? one : other, &far = isFirstInList ? other : one;
    AddSquare(near, 1, 1);
    AddSquare(near, 1, 2);
    AddSquare(far, 1, 2);
    AddSquare(far, 1, 3);
    scene.Prepare();

    TracedRay ray;
    const auto goOn = [&]() -> std::vector<const GroupRec*> {
      ray.skipFacet = ray.Trace({0.1, 0.2, ray.hit.point.z}, {0, 0, 1});
      RaytCopyInsideList(ray.sample.insideList, ray.sample.crossedList);
      std::vector<const GroupRec*> inside;
      for (uint32_t i = 1; i <= ray.sample.insideList.count; ++i) {
        inside.push_back(ray.sample.insideList.media[i].group);
      }
      return inside;
    };
    EXPECT_EQ(goOn(), std::vector<const GroupRec*>{&near});
    EXPECT_EQ(goOn(), std::vector<const GroupRec*>{&far});
    EXPECT_EQ(ray.hit.facet->group, &far);
    EXPECT_EQ(goOn(), std::vector<const GroupRec*>());
    EXPECT_EQ(ray.hit.facet->group, &far);
  }
}

TEST(BspTree, ShowsTheFacetThatWasHitLast) {
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  FacetRec& left = scene.AddFacet(group, {{-2, -1, 5}, {1, -1, 5}, {1, 1, 5}, {-2, 1, 5}});
  FacetRec& right = scene.AddFacet(group, {{-1, -1, 5}, {2, -1, 5}, {2, 1, 5}, {-1, 1, 5}});
  scene.Prepare();
  TracedRay ray;
  for (const auto& [x, facet] : {std::pair(1.5, &right), {-1.5, &left}, {1.5, &right}}) {
    EXPECT_EQ(ray.Trace({x, 0.1, 0}, {0, 0, 1}), facet);
    EXPECT_EQ(ray.Trace({0.1, 0.2, 0}, {0, 0, 1}), facet);
  }
}

TEST(BspTree, DimsLightOnceForEachSurface) {
  RayScene scene;
  GroupRec& glass = scene.AddGroup();
  glass.flags |= kGroupTransparent;
  glass.material.transparency = {0.5f, 0.5f, 0.5f};
  AddSquare(glass, 1, 4);
  AddSquare(glass, 1, 5);  // in the middle, where the first plane splits the scene
  AddSquare(glass, 1, 6);
  GroupRec& bars = scene.AddGroup();
  for (int i = 0; i < 40; ++i) {
    const double x = i % 2 ? 2 : -2, z = 0.25 * i;
    scene.AddFacet(bars, {{x, 0, z}, {x, 0.1, z}, {x, 0.1, z + 0.1}});
  }
  scene.Prepare();
  RayContextRec& ray = RaytShadowContext();
  ray.kind = kShadowRay;
  ray.length = 1;
  LightRec light;
  for (double x = -1; x <= 1; x += 0.125) {
    ray.origin = {x / 2, 0, 0};
    ray.direction = {x / 2, 0, 10};
    Color3 passing{1, 1, 1};
    EXPECT_FALSE(RaytTraceShadow(ray, light, passing));
    EXPECT_NEAR(passing.red, std::pow(0.5, 1.5), 1e-6) << x;
  }
}

// Many leaves hold the same long sheets.
TEST(BspTree, DimsLightOnceForEachOfManySurfaces) {
  constexpr int kSheets = 100;
  RayScene scene;
  GroupRec& glass = scene.AddGroup();
  glass.flags |= kGroupTransparent;
  glass.material.transparency = {0.98f, 0.98f, 0.98f};
  for (int i = 0; i < kSheets; ++i) {
    const double low = 1 + 0.01 * i, high = low + 0.5;
    scene.AddFacet(glass, {{-1, -1, low}, {1, -1, high}, {1, 1, high}, {-1, 1, low}});
  }
  scene.Prepare();
  RayContextRec& ray = RaytShadowContext();
  ray.kind = kShadowRay;
  ray.length = 1;
  for (double x = -0.9; x < 1; x += 0.17) {
    ray.origin = {x, 0.1, 0};
    ray.direction = {-2 * x, 0.2, 5};
    Color3 passing{1, 1, 1};
    EXPECT_FALSE(RaytTraceShadow(ray, LightRec(), passing));
    EXPECT_NEAR(passing.red, std::pow(0.98, kSheets / 2.0), 1e-5) << x;
  }
}

TEST(BspTree, TellsOfManyRaysAtOnceWhatEachTells) {
  for (const double distance : {0.0, 1e4}) {
    for (const double width : {1e-4, 0.05, 1.0}) {
      SCOPED_TRACE(testing::Message() << "rays over " << width << ", at " << distance);
      RayScene scene;
      std::mt19937 random(1);
      const Point center{distance, -distance, distance};
      const auto placeNear = [&](const Point& middle, double size) {
        const auto part = [&] { return std::uniform_real_distribution(-size, size)(random); };
        return Sum(middle, {part(), part(), part()});
      };
      GroupRec& group = scene.AddGroup();
      for (int i = 0; i < 1000; ++i) {
        const Point a = placeNear(center, 10);
        scene.AddFacet(group, {a, placeNear(a, 0.5), placeNear(a, 0.5)});
      }
      scene.Prepare();
      RayContextRec& ray = RaytShadowContext();
      ray.kind = kShadowRay;
      ray.length = 1;
      const LightRec light;
      int free = 0, partlyFree = 0;
      for (int i = 0; i < 5000; ++i) {
        const Point from = placeNear(center, 10), to = placeNear(center, 20);
        const bool hasOneTarget = i % 2;
        std::array<RayPath, 9> paths;
        size_t freePaths = 0;
        for (RayPath& path : paths) {
          path.start = placeNear(from, width);
          path.way = Sum(hasOneTarget ? to : placeNear(to, width), path.start, -1);
          ray.origin = path.start;
          ray.direction = path.way;
          Color3 passing{1, 1, 1};
          freePaths += !RaytTraceShadow(ray, light, passing);
        }
        ASSERT_EQ(RaytAreFree(ray, paths), freePaths == paths.size()) << i;
        free += freePaths == paths.size();
        partlyFree += freePaths > 0 && freePaths < paths.size();
      }
      EXPECT_GT(free, 500);
      EXPECT_GT(partlyFree, 0);
    }
  }
}

TEST(BspTree, TellsWhetherAWholeSquareIsInSight) {
  RayScene scene;
  std::mt19937 random(1);
  const auto placeNear = [&](const Point& middle, double size) {
    const auto part = [&] { return std::uniform_real_distribution(-size, size)(random); };
    return Sum(middle, {part(), part(), part()});
  };
  GroupRec& group = scene.AddGroup();
  std::vector<FacetRec*> facets;
  for (int i = 0; i < 300; ++i) {
    const Point a = placeNear({}, 10), b = placeNear(a, 1), d = placeNear(a, 1);
    facets.push_back(i % 2 ? &scene.AddFacet(group, {a, b, d})
                           : &scene.AddFacet(group, {a, b, Sum(Sum(b, d), a, -1), d}));
  }
  scene.Prepare();
  RayContextRec& ray = RaytShadowContext();
  ray.kind = kShadowRay;
  ray.length = 1 - 1e-6;
  const LightRec light;
  int free = 0, missed = 0;
  for (int i = 0; i < 3000; ++i) {
    const Point middle = placeNear({}, 12), across = placeNear({}, 2), up = placeNear({}, 2);
    const auto at = [&](double x, double y) { return Sum(Sum(middle, across, x), up, y); };
    const FacetRec& own = *facets[size_t(i) % facets.size()];
    const Point &a = own.vertex[0]->InSpace(), &b = own.vertex[1]->InSpace(), &c = own.vertex[2]->InSpace();
    const Point start = Sum(Sum(a, Sum(b, a, -1), 0.3), Sum(c, a, -1), 0.3);
    ray.skipFacet = &own;
    ray.origin = start;
    const bool isFree = RaytIsViewFree(ray, {at(-1, -1), at(1, -1), at(1, 1), at(-1, 1)});
    bool isBlocked = false;
    constexpr int kSteps = 40;
    for (int step = 0; step < kSteps * kSteps && !isBlocked; ++step) {
      const double x = 2.0 * (step % kSteps) / (kSteps - 1) - 1, y = 2.0 * (step / kSteps) / (kSteps - 1) - 1;
      ray.direction = Sum(at(x, y), start, -1);
      Color3 passing{1, 1, 1};
      isBlocked = RaytTraceShadow(ray, light, passing);
    }
    ASSERT_FALSE(isFree && isBlocked) << i;
    free += isFree;
    missed += !isFree && !isBlocked;
  }
  EXPECT_GT(free, 300);
  EXPECT_LT(missed, free / 4);  // where a facet lies between the rays, or nearly in the way
}

TEST(BspTree, SeesWhatStandsCloseBeforeTheStartOfAView) {
  RayScene scene;
  AddSquare(scene.AddGroup(), 1, 1e-7);
  scene.Prepare();
  Ray ray;
  ray.kind = kShadowRay;
  ray.length = 1;
  for (const bool isMet : {false, true}) {
    if (isMet) ray.nearest = 1e-8;
    EXPECT_NE(RaytIsViewFree(ray, {{{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}}}), isMet);
  }
}

// ---- When there is no tree ----

// Plug-ins may place vertices anywhere.
TEST(BspTree, EndsWhateverItsNumbersAre) {
  const double nan = std::nan(""), far = INFINITY;
  for (const Point& odd : {Point{nan, nan, nan}, {far, far, far}, {-far, 0, far}, {1e200, -1e200, nan}, {}}) {
    for (const int count : {9, 100}) {
      RayScene scene;
      GroupRec& group = scene.AddGroup();
      for (int i = 0; i < count; ++i) {
        RayScene::AddFacet(group, {odd, {odd.x, i * 1.0, odd.z}, {odd.x, odd.y, -i * 1.0}});
      }
      AddSquare(group, 1, 5);
      scene.Prepare();
      TracedRay ray;
      ray.Trace({}, {0, 0.1, 1});
      RaytAreFree(ray, std::array{RayPath{odd, {0, 0, 1}}, RayPath{{}, odd}});
      RaytIsViewFree(ray, {odd, {}, odd, {0, 0, 1}});
      EXPECT_FALSE(errors.AbortFlag);
    }
  }
}

TEST(BspTree, IsEmptyWithoutFacets) {
  RayScene scene;
  scene.Prepare();
  TracedRay ray;
  EXPECT_FALSE(ray.Trace({}, {0, 0, 1}));
  RayScene::AddVertex(scene.AddGroup(), {0, 0, 5});
  RaytBuildBsp();
  EXPECT_FALSE(ray.Trace({}, {0, 0, 1}));
  EXPECT_FALSE(errors.AbortFlag);
}

// While its facets are collected, split, and laid out.
TEST(BspTree, StaysEmptyAfterAnAbort) {
  static InterfaceRec record;
  static int turns, stopAt;
  record.callbackDue = 1;
  record.progressCallback = [] { record.abort = ++turns == stopAt; };
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  for (int i = 0; i < 1000; ++i) AddSquare(group, 1 + i, 5 + i % 7);
  const auto build = [&](int turnToStopAt) {
    turns = 0;
    stopAt = turnToStopAt;
    SetHost(&record);
    RaytBuildBsp();
    SetHost(nullptr);
    EXPECT_EQ(errors.AbortFlag, stopAt > 0);
    EXPECT_EQ(errors.number, 0);
    ResetErrorState();
    return turns;
  };
  const int allTurns = build(0);
  EXPECT_TRUE(TracedRay().Trace({}, {0, 0, 1}));
  for (const int stop : {1, allTurns / 4, allTurns / 2, allTurns * 3 / 4, allTurns}) {
    EXPECT_EQ(build(stop), stop);
    EXPECT_FALSE(TracedRay().Trace({}, {0, 0, 1})) << stop << " of " << allTurns;
  }
}

TEST(BspTree, MakesDoWithTheMemoryThatIsLeft) {
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  std::mt19937 random(1);
  std::vector<FacetRec*> facets;
  for (int i = 0; i < 5000; ++i) {
    const auto part = [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
    const Point a{part() * 9, part() * 9, part() * 9};
    facets.push_back(
        &scene.AddFacet(group, {a, Sum(a, {part(), part(), part()}), Sum(a, {part(), part(), part()})}));
  }
  bool isBuilt = false, isRefused = false;
  for (uint64_t left = 64 << 10; !isBuilt || left < 8 << 20; left *= 2) {
    void* mark = EngineAlloc(1);
    const int64_t taken = int64_t(HeapFreeBudget() - left);
    HeapReserve(taken);
    const uint64_t used = HeapGetStats().usedBytes;
    RaytBuildBsp();
    EXPECT_LE(HeapGetStats().usedBytes - used, left);
    if (errors.AbortFlag) {
      isRefused = true;
      EXPECT_EQ(errors.moduleTag, FourCC("RAYT"));
      EXPECT_EQ(errors.number, 2);
      EXPECT_FALSE(isBuilt);
      EXPECT_FALSE(TracedRay().Trace({}, {0, 0, 1}));
    } else {
      isBuilt = true;
      for (int i = 0; i < 200; ++i) {
        const Point direction{std::sin(i * 1.0), std::cos(i * 2.0), std::cos(i * 3.0)};
        double distance;
        ASSERT_EQ(TracedRay().Trace({}, direction), NearestFacet(facets, {}, direction, distance)) << left;
      }
    }
    ResetErrorState();
    ForgetBsp();
    HeapReserve(-taken);
    EngineFreeAll(mark);
  }
  EXPECT_TRUE(isRefused);
}

// Most planes only copy them into both halves, which must not take the memory that the tree needs.
TEST(BspTree, MakesDoWithLittleMemoryForALargeStack) {
  constexpr int kCount = 5000;
  RayScene scene;
  GroupRec& group = scene.AddGroup();
  for (int i = 0; i < kCount; ++i) AddSquare(group, 1, 1 + 2.0 * i / kCount);
  HeapReserve(int64_t(HeapFreeBudget()) - kCount * 150);
  RaytBuildBsp();
  ASSERT_FALSE(errors.AbortFlag);
  for (int i = 1; i < kCount; i += 7) {
    TracedRay ray;
    ASSERT_TRUE(ray.Trace({0.1, 0.2, 1 + 2 * (i - 0.5) / kCount}, {0.1, 0, 1}));
    ASSERT_NEAR(ray.hit.point.z, 1 + 2.0 * i / kCount, 1e-9);
  }
}

TEST(RaytClipRayToBox, LeavesTheWayThroughTheBox) {
  struct Case {
    Point origin, direction;
    double entry, exit;  // none when they are equal
  };
  for (const Case& test : {Case{{0, 0, -2}, {0, 0, 1}, 1, 3}, Case{{0, 0, 0}, {0, -2, 0}, 0, 0.5},
                           Case{{1, -1, -3}, {0, -0.0, 2}, 1, 2}, Case{{-2, -2, 0}, {1, 1, 0}, 1, 3},
                           Case{{2, 0, 0}, {1, 0, 0}, 0, 0}, Case{{2, 0, -2}, {0, 0, 1}, 0, 0},
                           Case{{0, 0, -12}, {0, 0, 1}, 0, 0}}) {
    double entry = 0, exit = 10;
    const bool isMet = RaytClipRayToBox(test.origin, test.direction, {-1, -1, -1}, {1, 1, 1}, entry, exit);
    EXPECT_EQ(isMet, test.entry < test.exit);
    if (!isMet) continue;
    EXPECT_EQ(entry, test.entry);
    EXPECT_EQ(exit, test.exit);
  }
}

TEST(DimLight, TakesWhatASurfaceKeeps) {
  struct Case {
    Color3 light;
    float opacity;
    Color3 transmission, left;
    bool counts;
  };
  for (const Case& test : {Case{{1, 2, 3}, 0, {0, 0, 0}, {1, 2, 3}, true},
                           Case{{1, 1, 1}, 0.75f, {0, 0, 0}, {0.25f, 0.25f, 0.25f}, true},
                           Case{{1, 1, 1}, 1, {0.25f, 0, 0}, {0.5f, 0, 0}, true},
                           Case{{1, 1, 1}, 0.5f, {1, 0.5f, 0}, {1, 0.75f, 0.5f}, true},
                           Case{{-1, -1, -1}, 0.75f, {0, 0, 0}, {-0.25f, -0.25f, -0.25f}, true},
                           Case{{0.01f, 0, 0}, 0.75f, {0, 0, 0}, {0.0025f, 0, 0}, false}}) {
    Color3 light = test.light;
    EXPECT_EQ(DimLight(light, test.opacity, test.transmission), test.counts);
    EXPECT_FLOAT_EQ(light.red, test.left.red);
    EXPECT_FLOAT_EQ(light.green, test.left.green);
    EXPECT_FLOAT_EQ(light.blue, test.left.blue);
  }
}

}  // namespace
}  // namespace engine
