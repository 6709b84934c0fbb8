#include "engine/raytracing/tree/facet_parts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "engine/runtime/vector_math.h"
#include "tests/support/ray_scene.h"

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
  test_support::RayScene scene;
  GroupRec& group = scene.AddGroup();
  FacetRec* kinds[2][9];
  for (auto& facet : kinds[0]) facet = &scene.AddFacet(group, {Point(), Point(), Point()});
  for (auto& facet : kinds[1]) facet = &scene.AddFacet(group, {Point(), Point(), Point(), Point()});
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto any = [&] { return test.change(std::uniform_real_distribution(-3.0, 3.0)(random)); };
    for (uint32_t round = 0; round < 20'000; ++round) {
      std::vector<const FacetRec*> facets(1 + round % 9);
      for (size_t i = 0; i < facets.size(); ++i) {
        FacetRec& facet = *kinds[random() % 2][i];
        for (int k = 0; k < facet.VertexCount(); ++k) facet.vertex[k]->InSpace() = {any(), any(), any()};
        facets[i] = &facet;
      }
      SpaceBox parts[9];
      PartsOfFacets(facets, cell, parts);
      for (size_t i = 0; i < facets.size(); ++i) {
        const SpaceBox part = PartOfFacet(ShapeOf(*facets[i]), cell);
        ASSERT_TRUE(parts[i].minimum == part.minimum && parts[i].maximum == part.maximum) << round;
      }
    }
  }
}

// Where all six sides of a cell cut a triangle, it has nine corners there.
TEST(PartOfFacet, HoldsAllThatLiesInTheCell) {
  const SpaceBox cell{{-1, -1, -1}, {1, 1, 1}};
  std::mt19937 random(1);
  const auto part = [&] { return std::uniform_real_distribution(0.0, 1.0)(random); };
  for (int round = 0; round < 2000; ++round) {
    const Point corners[3] = {{4 * part(), -4 * part(), part() - 0.5},
                              {-4 * part(), part() - 0.5, 4 * part()},
                              {part() - 0.5, 4 * part(), -4 * part()}};
    const int first = round % 3;
    const Point &a = corners[first], &b = corners[(first + 1) % 3], &c = corners[(first + 2) % 3];
    const SpaceBox box = PartOfFacet({{a, b, c, c}, 3}, cell);
    for (int i = 0; i < 1000; ++i) {
      const double u = part(), v = part() * (1 - u);
      const Point place = PointAlong(PointAlong(a, Difference(b, a), u), Difference(c, a), v);
      ASSERT_TRUE(!cell.Holds(place) || box.Holds(place)) << round;
    }
  }
}

}  // namespace
}  // namespace engine
