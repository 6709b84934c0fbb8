#include "engine/shading/hidden_surfaces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "tests/support/facet_scene.h"

namespace engine {
namespace {

constexpr int32_t kSide = 48;
constexpr Rect kView{-kSide / 2, -kSide / 2, kSide / 2, kSide / 2, kSide, kSide};

// The facets that a sample shows, the front one first.
using Layers = std::vector<FacetRef>;

struct Random {
  double Pick(double low, double high) { return low + (high - low) * double(generator()) / 4294967296.0; }
  std::mt19937 generator{7};
};

class HiddenSurfaces : public testing::Test {
 protected:
  HiddenSurfaces() {
    for (auto& rows : rowArrays) {
      for (uint32_t*& row : rows) row = rowMemory.emplace_back(kSide + 2).data();
    }
    band->surfaceRows = rowArrays[0].data();
    band->previousRows = rowArrays[1].data();
    band->frontRows = rowArrays[2].data();
    SetBand(kView.top, kView.bottom);
  }

  void SetBand(int32_t top, int32_t bottom) {
    SetRect(band->sampleRect, kView.left, top, kView.right, bottom);
    band->pixelRect = band->sampleRect;
  }

  // All layers of the band's samples, row by row. Transparent surfaces stay in their samples, as shading
  // leaves them; opaque ones end them.
  std::vector<Layers> Peel() {
    std::vector<Layers> found(size_t(band->sampleRect.height * kSide));
    bool isMoreBehind = true;
    for (passes = 0; isMoreBehind && passes < 100; ++passes) {
      for (int32_t row = 0; row < kSide; ++row) std::fill_n(band->surfaceRows[row], kSide, 0);
      isMoreBehind = HideSurfaces(*band, passes == 0);
      for (size_t i = 0; i < found.size(); ++i) {
        uint32_t& word = band->surfaceRows[i / kSide][i % kSide];
        if (word == 0) continue;
        found[i].push_back(word);
        word = FacetOfRef(word)->flags & kFacetTransparent ? word | kShadedBit : 0;
      }
      std::swap(band->surfaceRows, band->previousRows);
      if (passes == 1) std::swap(band->surfaceRows, band->frontRows);
    }
    return found;
  }

  test_support::FacetScene scene{kSide};
  std::vector<std::vector<uint32_t>> rowMemory;
  std::array<std::array<uint32_t*, kSide>, 3> rowArrays;
  std::unique_ptr<BandRec> band = std::make_unique<BandRec>();
  int passes = 0;
};

// ---- Against rays through the samples ----

struct Triangle {
  Point a, b, c;
  FacetRef facet;
  int order;  // in which it is drawn
  bool isOpaque;
};

// The distance at which the ray through a sample meets the triangle, 0 for none.
double HitDepth(const Triangle& triangle, int32_t column, int32_t row) {
  const double dx = double(column) / kSide, dy = double(row) / kSide;
  const auto volume = [&](const Point& p, const Point& q) {
    return dx * (p.y * q.z - p.z * q.y) + dy * (p.z * q.x - p.x * q.z) + (p.x * q.y - p.y * q.x);
  };
  const double wa = volume(triangle.b, triangle.c), wb = volume(triangle.c, triangle.a),
               wc = volume(triangle.a, triangle.b);
  if (!((wa > 0 && wb > 0 && wc > 0) || (wa < 0 && wb < 0 && wc < 0))) return 0;
  const double depth = (wa * triangle.a.z + wb * triangle.b.z + wc * triangle.c.z) / (wa + wb + wc);
  return depth >= frame.camera.nearDistance ? depth : 0;
}

// Nearest first; of those at one depth the last one drawn. An opaque one is the last.
Layers LayersAlongRay(const std::vector<Triangle>& triangles, int32_t column, int32_t row) {
  struct Hit {
    double depth;
    const Triangle* triangle;
  };
  std::vector<Hit> hits;
  for (const Triangle& triangle : triangles) {
    if (const double depth = HitDepth(triangle, column, row)) hits.push_back({depth, &triangle});
  }
  std::sort(hits.begin(), hits.end(), [](const Hit& a, const Hit& b) {
    if (std::abs(a.depth - b.depth) > 1e-9) return a.depth < b.depth;
    return a.triangle->order > b.triangle->order;
  });
  Layers layers;
  for (const Hit& hit : hits) {
    layers.push_back(hit.triangle->facet);
    if (hit.triangle->isOpaque) break;
  }
  return layers;
}

// An opaque group and two transparent ones, of triangles.
class RandomTriangles : public HiddenSurfaces {
 protected:
  void Add(int place, const Point& a, const Point& b, const Point& c) {
    GroupRec& group = *drawn[place];
    const int order = place * 1000 + int(group.facets.count);
    triangles.push_back({a, b, c, scene.AddFacet(group, {a, b, c}).self, order, place == 0});
  }

  void MakeScene() {
    triangles.clear();
    scene.ForgetGroups();
    for (const int place : {0, 1, 2})
      drawn[place] = &scene.AddGroup(place == 0 ? 0u : kGroupTransparencyPass);
    // The last group has its first facet before the one that is drawn ahead of it.
    for (int i = 0; i < 30; ++i) {
      const auto corner = [&] { return Point{random.Pick(-3, 3), random.Pick(-3, 3), random.Pick(-1, 9)}; };
      const Point a = corner(), b = corner(), c = corner();
      const Point d{b.x + c.x - a.x, b.y + c.y - a.y, b.z + c.z - a.z};  // in their plane
      const int place = i % 10 == 0 ? 0 : 1 + i % 2;
      Add(place, a, b, c);
      if (i % 3 == 0) Add(place, d, a, b);
      if (i % 4 == 0) Add(2, d, a, c);
    }
  }

  void ExpectAllLayers() {
    const std::vector<Layers> found = Peel();
    size_t mostLayers = 0;
    for (size_t i = 0; i < found.size(); ++i) {
      const int32_t column = int32_t(i % kSide) + kView.left, row = int32_t(i / kSide) + band->sampleRect.top;
      const Layers expected = LayersAlongRay(triangles, column, row);
      ASSERT_EQ(found[i], expected) << "column " << column << ", row " << row;
      mostLayers = std::max(mostLayers, expected.size());
    }
    EXPECT_GE(passes, int(mostLayers));
    EXPECT_LE(passes, int(mostLayers) + 1);
  }

  Random random;
  std::vector<Triangle> triangles;
  GroupRec* drawn[3] = {};
};

TEST_F(RandomTriangles, ShowEveryLayerOnceAndInOrder) {
  for (int i = 0; i < 60; ++i) {
    MakeScene();
    for (const int32_t border : {kView.bottom, kView.top + i % kSide}) {
      SetBand(kView.top, border);
      ExpectAllLayers();
      SetBand(border, kView.bottom);
      ExpectAllLayers();
      if (HasFatalFailure()) FAIL() << "scene " << i;
    }
  }
}

// ---- Facets without a strict order ----

// By number, row after row.
std::vector<size_t> SamplesOf(const FacetRec& facet) {
  std::vector<size_t> samples;
  if (facet.flags & kFacetRemoved) return samples;
  FacetScanRec scan;
  ClcsSetupScanFacet(facet, scan, &kView);
  ClcsSetupFacetSpans(facet, scan);
  for (int32_t row = std::max(facet.firstRow, kView.top); row < kView.bottom; ++row) {
    int32_t first, last;
    if (!ClcsNextSpan(scan, row, first, last)) continue;
    for (int32_t column = first; column <= last; ++column)
      samples.push_back(size_t((row - kView.top) * kSide + column - kView.left));
  }
  return samples;
}

// Three lines and bent facets can lie in a ring, each in front of the next; with a coarse tolerance any can.
TEST_F(HiddenSurfaces, ShowTangledFacetsOnceEach) {
  Random random;
  const auto corner = [&] { return Point{random.Pick(-3, 3), random.Pick(-3, 3), random.Pick(4, 5)}; };
  for (int i = 0; i < 300; ++i) {
    frame.camera.depthTolerance = i % 2 ? 1e-10 : 0.02;
    scene.ForgetGroups();
    GroupRec& group = scene.AddGroup(kGroupTransparencyPass);
    std::vector<Layers> expected(kSide * kSide);
    for (int facetNumber = 0; facetNumber < 30; ++facetNumber) {
      const FacetRec& facet = facetNumber % 3 == 0
                                  ? scene.AddFacet(group, {corner(), corner(), corner(), corner()})
                              : facetNumber % 3 == 1 ? scene.AddFacet(group, {corner(), corner(), corner()})
                                                     : scene.AddFacet(group, {corner(), corner()}, 2);
      for (const size_t sample : SamplesOf(facet)) expected[sample].push_back(facet.self);
    }
    std::vector<Layers> found = Peel();
    for (Layers& layers : found) std::sort(layers.begin(), layers.end());
    ASSERT_EQ(found, expected) << "scene " << i;
  }
}

// ---- What covers what ----

TEST_F(HiddenSurfaces, SettleEqualDepths) {
  using Corners = std::initializer_list<Point>;
  const Corners slope = {{-2, -2, 3}, {2, -2, 7}, {2, 2, 7}, {-2, 2, 3}}, line = {{-1, 0, 4}, {1, 0, 6}},
                nearer = {{-2, -2, 2}, {2, -2, 2}, {2, 2, 2}, {-2, 2, 2}};
  struct Case {
    const char* name;
    Corners first, second;
    uint32_t firstFlags, secondFlags;
    int shown;  // at the middle
  };
  const Case cases[] = {
      {"the later surface covers the earlier one", slope, slope, 0, 0, 2},
      {"an overlay does not", slope, slope, 0, kGroupOverlay, 1},
      {"an overlay covers what lies behind it", slope, nearer, 0, kGroupOverlay, 2},
      {"an overlay is not drawn on nothing", nearer, slope, kGroupOverlay, 0, 2},
      {"a line on a surface shows", slope, line, 0, 0, 2},
      {"also when it is drawn first", line, slope, 0, 0, 1},
  };
  for (const Case& test : cases) {
    scene.ForgetGroups();
    const FacetRef first = scene.AddFacet(scene.AddGroup(test.firstFlags), test.first, 2).self;
    const FacetRef second = scene.AddFacet(scene.AddGroup(test.secondFlags), test.second, 2).self;
    const Layers layers = Peel()[size_t(-kView.top * kSide - kView.left)];
    EXPECT_EQ(layers, Layers{test.shown == 1 ? first : second}) << test.name;
  }
}

// A wall on the left, an overlay, and a pane that cuts through it: behind it on the right.
TEST_F(HiddenSurfaces, LayOverlaysOnSurfacesOnly) {
  scene.AddFacet(scene.AddGroup(0), {{-9, -9, 9}, {0, -9, 9}, {0, 9, 9}, {-9, 9, 9}});
  const FacetRef overlay =
      scene.AddFacet(scene.AddGroup(kGroupOverlay), {{-9, -9, 5}, {9, -9, 5}, {9, 9, 5}, {-9, 9, 5}}).self;
  const FacetRef pane =
      scene.AddFacet(scene.AddGroup(kGroupTransparencyPass), {{-4, -9, 3}, {4, -9, 7}, {4, 9, 7}, {-4, 9, 3}})
          .self;
  const std::vector<Layers> layers = Peel();
  const size_t middle = size_t(-kView.top * kSide - kView.left);
  EXPECT_EQ(layers[middle - 10], (Layers{pane, overlay}));
  EXPECT_EQ(layers[middle + 10], Layers{pane});
}

}  // namespace
}  // namespace engine
