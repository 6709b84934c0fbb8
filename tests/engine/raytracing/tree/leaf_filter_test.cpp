#include "engine/raytracing/tree/leaf_filter.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>

#include "engine/raytracing/tree/facet_hits.h"
#include "engine/runtime/lanes.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

template <class Lanes, bool isBeam>
uint32_t AllCloseFacets(BspLeaf& leaf, const Point& start, const Point& direction, double length,
                        const Point& spread) {
  const LeafFilter<Lanes, isBeam> filter(leaf, start, direction, length, spread);
  uint32_t close = 0;
  for (uint32_t first = 0; first < leaf.facetCount; first += Lanes::kCount) {
    close |= filter.CloseFacets(first) << first;
  }
  return close;
}

// What it leaves out is never tested, so it must find all that a ray hits in the leaf. A picture must not
// depend on the processor.
TEST(LeafFilter, FindsAllThatIsHitAndLittleElse) {
  std::mt19937 random(1);
  const auto part = [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
  const auto any = [&](double size) { return Point{part() * size, part() * size, part() * size}; };
  const auto sum = [](const Point& a, const Point& b) { return PointAlong(a, b, 1); };
  uint64_t hits = 0, close = 0, looks = 0;
  for (const double distance : {0.0, 3.0, 1e5}) {
    for (const double size : {0.01, 1.0, 50.0}) {
      for (const double thickness : {1.0, 1e-3}) {
        SCOPED_TRACE(testing::Message() << size << " wide at " << distance << ", thickness " << thickness);
        test_support::RayScene scene;
        GroupRec& group = scene.AddGroup();
        const Point center{distance, -distance, distance / 2};
        for (int i = 0; i < 200; ++i) {
          const Point a = sum(center, any(1)), b = sum(a, any(size)),
                      c = sum(PointAlong(a, Difference(b, a), part()), any(size * thickness));
          if (i % 3)
            scene.AddFacet(group, {a, b, c});
          else
            scene.AddFacet(group, {a, b, c, sum(a, any(size * thickness))});
        }
        scene.Prepare();
        for (uint32_t node = 0; node < bsp.nodeCount; ++node) {
          for (const BspLink link : bsp.nodes[node].links) {
            if (!link.IsLeaf() || link.IsNothing()) continue;
            BspLeaf& leaf = bsp.LeafOf(link);
            ASSERT_TRUE(leaf.hasSketches);
            if (leaf.facetCount > 32) continue;
            const Point middle{leaf.space.middle[0], leaf.space.middle[1], leaf.space.middle[2]};
            const double half = 1 / leaf.space.scale;
            for (int i = 0; i < 50; ++i) {
              Ray ray;
              ray.kind = kShadowRay;
              ray.nearest = 0;
              ray.origin = sum(middle, any(half));
              ray.direction = any(1);
              const double longest = std::max(
                  {std::fabs(ray.direction.x), std::fabs(ray.direction.y), std::fabs(ray.direction.z)});
              PointScale(ray.direction, ray.direction, 1 / longest);
              const Point spread{half * 0.1, half * 0.2, half * 0.05};
              const auto findRay = [&]<class Lanes>(Lanes) {
                return AllCloseFacets<Lanes, false>(leaf, ray.origin, ray.direction, half, {});
              };
              const auto findBeam = [&]<class Lanes>(Lanes) {
                return AllCloseFacets<Lanes, true>(leaf, ray.origin, ray.direction, half, spread);
              };
              const uint32_t found = findRay(FourLanes()), beam = findBeam(FourLanes());
              ASSERT_EQ(WithLanes(findRay), found);
              ASSERT_EQ(WithLanes(findBeam), beam);
              Ray beside = ray;
              beside.origin = {ray.origin.x + spread.x * part(), ray.origin.y + spread.y * part(),
                               ray.origin.z + spread.z * part()};
              for (uint32_t k = 0; k < leaf.facetCount; ++k) {
                RayHit hit;
                FacetRec& facet = *FacetOfRef(leaf.Facets()[k]);
                const bool isHit = HitFacet(ray, facet, half, hit);
                ASSERT_TRUE(!isHit || found >> k & 1) << k;
                ASSERT_TRUE(!HitFacet(beside, facet, half, hit) || beam >> k & 1) << k;
                hits += isHit;
              }
              close += uint64_t(std::popcount(found));
              looks += leaf.facetCount;
            }
          }
        }
      }
    }
  }
  EXPECT_GT(hits, 10'000u);
  EXPECT_LT(close, looks / 2);
}

}  // namespace
}  // namespace engine
