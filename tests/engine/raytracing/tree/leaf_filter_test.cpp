#include "engine/raytracing/tree/leaf_filter.h"

#include <gtest/gtest.h>

#include <bit>
#include <numeric>
#include <random>

#include "engine/runtime/lanes.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

template <class Facets, bool isBeam>
uint32_t AllCloseFacets(const BspLeaf& leaf, const Point& start, const Point& direction) {
  const LeafFilter<Facets, isBeam> filter(leaf, start, direction, {0.1, 0.2, 0.3});
  uint32_t close = 0;
  for (uint32_t first = 0; first < leaf.facets.size(); first += Facets::kCount) {
    close |= filter.CloseFacets(first) << first;
  }
  return close;
}

// A picture must not depend on the processor.
TEST(LeafFilter, FindsTheSameFacetsWithEveryProcessor) {
  if (!hasEightLanes) GTEST_SKIP() << "This processor has one kind only.";
  std::mt19937 random(1);
  const auto part = [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
  const auto any = [&] { return Point{part(), part(), part()}; };
  test_support::RayScene scene;
  GroupRec& group = scene.AddGroup();
  uint32_t list[20];
  std::iota(std::begin(list), std::end(list), 0);
  for (const uint32_t i : list) {
    if (i % 2)
      scene.AddFacet(group, {any(), any(), any()});
    else
      scene.AddFacet(group, {any(), any(), any(), any()});
  }
  scene.Prepare();

  int closeToRays = 0;
  for (size_t i = 0; i < 5000; ++i) {
    const BspLeaf leaf{std::span(list).last(1 + i % std::size(list)), 0.5f, 2};
    const Point start = any(), direction = any();
    const uint32_t close = AllCloseFacets<FourFacets, false>(leaf, start, direction);
    ASSERT_EQ((AllCloseFacets<EightFacets, false>(leaf, start, direction)), close);
    ASSERT_EQ((AllCloseFacets<EightFacets, true>(leaf, start, direction)),
              (AllCloseFacets<FourFacets, true>(leaf, start, direction)));
    closeToRays += std::popcount(close);
  }
  EXPECT_GT(closeToRays, 1000);
}

}  // namespace
}  // namespace engine
