#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <thread>

#include "tests/plugins/tessmo/tessmo_host.h"

using namespace plugin_protocol;
using namespace test_support;

namespace {

constexpr uint32_t kAllParts = kHasColors | kHasNormals | kHasTextures | kHasMotion;

uint32_t ColorWord(uint8_t red, uint8_t green, uint8_t blue) {
  return std::bit_cast<uint32_t>(std::array<uint8_t, 4>{255, red, green, blue});
}

Place PartsOf(uint32_t color) {
  const auto bytes = std::bit_cast<std::array<uint8_t, 4>>(color);
  return {double(bytes[1]), double(bytes[2]), double(bytes[3])};
}

Place PlaceOf(const PluginMesh& mesh, uint32_t number) {
  return std::to_array(mesh.vertices.at(number - 1).position);
}

Place Cross(const Place& a, const Place& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
double Dot(const Place& a, const Place& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Place Between(const Place& from, const Place& to) {
  return {to[0] - from[0], to[1] - from[1], to[2] - from[2]};
}

struct Body {
  double area = 0, volume = 0;
  int openEdges = 0;
};

// Edges are one where their ends are in one place, whatever else the vertices have.
Body Measure(const PluginMesh& mesh) {
  Body body;
  std::map<std::pair<Place, Place>, int> edges;
  for (const AddFacetBlock& facet : mesh.facets) {
    const Place first = PlaceOf(mesh, facet.vertices[0]);
    for (int i = 0; i < facet.vertexCount; ++i) {
      const Place from = PlaceOf(mesh, facet.vertices[i]);
      const Place to = PlaceOf(mesh, facet.vertices[(i + 1) % facet.vertexCount]);
      const Place normal = Cross(Between(first, from), Between(first, to));
      body.area += std::sqrt(Dot(normal, normal)) / 2;
      body.volume += Dot(first, Cross(from, to)) / 6;
      ++edges[{from, to}];
      --edges[{to, from}];
    }
  }
  for (const auto& [edge, count] : edges) body.openEdges += count != 0;
  return body;
}

// Each side has corners of its own, whose values follow from their places and the side.
void SetValues(AddVertexBlock& vertex, const Place& normal) {
  const auto& at = vertex.position;
  std::ranges::copy(normal, vertex.normal);
  std::ranges::copy(Place{at[0] / 8, at[1] / 8, normal[2]}, vertex.texture);
  std::ranges::copy(Place{at[0] + 1, at[1], at[2]}, vertex.motion);
  vertex.color = ColorWord(uint8_t(at[0] * 8), uint8_t(at[1] * 8), uint8_t(at[2] * 8));
}

PluginMesh Block(const Place& size) {
  PluginMesh mesh;
  for (size_t axis = 0; axis < 3; ++axis) {
    for (const bool isFar : {false, true}) {
      std::array<uint32_t, 4> corners;
      for (size_t i = 0; i < 4; ++i) {
        Place place{};
        place[axis] = isFar ? size[axis] : 0;
        place[(axis + 1) % 3] = i == 1 || i == 2 ? size[(axis + 1) % 3] : 0;
        place[(axis + 2) % 3] = i >= 2 ? size[(axis + 2) % 3] : 0;
        corners[i] = AddCorner(mesh, place);
        Place normal{};
        normal[axis] = isFar ? 1 : -1;
        SetValues(mesh.vertices.back(), normal);
      }
      if (!isFar) std::swap(corners[1], corners[3]);
      AddFacet(mesh, {corners[0], corners[1], corners[2], corners[3]}, uint32_t(mesh.facets.size()));
    }
  }
  return mesh;
}

}  // namespace

TEST(Tessmo, CutsAQuadrangleIntoEvenParts) {
  for (const auto& [splitQuads, facets, vertices] : {std::array<size_t, 3>{0, 16, 25}, {1, 64, 41}}) {
    TessmoHost host({.splitQuads = int32_t(splitQuads)});
    host.groups = {Quad(10, 10)};
    ASSERT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.built.facets.size(), facets);
    EXPECT_EQ(host.built.vertices.size(), vertices);
  }
}

// Whatever its proportions and wherever it stands. The lengths are those in the group's own space.
TEST(Tessmo, KeepsAClosedShapeClosedAndAllThatItsCornersHave) {
  const Matrix turnedAndLarger = {{{0, 3, 0, 0}, {-3, 0, 0, 0}, {0, 0, 3, 0}, {50, -20, 7, 1}}};
  for (const Place& size : {Place{8, 8, 8}, {8, 5, 1.5}, {0.5, 8, 3}}) {
    for (const int32_t splitQuads : {0, 1}) {
      size_t facets = 0;
      for (const bool isMoved : {false, true}) {
        TessmoHost host({.segmentLength = 1, .steps = 9, .splitQuads = splitQuads});
        host.groups = {Block(size)};
        host.groupParts = kAllParts;
        if (isMoved) {
          host.object = turnedAndLarger;
          for (AddVertexBlock& vertex : host.groups[0].vertices) {
            for (auto* vector : {&vertex.position, &vertex.motion}) {
              const auto [x, y, z] = *vector;
              std::ranges::copy(Place{50 - 3 * y, 3 * x - 20, 3 * z + 7}, *vector);
            }
          }
        }
        const Body before = Measure(host.groups[0]);
        ASSERT_EQ(host.Run(), kDone);
        const Body after = Measure(host.built);
        EXPECT_EQ(after.openEdges, 0);
        EXPECT_NEAR(after.area, before.area, before.area * 1e-5);
        EXPECT_NEAR(after.volume, before.volume, before.volume * 1e-5);
        EXPECT_GT(host.built.facets.size(), 50);
        if (isMoved) {
          EXPECT_EQ(host.built.facets.size(), facets);
          continue;
        }
        facets = host.built.facets.size();
        for (const AddFacetBlock& facet : host.built.facets) {
          const Place side = std::to_array(host.groups[0].vertices[4 * facet.color].normal);
          for (int i = 0; i < facet.vertexCount; ++i) {
            const AddVertexBlock& vertex = host.built.vertices[facet.vertices[i] - 1];
            AddVertexBlock expected = vertex;
            SetValues(expected, side);
            EXPECT_EQ(std::to_array(vertex.normal), side);
            for (size_t axis = 0; axis < 3; ++axis) {
              EXPECT_NEAR(vertex.texture[axis], expected.texture[axis], 1e-5);
              EXPECT_NEAR(vertex.motion[axis], expected.motion[axis], 1e-5);
              EXPECT_NEAR(PartsOf(vertex.color)[axis], PartsOf(expected.color)[axis], 1);
            }
          }
        }
      }
    }
  }
}

// Their sides have long and short edges in every order.
TEST(Tessmo, KeepsCrookedBlocksClosed) {
  for (int i = 0; i < 200; ++i) {
    const double slopes[] = {0.03 * (i % 5), 0.04 * (i % 7), 0.05 * (i % 3)};
    PluginMesh block = Block({4, 5, 6});
    for (AddVertexBlock& vertex : block.vertices) {
      auto& [x, y, z] = vertex.position;
      const double depth = 1 + slopes[0] * x + slopes[1] * y + slopes[2] * z;  // planes stay planes
      for (double& part : vertex.position) part /= depth;
    }
    const Body before = Measure(block);
    TessmoHost host({.segmentLength = 1 + 0.02f * float(i), .steps = 1 + i % 2, .splitQuads = i / 2 % 2});
    host.groups = {block};
    ASSERT_EQ(host.Run(), kDone);
    const Body after = Measure(host.built);
    EXPECT_EQ(after.openEdges, 0) << i;
    EXPECT_NEAR(after.area, before.area, before.area * 1e-5) << i;
    EXPECT_NEAR(after.volume, before.volume, before.volume * 1e-5) << i;
  }
}

TEST(Tessmo, WeighsFacetsByTheirColors) {
  constexpr size_t kUniform = 64;
  const struct {
    int32_t weighting, channel;
    size_t facets;
  } kCases[] = {{4, 1, 16}, {4, 2, 16}, {4, 3, 1},  {4, 4, 64},       {4, 5, 4},        {4, 6, 16},
                {4, 7, 64}, {4, 8, 1},  {4, 9, 64}, {1, 3, kUniform}, {7, 3, kUniform}, {-1, 3, kUniform}};
  for (const auto& test : kCases) {
    TessmoHost host({.segmentLength = 2.1f, .weighting = test.weighting, .colorChannel = test.channel});
    host.groups = {Quad(10, 10)};
    host.groups[0].facets[0].color = ColorWord(0, 102, 255);
    ASSERT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.built.facets.size(), test.facets) << test.weighting << " by " << test.channel;
  }
}

// Dark at the left and bright at the right: an edge is as heavy as its heavier end.
TEST(Tessmo, WeighsEdgesByVertexColorsOrAWeightMap) {
  const uint8_t weights[] = {0, 255, 255, 0};
  enum Case { kColors, kMap, kNoColors, kNoMap };
  for (const Case test : {kColors, kMap, kNoColors, kNoMap}) {
    SCOPED_TRACE(test);
    const bool isByMap = test == kMap || test == kNoMap, isUniform = test == kNoColors || test == kNoMap;
    TessmoHost host({.segmentLength = 2.1f, .weighting = isByMap ? 2 : 3});
    host.groups = {Quad(10, 10)};
    for (int i = 0; i < 4; ++i) {
      host.groups[0].vertices[size_t(i)].color = ColorWord(weights[i], weights[i], weights[i]);
    }
    if (test == kColors) host.groupParts = kHasColors;
    if (test == kMap) {
      host.services[Code("GETW")] = [&](void* block) {
        EXPECT_EQ(static_cast<GetWeightsBlock*>(block)->map, 1);
        static_cast<GetWeightsBlock*>(block)->weights = weights;
        return kDone;
      };
    }
    ASSERT_EQ(host.Run(), kDone);
    const auto countAt = [&](double x) {
      return std::ranges::count(host.built.vertices, x,
                                [](const auto& vertex) { return vertex.position[0]; });
    };
    EXPECT_EQ(countAt(10), 9);
    EXPECT_EQ(countAt(0), isUniform ? 9 : 2);
    for (const AddFacetBlock& facet : host.built.facets) {
      for (int i = 0; i < facet.vertexCount; ++i) {
        const Place from = PlaceOf(host.built, facet.vertices[i]);
        const Place to = PlaceOf(host.built, facet.vertices[(i + 1) % facet.vertexCount]);
        const Place edge = Between(from, to);
        EXPECT_LE(std::sqrt(Dot(edge, edge)) * std::max(from[0], to[0]) / 10, 2.101);
      }
    }
  }
}

TEST(Tessmo, DropsFacetsThatAreNone) {
  TessmoHost host({.steps = 0});
  host.groupParts = kHasNormals;
  PluginMesh mesh =
      MeshOf({{0, 0, 0}, {4, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {4, 0, 0.00002}}, {1, 2, 3, 4});
  for (size_t i = 0; i < mesh.vertices.size(); ++i) mesh.vertices[i].normal[0] = double(i);
  AddFacet(mesh, {1, 2, 4}, 1);
  AddFacet(mesh, {4, 1, 2}, 2);     // the one before
  AddFacet(mesh, {2, 3, 4}, 3);     // without area
  AddFacet(mesh, {3, 1, 2, 3}, 8);  // with a single edge
  AddFacet(mesh, {1, 2, 4, 5}, 4);  // more than the one before
  AddFacet(mesh, {2, 4, 6}, 5);     // small, but there
  AddFacet(mesh, {1, 2}, 6);
  AddFacet(mesh, {1}, 7);
  host.groups = {mesh};
  ASSERT_EQ(host.Run(), kDone);

  std::string colors;
  for (const AddFacetBlock& facet : host.built.facets) colors += std::to_string(facet.color);
  EXPECT_EQ(colors, "0145");
  const AddFacetBlock& shortened = host.built.facets.front();  // of the corners 1, 3 and 4
  ASSERT_EQ(shortened.vertexCount, 3);
  for (const auto& [corner, normal] : {std::pair{0, 0.0}, {1, 2.0}, {2, 3.0}}) {
    EXPECT_EQ(host.built.vertices[shortened.vertices[corner] - 1].normal[0], normal);
  }
}

// How it replaces the group, and when it leaves it alone.
TEST(Tessmo, ReplacesTheGroupsOfTheHostsItIsSetFor) {
  const uint32_t renderer = kEngineCreator, modeller = Code("DEMO");
  const struct {
    uint32_t creator;
    TessmoSettings settings;
    size_t deleted, added, facets;
  } kCases[] = {
      {renderer, {}, 1, 1, 16},
      {modeller, {}, 1, 0, 16},
      {renderer, {.keepSource = 1}, 1, 1, 16},
      {modeller, {.keepSource = 1}, 0, 0, 16},
      {renderer, {.applyWhen = 2}, 1, 1, 16},
      {modeller, {.applyWhen = 2}, 0, 0, 0},
      {renderer, {.applyWhen = 3}, 0, 0, 0},
      {modeller, {.applyWhen = 3}, 1, 0, 16},
      {renderer, {.weighting = 2}, 0, 0, 0},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(&test - kCases);
    TessmoHost host(test.settings);
    host.creator = test.creator;
    host.groups = {Quad(10, 10)};
    ASSERT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.Count("DELG"), test.deleted);
    EXPECT_EQ(host.Count("ADDG"), test.added);
    EXPECT_EQ(host.built.facets.size(), test.facets);
  }
}

TEST(Tessmo, DeletesAGroupOfPointsAndLinesAndLeavesAnEmptyOne) {
  TessmoHost host;
  host.creator = kEngineCreator;
  host.groups = {MeshOf({{0, 0, 0}, {9, 0, 0}}, {1, 2}), PluginMesh(), Quad(1, 1)};
  ASSERT_EQ(host.Run(), kDone);
  EXPECT_EQ(host.Count("DELG"), 2);
  EXPECT_EQ(host.Count("ADDG"), 1);
  EXPECT_EQ(host.built.facets.size(), 1);
}

TEST(Tessmo, PassesOnTheQuadrangleThatMarksTheTexture) {
  TessmoHost host;
  host.groupParts = kHasTextures;
  host.groups = {Quad(2, 2)};
  PluginMesh& mesh = host.groups[0];
  for (int i = 0; i < 4; ++i) {
    AddCorner(mesh, {1, 1, 0});
    mesh.vertices.back().texture[0] = i;
  }
  AddFacet(mesh, {5, 6, 7, 8});
  ASSERT_EQ(host.Run(), kDone);
  ASSERT_EQ(host.built.facets.size(), 2);
  for (int i = 0; i < 4; ++i) {
    const AddVertexBlock& vertex = host.built.vertices[host.built.facets[1].vertices[i] - 1];
    EXPECT_EQ(std::to_array(vertex.position), (Place{1, 1, 0}));
    EXPECT_EQ(vertex.texture[0], i);
  }
}

// Rounding hides that the second one has no inverse.
TEST(Tessmo, LeavesGroupsAloneThatAreScaledToNothing) {
  const Matrix kFlat[] = {{{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {1, 2, 3, 1}}},
                          {{{0.1, 0.2, 0.3, 0}, {0.4, 0.5, 0.6, 0}, {0.7, 0.8, 0.9, 0}, {0, 0, 9, 1}}}};
  for (const Matrix& flat : kFlat) {
    TessmoHost host;
    host.object = flat;
    host.groups = {Quad(10, 10)};
    EXPECT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.Count("DELG"), 0);
    EXPECT_EQ(host.built.facets.size(), 0);
  }
}

// ---- What goes wrong ----

TEST(Tessmo, TellsOfAVertexThatDoesNotExist) {
  for (const uint32_t number : {0u, 4u, UINT32_MAX}) {
    TessmoHost host;
    host.groups = {MeshOf({{0, 0, 0}, {9, 0, 0}, {0, 9, 0}}, {1, 2, number})};
    EXPECT_EQ(host.Run(), kBadRecord);
    EXPECT_EQ(host.Count("DELG"), 0);
  }
}

TEST(Tessmo, EndsWhenTheMemoryDoes) {
  for (const float length : {0.f, -1.f, std::numeric_limits<float>::quiet_NaN()}) {
    TessmoHost host({.segmentLength = length, .steps = INT32_MAX});
    host.mostMemory = 10'000'000;
    host.groups = {Quad(10, 10)};
    EXPECT_EQ(host.Run(), kNoMemory);
    EXPECT_EQ(host.Count("DELG"), 0);
  }
}

TEST(Tessmo, TakesNumbersThatAreNone) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  PluginMesh mesh;
  for (int i = 0; i < 200; ++i) {  // all in one place, but for the last corner
    AddCorner(mesh, {0, 0, 0});
    mesh.vertices.back().normal[0] = i % 3 ? i * 7 % 50 : nan;
    AddCorner(mesh, {2, 0, 0});
    AddCorner(mesh, {0, 2, i % 50 ? 0 : nan});
    const auto last = uint32_t(mesh.vertices.size());
    AddFacet(mesh, {last - 2, last - 1, last});
  }
  TessmoHost host({.steps = 2});
  host.groups = {mesh};
  host.groupParts = kHasNormals;
  EXPECT_EQ(host.Run(), kDone);
  EXPECT_EQ(host.built.facets.size(), 196 + 4 * 11);  // edges without a length are cut
}

// Refuses one request after the other. A source goes only when all that replaces it is ready.
TEST(Tessmo, GivesUpInGoodOrderWhateverTheHostRefuses) {
  for (const uint32_t creator : {kEngineCreator, Code("DEMO")}) {
    const auto run = [&](size_t refused, const std::function<void(const TessmoHost&, int32_t)>& look) {
      TessmoHost host;
      host.creator = creator;
      host.groups = {Quad(5, 5), Quad(5, 5)};  // of which each becomes four facets
      host.groupParts = kHasNormals;
      host.refusedRequest = refused;
      look(host, host.Run());
    };
    std::vector<uint32_t> requests;
    run(SIZE_MAX, [&](const TessmoHost& host, int32_t result) {
      EXPECT_EQ(result, kDone);
      requests = host.requests;
    });
    for (size_t refused = 0; refused < requests.size(); ++refused) {
      const uint32_t code = requests[refused];
      if (code == Code("MFRE")) continue;
      SCOPED_TRACE(testing::Message() << "request " << refused << ", " << std::hex << code);
      run(refused, [&](const TessmoHost& host, int32_t result) {
        const bool isForgiven = code == Code("CREA") || code == Code("VERS") || code == Code("GETG");
        EXPECT_EQ(result, isForgiven ? kDone : kNoMemory);
        const bool isOutput =
            code == Code("DELG") || code == Code("ADDG") || code == Code("ADDV") || code == Code("ADDF");
        if (!isOutput) {
          EXPECT_EQ(host.built.facets.size(), 4 * host.Count("DELG"));
        }
      });
    }
  }
}

TEST(Tessmo, StopsWhenThePersonCancels) {
  TessmoHost host;
  host.groups = {Quad(10, 10)};
  while (host.groups[0].vertices.size() < 300) AddCorner(host.groups[0], {0, 0, 0});
  float fraction = -1;
  std::string title, item;
  host.services[Code("GETV")] = [&](void* block) {
    if (static_cast<GetVertexBlock*>(block)->number == 1)
      std::this_thread::sleep_for(std::chrono::milliseconds(700));
    return kDone;
  };
  host.services[Code("STAT")] = [&](void* block) {
    const auto& status = *static_cast<StatusBlock*>(block);
    fraction = status.fraction, title = status.title.characters, item = status.item.characters;
    return kCanceled;
  };
  EXPECT_EQ(host.Run(), kCanceled);
  EXPECT_EQ(host.Count("DELG"), 0);
  EXPECT_EQ(fraction, 0);
  EXPECT_EQ(title + ": " + item, "Tessmo: Reading vertices");
}

TEST(Tessmo, StopsWithinALongStep) {
  TessmoHost host({.segmentLength = 0, .steps = 9});
  host.groups = {Quad(10, 10)};
  host.services[Code("STAT")] = [](void* block) {
    const std::string item = static_cast<StatusBlock*>(block)->item.characters;
    return item == "Triangulating" ? kCanceled : kDone;
  };
  EXPECT_EQ(host.Run(), kCanceled);
  EXPECT_EQ(host.Count("DELG"), 0);
}
