#include "engine/raytracing/tree/box_tests.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <random>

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

// A picture must not depend on the processor.
TEST(BoxTests, GiveTheSameBitsWithEveryProcessor) {
  if (!__builtin_cpu_supports("avx2")) GTEST_SKIP() << "This processor has one kind only.";
  const test_support::RayMesh mesh(5000);
  mesh.scene.Prepare();
  std::mt19937 random(1);
  const auto any = [&random] {
    constexpr double kSpecial[] = {0, -0.0, 1, INFINITY, NAN};
    const auto i = random() % 100;
    return i < std::size(kSpecial) ? kSpecial[i] : std::uniform_real_distribution(-4.0, 4.0)(random);
  };
  uint32_t metNodes = 0;
  for (int i = 0; i < 20'000; ++i) {
    const RayPlanes ray = PlanesOf({any(), any(), 10 + any()}, {any(), any(), any()});
    for (uint32_t number = 0;;) {
      const BspNode& node = bsp.nodes[number];
      alignas(32) float entry[2][BspNode::kParts];
      const uint32_t met = FourAndFour::MeetParts(ray, node, entry[0]);
      ASSERT_EQ(EightAtOnce::MeetParts(ray, node, entry[1]), met);
      ASSERT_EQ(std::memcmp(entry[0], entry[1], sizeof(entry[0])), 0);
      metNodes += met != 0;

      if (met == 0) break;
      number = node.content[std::countr_zero(met)];
      if (node.facetCount[std::countr_zero(met)] > 0) break;
    }
  }
  EXPECT_GT(metNodes, 10'000u);
}

}  // namespace
}  // namespace engine
