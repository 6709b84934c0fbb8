#include "engine/raytracing/tree/box_tests.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstring>
#include <random>

#include "engine/raytracing/tree/beam.h"
#include "engine/runtime/lanes.h"
#include "tests/support/ray_mesh.h"

namespace engine {
namespace {

RayPlanes PlanesOf(const Point& start, const Point& direction) {
  RayPlanes planes;
  planes.SetAxis(0, start.x, 1 / direction.x);
  planes.SetAxis(1, start.y, 1 / direction.y);
  planes.SetAxis(2, start.z, 1 / direction.z);
  planes.limit = 10;
  return planes;
}

BeamPlanes BeamOf(const Point& start, const Point& direction, double width, double growth) {
  BeamPlanes planes;
  planes.SetAxis(0, start.x, width, direction.x + growth, direction.x - growth);
  planes.SetAxis(1, start.y, width, direction.y + growth, direction.y - growth);
  planes.SetAxis(2, start.z, width, direction.z + growth, direction.z - growth);
  planes.limit = 10;
  return planes;
}

// From the root to a leaf. Returns how many nodes the ray meets.
template <class Narrow, class Wide>
uint32_t CompareTests(const typename Narrow::Planes& ray) {
  uint32_t metNodes = 0;
  for (BspLink link = BspLink::ToNode(0);;) {
    const BspNode& node = bsp.nodes[link.Place()];
    alignas(32) float entry[2][BspNode::kParts];
    const uint32_t met = Narrow::MeetParts(ray, node, entry[0]);
    EXPECT_EQ(Wide::MeetParts(ray, node, entry[1]), met);
    EXPECT_EQ(std::memcmp(entry[0], entry[1], sizeof(entry[0])), 0);
    if (met == 0) return metNodes;
    ++metNodes;
    link = node.links[std::countr_zero(met)];
    if (link.IsLeaf()) return metNodes;
  }
}

// A picture must not depend on the processor.
TEST(BoxTests, GiveTheSameBitsWithEveryProcessor) {
  if (!hasEightLanes) GTEST_SKIP() << "This processor has one kind only.";
  const test_support::RayMesh mesh(5000);
  mesh.scene.Prepare();
  std::mt19937 random(1);
  const auto any = [&random] {
    constexpr double kSpecial[] = {0, -0.0, 1, INFINITY, NAN};
    const auto i = random() % 100;
    return i < std::size(kSpecial) ? kSpecial[i] : std::uniform_real_distribution(-4.0, 4.0)(random);
  };
  uint32_t metByRays = 0, metByBeams = 0;
  for (int i = 0; i < 20'000 && !HasFailure(); ++i) {
    const Point start{any(), any(), 10 + any()}, direction{any(), any(), any()};
    metByRays += CompareTests<FourAndFour, EightAtOnce>(PlanesOf(start, direction));
    const double width = std::fabs(any());
    metByBeams += CompareTests<BeamFourAndFour, BeamEightAtOnce>(BeamOf(start, direction, width, any()));
  }
  EXPECT_GT(metByRays, 10'000u);
  EXPECT_GT(metByBeams, 10'000u);
}

}  // namespace
}  // namespace engine
