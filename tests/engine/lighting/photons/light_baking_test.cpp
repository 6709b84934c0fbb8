#include "engine/lighting/photons/light_baking.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <memory>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "common/byte_order.h"
#include "engine/lighting/photons/baked_mesh.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_math.h"
#include "engine/scene/packed_color.h"
#include "engine/shading/surface_values.h"
#include "tests/support/ray_scene.h"
#include "tests/support/temporary_folder.h"

namespace engine {
namespace {

using Corners = std::vector<Point>;
constexpr uint32_t kAtVertices = kPhotonsBake, kOnFacets = kPhotonsBake | kPhotonsBakeFacets;
constexpr float kStep = 1 / 256.0f;  // colours keep nine bits

// About the point where the camera looks.
constexpr double kDistance = 20;
Point Turned(const Point& p, double angle) {
  const double s = std::sin(angle), c = std::cos(angle);
  const Point q{c * p.x - s * p.y, s * p.x + c * p.y, p.z};
  return {c * q.x + s * q.z, q.y, c * q.z - s * q.x + kDistance};
}

// What falls on a surface on the side of a direction: it changes evenly from place to place, and otherwise on
// either side.
Color3 EvenLight(const Vec3& place, const Vec3& direction) {
  const float side = Vec3Dot(direction, {0.3f, 0.5f, 0.8f}) < 0 ? -0.02f : 0.02f;
  return {0.7f + side * place.x, 0.7f + side * place.y, 0.7f + side * (place.z - float(kDistance))};
}
PhotonEstimate EvenField(const Vec3& place, const Vec3& normal, PhotonSides) {
  return {EvenLight(place, normal), EvenLight(place, Opposite(normal))};
}

void ExpectSame(const Color3& color, const Color3& expected, float tolerance = kStep) {
  EXPECT_NEAR(color.red, expected.red, tolerance);
  EXPECT_NEAR(color.green, expected.green, tolerance);
  EXPECT_NEAR(color.blue, expected.blue, tolerance);
}

class BakingScene : public test_support::RayScene {
 public:
  BakingScene() { photonDisplay = {.leastDistance = 0.5f}; }
  ~BakingScene() {
    photonDisplay = {};
    photonMap = {};
  }

  GroupRec& AddBakedGroup(bool withNormals = false) {
    GroupRec& group = AddGroup(withNormals);
    group.facetLightPlace = int32_t(std::exchange(group.facets.stride, group.facets.stride + 8));
    group.vertexLightPlace = int32_t(std::exchange(group.vertices.stride, group.vertices.stride + 8));
    return group;
  }

  static FacetRec& AddPolygon(GroupRec& group, const Corners& corners) {
    return corners.size() == 3 ? AddFacet(group, {corners[0], corners[1], corners[2]})
                               : AddFacet(group, {corners[0], corners[1], corners[2], corners[3]});
  }

  int32_t AddLight(uint32_t flags, float intensity = 1) {
    LightRec& light = ownLights.emplace_back();
    light.intensity = intensity;
    LightPhotonSettings settings;
    settings.light = &light;
    settings.flags = flags;
    photonMap.lights.Append(settings);
    return int32_t(photonMap.lights.count - 1);
  }

  int32_t Bake(uint32_t flags, float intensity = 1, const LightField& field = EvenField,
               FileSpec* file = nullptr) {
    const int32_t light = AddLight(flags, intensity);
    BakeLightField(photonMap.lights[light], field, file);
    return light;
  }

 private:
  std::deque<LightRec> ownLights;
};

Color3 LightAt(FacetRec& facet, const Point& point, bool fromBehind = false) {
  static ShadingSampleRec sample;
  sample.group = facet.group;
  sample.facet = &facet;
  sample.material = &facet.group->material;
  sample.surfacePoint = point;
  sample.facetNormal = facet.VertexCount() < 3 ? Vec3{0, 0, -1} : PlaneNormal(facet);
  const Vec3& normal = sample.facetNormal;
  sample.eye = fromBehind ? Opposite(normal) : normal;
  return BakedIlluminationAt(sample);
}

class RandomPlaces {
 public:
  Point In(const Point& a, const Point& b, const Point& c) {
    double u = Share(), v = Share();
    if (u + v > 1) u = 1 - u, v = 1 - v;
    return PointAlong(PointAlong(a, Difference(b, a), u), Difference(c, a), v);
  }
  double Share() { return std::uniform_real_distribution<double>(0, 1)(state); }

 private:
  std::mt19937 state{1};
};

// However a facet is divided, light that changes evenly comes back as it was.
TEST(LightBaking, KeepsEvenLight) {
  const Corners shapes[] = {{{-4, -4, 0}, {4, -4, 0}, {-1, 4, 0}},
                            {{-4, -4, 0}, {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}},
                            {{-4, 4, 0}, {4, 4, 0}, {4, -4, 0}, {-4, -4, 0}},  // seen from its other side
                            {{-4, -4, 0}, {2, -3, 0}, {4, 3, 0}, {-3, 1, 0}},
                            {{-4, -0.3, 0}, {4, -0.3, 0}, {3, 0.3, 0}}};
  for (const float leastDistance : {0.1f, 0.37f, 0.5f, 3.0f, 0.0f, NAN}) {
    for (const double angle : {0.0, 0.4, 2.0}) {
      for (const Corners& shape : shapes) {
        BakingScene scene;
        photonDisplay.leastDistance = leastDistance;
        Corners corners;
        for (const Point& corner : shape) corners.push_back(Turned(corner, angle));
        FacetRec& facet = scene.AddPolygon(scene.AddBakedGroup(), corners);
        scene.Bake(kOnFacets);
        RandomPlaces places;
        for (int i = 0; i < 50 && !testing::Test::HasFailure(); ++i) {
          const size_t last = 2 + i % (corners.size() - 2);
          const Point point = places.In(corners[0], corners[last - 1], corners[last]);
          const Vec3 seen = PlaneNormal(facet);
          ExpectSame(LightAt(facet, point), EvenLight(Vec3Of(point), seen));
          ExpectSame(LightAt(facet, point, true), EvenLight(Vec3Of(point), Opposite(seen)));
        }
        ASSERT_FALSE(testing::Test::HasFailure())
            << shape.size() << " corners, " << leastDistance << " apart, turned by " << angle;
      }
    }
  }
}

// Reads the light of a triangle as another program does, straight from the words.
Color3 LightByWords(const BakedMesh& mesh, double w, double u, double v) {
  const uint32_t* word = mesh.words.items;
  uint32_t corner0 = word[0], corner1 = word[1], corner2 = word[2];
  word += 3;
  for (int64_t size = *word == 0 ? 0 : mesh.words.count - 3; size > 0;) {
    uint32_t kind = *word & 3, skip = *word >> 2 & 0x7FFF, secondSize = *word >> 17, middle = word[1];
    int64_t firstSize = int64_t(skip) - 2;
    if (kind == 3) {
      kind = *word >> 2, skip = word[1], secondSize = word[2], middle = word[3];
      firstSize = int64_t(skip) - 4;
    }
    bool isFirst = false;
    if (kind == 0) {
      isFirst = u < w;
      isFirst ? (corner1 = middle, u = 2 * u, w = 1 - u - v) : (corner0 = middle, w = 2 * w, u = 1 - v - w);
    } else if (kind == 1) {
      isFirst = u > v;
      isFirst ? (corner2 = middle, v = 2 * v, u = 1 - v - w) : (corner1 = middle, u = 2 * u, v = 1 - u - w);
    } else {
      isFirst = v <= w;
      isFirst ? (corner2 = middle, v = 2 * v, w = 1 - u - v) : (corner0 = middle, w = 2 * w, v = 1 - u - w);
    }
    word += isFirst ? skip - firstSize : skip;
    size = isFirst ? firstSize : int64_t(secondSize);
  }
  const auto front = [&](uint32_t vertex) { return UnpackColorExp(mesh.colors[2 * vertex]); };
  return front(corner0) * float(w) + front(corner1) * float(u) + front(corner2) * float(v);
}

TEST(LightBaking, DescribesTheMeshForOthers) {
  for (const float leastDistance : {0.05f, 0.7f, 20.0f}) {
    BakingScene scene;
    photonDisplay.leastDistance = leastDistance;
    GroupRec& group = scene.AddBakedGroup();
    const Point a{-4, -4, 20}, b{5, -3, 20}, c{-1, 4, 20};
    scene.AddPolygon(group, {a, b, c});
    scene.Bake(kOnFacets, 1, [](const Vec3& place, const Vec3&, PhotonSides) {
      return PhotonEstimate{EvenLight(place, {0, 0, 1}), {}};
    });
    ASSERT_EQ(group.bakedMesh->words.count > 1 << 17,
              leastDistance < 0.1f);  // some sizes need their long form
    RandomPlaces places;
    for (int i = 0; i < 100; ++i) {
      double u = places.Share(), v = places.Share();
      if (u + v > 1) u = 1 - u, v = 1 - v;
      const Point point = PointAlong(PointAlong(a, Difference(b, a), u), Difference(c, a), v);
      ExpectSame(LightByWords(*group.bakedMesh, 1 - u - v, u, v), EvenLight(Vec3Of(point), {0, 0, 1}));
    }
  }
}

int PartsOfEdge(double length) {
  BakingScene scene;
  photonDisplay.leastDistance = 1;
  scene.AddPolygon(scene.AddBakedGroup(), {{0, 0, 9}, {length, 0, 9}, {0, 0.5, 9}});
  int count = 0;
  scene.Bake(kOnFacets, 1, [&](const Vec3& place, const Vec3&, PhotonSides) {
    count += place.y == 0;
    return PhotonEstimate();
  });
  return count - 1;
}

TEST(LightBaking, DividesEdgesByTheirLength) {
  EXPECT_EQ(PartsOfEdge(1.04), 1);
  EXPECT_EQ(PartsOfEdge(1.06), 2);
  EXPECT_EQ(PartsOfEdge(2.5), 2);
  EXPECT_EQ(PartsOfEdge(3), 4);
  EXPECT_EQ(PartsOfEdge(1000), 128);
}

// A file fits the scene as long as the mesh is the same from wherever the camera looks.
TEST(LightBaking, DividesFacetsAlikeInEachView) {
  const auto meshOf = [](double scale, double angle) {
    BakingScene scene;
    photonDisplay.leastDistance = float(scale);
    GroupRec& group = scene.AddBakedGroup();
    Corners corners;
    for (const Point& corner : {Point{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}}) {
      const Point turned = Turned(corner, angle);
      corners.push_back({turned.x * scale, turned.y * scale, turned.z * scale});
    }
    scene.AddPolygon(group, corners);
    scene.Bake(kOnFacets);
    return std::vector<uint32_t>(group.bakedMesh->words.begin(), group.bakedMesh->words.end());
  };
  const std::vector<uint32_t> mesh = meshOf(1, 0);
  EXPECT_GT(mesh.size(), 100u);
  for (const double angle : {0.3, 1.0, 2.9}) {
    for (const double scale : {1.0, 300.0, 1 / 300.0})
      EXPECT_EQ(meshOf(scale, angle), mesh) << angle << ' ' << scale;
  }
}

// Steep light shows each crack: both sides of an edge must end in the same colours.
TEST(LightBaking, LeavesNoCracks) {
  BakingScene scene;
  GroupRec& group = scene.AddBakedGroup();
  const Point points[] = {{-4, -3, 9}, {1, -4, 9}, {5, -1, 9}, {3, 4, 9}, {-2, 3, 9}, {0.3, 0.2, 9}};
  VertexRec* vertices[6];
  for (int i = 0; i < 6; ++i) vertices[i] = scene.AddVertex(group, points[i]);
  FacetRec* facets[5];
  for (int i = 0; i < 5; ++i) {
    VertexRec *a = vertices[i], *b = vertices[(i + 1) % 5], *middle = vertices[5];
    facets[i] = i % 2 ? &scene.AddFacet(group, {a, b, middle}) : &scene.AddFacet(group, {middle, a, b});
  }
  int asked = 0;
  scene.Bake(kOnFacets, 1, [&](const Vec3& place, const Vec3&, PhotonSides) {
    ++asked;
    const float light = 1 + std::sin(5 * place.x) * std::cos(4 * place.y);
    return PhotonEstimate{{light, 0, 1}, {}};
  });
  EXPECT_EQ(asked, group.bakedMesh ? group.bakedMesh->VertexCount() : 0);  // never twice
  for (int i = 0; i < 5; ++i) {
    for (double share = 0.01; share < 1; share += 0.01) {
      const Point point = PointAlong(points[5], Difference(points[i], points[5]), share);
      ExpectSame(LightAt(*facets[i], point), LightAt(*facets[(i + 4) % 5], point), 1e-4f);
    }
  }
}

// Six squares over eight vertices.
std::vector<FacetRec*> AddBox(BakingScene& scene, GroupRec& group, bool runAlike) {
  VertexRec* corners[8];
  for (int i = 0; i < 8; ++i) {
    const Point corner{i & 1 ? 2.0 : -2.0, i & 2 ? 2.0 : -2.0, i & 4 ? 2.0 : -2.0};
    const Point tilted = Turned(corner, 0.6);
    corners[i] = scene.AddVertex(group, tilted);
  }
  constexpr std::array<int, 4> kSides[] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                           {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  std::vector<FacetRec*> facets;
  for (auto [a, b, c, d] : kSides) {
    if (!runAlike && facets.size() % 2) std::swap(b, d);
    facets.push_back(&scene.AddFacet(group, {corners[a], corners[b], corners[c], corners[d]}));
  }
  return facets;
}

// Each side has light of its own, up to its edges.
TEST(LightBaking, LightEndsAtHardEdges) {
  BakingScene scene;
  const std::vector<FacetRec*> facets = AddBox(scene, scene.AddBakedGroup(), true);
  const auto lightOf = [](const Vec3& n) { return Color3{1 + n.x / 2, 1 + n.y / 2, 1 + n.z / 2}; };
  scene.Bake(kOnFacets, 1, [&](const Vec3&, const Vec3& normal, PhotonSides) {
    return PhotonEstimate{lightOf(normal), lightOf(Opposite(normal))};
  });
  RandomPlaces places;
  for (FacetRec* facet : facets) {
    const Point point =
        places.In(facet->vertex[0]->InSpace(), facet->vertex[1]->InSpace(), facet->vertex[2]->InSpace());
    ExpectSame(LightAt(*facet, point), lightOf(PlaneNormal(*facet)), 2 * kStep);
  }
}

TEST(LightBaking, PointsAndLinesKeepLight) {
  for (const uint32_t flags : {kAtVertices, kOnFacets}) {
    BakingScene scene;
    GroupRec& group = scene.AddBakedGroup();
    const Point ends[] = {{-3, 1, 18}, {4, 2, 22}};
    FacetRec stroke;
    stroke.group = &group;
    for (int i = 0; i < 2; ++i) stroke.vertex[i] = scene.AddVertex(group, ends[i]);
    FacetRec& point = *ClcsAppendFacet(stroke);
    stroke.flags = 1;
    FacetRec& line = *ClcsAppendFacet(stroke);
    scene.Bake(flags);
    const Vec3 seen{0, 0, -1};
    ExpectSame(LightAt(point, ends[0]), EvenLight(Vec3Of(ends[0]), seen));
    for (const double share : {0.0, 0.3, 1.0}) {
      const Point place = PointAlong(ends[0], Difference(ends[1], ends[0]), share);
      ExpectSame(LightAt(line, place), EvenLight(Vec3Of(place), seen));
    }
  }
}

// Whichever way its corners or its normals turn, a surface keeps what falls on the side that shows.
TEST(LightBaking, VerticesKeepTheSideThatShows) {
  for (const bool withNormals : {false, true}) {
    for (const double normalZ : {-1, 1}) {
      for (const bool isTurned : {false, true}) {
        BakingScene scene;
        GroupRec& group = scene.AddBakedGroup(withNormals);
        Corners corners = {{-4, -4, 9}, {4, -4, 9}, {4, 4, 9}, {-4, 4, 9}};
        if (isTurned) std::reverse(corners.begin(), corners.end());
        FacetRec& facet = scene.AddPolygon(group, corners);
        for (int i = 0; withNormals && i < 4; ++i) {
          facet.vertex[i]->At<Vec3>(group.normalPlace) = {0, 0, float(normalZ)};
        }
        scene.Bake(kAtVertices, 0.5f);
        scene.Bake(kAtVertices, 1);
        RandomPlaces places;
        const Point point = places.In(corners[0], corners[1], corners[2]);
        ExpectSame(LightAt(facet, point), EvenLight(Vec3Of(point), {0, 0, -1}) * 1.5f, 3 * kStep);
      }
    }
  }
}

// The corners of a box look to the side that shows of each facet, whichever way these run round.
TEST(LightBaking, VerticesOfABoxLookOutwards) {
  for (const bool runAlike : {false, true}) {
    BakingScene scene;
    const std::vector<FacetRec*> facets = AddBox(scene, scene.AddBakedGroup(), runAlike);
    scene.Bake(kAtVertices, 1, [](const Vec3&, const Vec3& normal, PhotonSides) {
      return PhotonEstimate{{1 + normal.x, 1 + normal.y, 1 + normal.z}, {}};
    });
    int seen = 0;
    for (FacetRec* facet : facets) {
      const Vec3 shown = PlaneNormal(*facet);
      const Vec3 corner = Vec3Of(facet->vertex[0]->InSpace());
      if (Vec3Dot(shown, {corner.x, corner.y, corner.z - float(kDistance)}) < 0) continue;  // it is behind
      ++seen;
      for (int i = 0; i < 4; ++i) {
        const auto [x, y, z] = LightAt(*facet, facet->vertex[i]->InSpace());
        EXPECT_NEAR(Vec3Dot({x - 1, y - 1, z - 1}, shown), std::sqrt(1 / 3.0), 0.01);
      }
    }
    EXPECT_EQ(seen, 3);
  }
}

// Corners across a quadrangle that is smaller than the mesh share their light, each place with its neighbours
// only: along a strip it still changes.
TEST(LightBaking, SmallQuadranglesBlendTheirCorners) {
  BakingScene scene;
  photonDisplay.leastDistance = 2;
  GroupRec& group = scene.AddBakedGroup();
  constexpr int kColumns = 40;
  VertexRec* rows[2][kColumns + 1];
  for (int row = 0; row < 2; ++row) {
    for (int i = 0; i <= kColumns; ++i) rows[row][i] = scene.AddVertex(group, {i - 20.0, double(row), 25});
  }
  std::vector<FacetRec*> facets;
  for (int i = 0; i < kColumns; ++i) {
    facets.push_back(&scene.AddFacet(group, {rows[0][i], rows[0][i + 1], rows[1][i + 1], rows[1][i]}));
  }
  scene.Bake(kOnFacets, 1, [](const Vec3& place, const Vec3&, PhotonSides) {
    const float light = 1 + place.x / 40;
    return PhotonEstimate{{light, light, light}, {light, light, light}};
  });
  for (int i = 1; i < kColumns - 1; ++i) {
    const double x = i - 19.5;
    EXPECT_NEAR(LightAt(*facets[size_t(i)], {x, 0.5, 25}).red, 1 + x / 40, 2 * kStep);
  }
}

TEST(LightBaking, ShowsEdgesOfTheMesh) {
  BakingScene scene;
  photonDisplay = {.leastDistance = 4, .showsEdges = true, .edgeColor = {0, 0, 9}};
  FacetRec& facet = scene.AddPolygon(scene.AddBakedGroup(), {{0, 0, 9}, {8, 0, 9}, {0, 8, 9}});
  scene.Bake(kOnFacets);
  EXPECT_EQ(LightAt(facet, {4, 4, 9}).blue, 9);
  EXPECT_EQ(LightAt(facet, {2, 2, 9}).blue, 9);  // from the corner to the middle of the longest edge
  EXPECT_LT(LightAt(facet, {1, 2.3, 9}).blue, 1);
}

// ---- Files ----

// Two facets of each kind, in two groups of which a light leaves out one.
struct FileScene : BakingScene {
  FileScene() {
    for (GroupRec* group : {&AddBakedGroup(), &AddBakedGroup(), &AddBakedGroup()}) {
      facets.push_back(&AddPolygon(*group, {{-4, -4, 18}, {4, -4, 18}, {4, 4, 22}, {-4, 4, 22}}));
      facets.push_back(&AddPolygon(*group, {{-4, -4, 18}, {4, -4, 18}, {0, -9, 22}}));
    }
    static uint8_t all = 0xFF;
    groups.first->next->excludedLights = &all;
  }

  std::vector<Color3> Light() {
    std::vector<Color3> light;
    RandomPlaces places;
    for (FacetRec* facet : facets) {
      for (int i = 0; i < 20; ++i) {
        light.push_back(LightAt(*facet, places.In(facet->vertex[0]->InSpace(), facet->vertex[1]->InSpace(),
                                                  facet->vertex[2]->InSpace())));
      }
    }
    return light;
  }

  std::string Baked(uint32_t flags, float intensity, const LightField& field = EvenField) {
    FileSpec* file;
    AnioSpecFromPath((folder / "light").c_str(), &file);
    BfioCreateWrite(file);
    Bake(flags, intensity, field, file);
    BfioCloseWrite(file);
    return folder.Read("light");
  }

  bool Load(const std::string& bytes, uint32_t flags, float intensity, uint32_t headFlags = ~0u) {
    const int32_t light = AddLight(flags, intensity);
    FileSpec* file;
    AnioSpecFromPath(folder.Write("light", bytes).c_str(), &file);
    photonMap.lights[light].file = file;
    errors.QuietFlag = true;
    BfioOpenRead(file);
    PhotonFileHead head;
    head.flags = headFlags;
    if (room > 0) HeapReserve(int64_t(HeapFreeBudget() - room));
    const bool fits = PhmpLoadBakedLight(light, head);
    BfioCloseRead(file);
    errors.QuietFlag = errors.AbortFlag = false;
    return fits;
  }

  test_support::TemporaryFolder folder;
  std::vector<FacetRec*> facets;
  uint64_t room = 0;  // of memory, for what a file brings; 0: enough
};

bool AreSame(const std::vector<Color3>& a, const std::vector<Color3>& b) {
  return std::ranges::equal(a, b, [](const Color3& x, const Color3& y) { return LargestPart(x - y) == 0; });
}

PhotonEstimate OtherField(const Vec3& place, const Vec3&, PhotonSides) {
  return {{0.1f, place.x * place.x, 3}, {1, 2, 3}};
}

TEST(LightBaking, FilesGiveTheSameLight) {
  for (const uint32_t flags : {kAtVertices, kOnFacets}) {
    std::string first, second;
    std::vector<Color3> baked;
    {
      FileScene scene;
      first = scene.Baked(flags, 0.7f);
      second = scene.Baked(flags, 2, OtherField);
      baked = scene.Light();
    }
    FileScene scene;
    EXPECT_TRUE(scene.Load(first, flags, 0.7f));
    EXPECT_TRUE(scene.Load(second, flags, 2));
    const std::vector<Color3> loaded = scene.Light();
    EXPECT_TRUE(AreSame(loaded, baked));
    EXPECT_GT(loaded[0].red, 0.5f);
    EXPECT_EQ(loaded[40].red, 0);  // of the group that is left out
  }
}

// Another renderer may have divided the facets in another way. What is baked later goes into its mesh.
TEST(LightBaking, TakesOtherMeshes) {
  std::string coarse;
  {
    FileScene scene;
    photonDisplay.leastDistance = 3;
    coarse = scene.Baked(kOnFacets, 1);
  }
  FileScene scene;
  ASSERT_TRUE(scene.Load(coarse, kOnFacets, 1));
  const std::vector<Color3> once = scene.Light();
  scene.Bake(kOnFacets);
  const std::vector<Color3> twice = scene.Light();
  for (size_t i = 0; i < once.size(); ++i) ExpectSame(twice[i], once[i] * 2, 4 * kStep);
}

// Files of older versions have their sides by the way in which the camera saw them.
TEST(LightBaking, ShowsTheFrontOfOldFilesFromBothSides) {
  const LightField twoSides = [](const Vec3&, const Vec3&, PhotonSides) {
    return PhotonEstimate{{0.8f, 0.8f, 0.8f}, {0.1f, 0.1f, 0.1f}};
  };
  const std::string file = FileScene().Baked(kOnFacets, 1, twoSides);
  for (const float translucency : {0.0f, 0.5f}) {
    FileScene scene;
    groups.first->material.translucency = {translucency, translucency, translucency};
    ASSERT_TRUE(scene.Load(file, kOnFacets, 1, 0));
    for (const bool fromBehind : {false, true}) {
      EXPECT_NEAR(LightAt(*scene.facets[0], {0, 0, 20}, fromBehind).red, 0.8 + 0.1 * translucency, 2 * kStep);
    }
  }
}

bool IsDark(const std::vector<Color3>& light) {
  return std::ranges::all_of(light, [](const Color3& color) { return LargestPart(color) == 0; });
}

std::string CoarseFile(uint32_t flags) {
  FileScene scene;
  photonDisplay.leastDistance = 3;
  return scene.Baked(flags, 1);
}

TEST(LightBaking, RefusesShortFiles) {
  for (const uint32_t flags : {kAtVertices, kOnFacets}) {
    const std::string whole = CoarseFile(flags);
    FileScene scene;
    for (size_t length = 0; length < whole.size(); length += 3) {
      ASSERT_FALSE(scene.Load(whole.substr(0, length), flags, 1)) << length;
      ASSERT_TRUE(IsDark(scene.Light())) << length;
    }
    EXPECT_TRUE(scene.Load(whole, flags, 1));
  }
}

// A changed number either changes colours only, or the file is refused.
TEST(LightBaking, SurvivesDamagedFiles) {
  const std::string whole = CoarseFile(kOnFacets);
  int refused = 0, loaded = 0;
  auto scene = std::make_unique<FileScene>();
  for (size_t place = 0; place < whole.size(); place += 4) {
    for (const uint32_t change : {1u, 4u, 1u << 17, 0xFFFFFFFFu}) {
      std::string damaged = whole;
      auto* number = reinterpret_cast<uint8_t*>(&damaged[place]);
      StoreBigEndian(number, LoadBigEndian<uint32_t>(number) ^ change);
      const bool fits = scene->Load(damaged, kOnFacets, 1);
      ++(fits ? loaded : refused);
      ASSERT_EQ(IsDark(scene->Light()), !fits);
      if (!fits) continue;
      scene.reset();
      scene = std::make_unique<FileScene>();
    }
  }
  EXPECT_GT(refused, 100);
  EXPECT_GT(loaded, 100);
}

// ---- Limits ----

TEST(LightBaking, TellsWantOfMemoryFromABadFile) {
  for (const uint32_t flags : {kAtVertices, kOnFacets}) {
    const std::string whole = CoarseFile(flags);
    int refused = 0;
    for (uint64_t room = 64; room < 8192; room += 64) {
      FileScene scene;
      scene.room = room;
      if (!scene.Load(whole, flags, 1)) {
        ++refused;
        EXPECT_EQ(errors.kind, kOutOfMemory) << room;
        EXPECT_EQ(errors.moduleTag, FourCC("PHMP"));
      }
      HeapReserve(-int64_t(HeapReserved()));
    }
    EXPECT_GT(refused, 0);
  }
}

TEST(LightBaking, StopsWhenTheMeshHasNoRoom) {
  BakingScene scene;
  HeapReserve(int64_t(HeapFreeBudget()) - (1 << 25));
  photonDisplay.leastDistance = 1e-6f;
  scene.AddPolygon(scene.AddBakedGroup(), {{-4, -4, 9}, {4, -4, 9}, {4, 4, 9}, {-4, 4, 9}});
  int asked = 0;
  scene.Bake(kOnFacets, 1, [&](const Vec3&, const Vec3&, PhotonSides) { return ++asked, PhotonEstimate(); });
  EXPECT_EQ(errors.kind, kOutOfMemory);
  EXPECT_EQ(errors.moduleTag, FourCC("PHMP"));
  EXPECT_EQ(errors.number, 1);
  EXPECT_EQ(asked, 0);
}

}  // namespace
}  // namespace engine
