#include "engine/raytracing/tree/facet_parts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>
#include <vector>

namespace engine {
namespace {

// The tree, and with it the picture, must not depend on the processor.
TEST(PartsOfFacets, AreThoseOfEachFacetToTheBit) {
  struct Case {
    const char* name;
    double (*change)(double coordinate);
  };
  const Case cases[] = {
      {"anywhere", [](double x) { return x; }},
      {"on the sides of the cell", [](double x) { return std::round(x); }},
      {"there but for rounding", [](double x) { return std::round(x) + (x - std::round(x)) * 1e-15; }},
      {"nowhere", [](double x) {
         return x > 2.9 ? NAN : x < -2.9 ? -INFINITY : x < -2.8 ? -1e308 : x;
       }}};
  const SpaceBox cell{{-1, -1, -1}, {1, 1, 1}};
  std::mt19937 random(1);
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto any = [&] { return test.change(std::uniform_real_distribution(-3.0, 3.0)(random)); };
    for (uint32_t round = 0; round < 20'000; ++round) {
      const size_t count = 1 + round % 9;
      std::vector<FacetShape> shapes(count);
      std::vector<SpaceBox> boxes(count), parts(count);
      for (size_t i = 0; i < count; ++i) {
        FacetShape& shape = shapes[i];
        shape.vertexCount = 3 + random() % 2;
        for (uint32_t k = 0; k < 4; ++k) {
          shape.corners[k] = k < shape.vertexCount ? Point{any(), any(), any()} : shape.corners[2];
          boxes[i].Include(shape.corners[k]);
        }
      }
      std::vector<uint32_t> numbers(count);
      std::iota(numbers.rbegin(), numbers.rend(), 0);
      PartsOfFacets(numbers, shapes.data(), boxes.data(), cell, parts.data());
      for (size_t i = 0; i < count; ++i) {
        const SpaceBox part = PartOfFacet(shapes[numbers[i]], boxes[numbers[i]], cell);
        ASSERT_TRUE(parts[i].minimum == part.minimum && parts[i].maximum == part.maximum) << round;
      }
    }
  }
}

}  // namespace
}  // namespace engine
