#include "engine/shading/surface_shading.h"

#include <random>
#include <set>
#include <tuple>

#include "engine/runtime/random_numbers.h"
#include "engine/runtime/shared_tables.h"
#include "tests/engine/shading/shaded_band.h"

using namespace engine;

namespace {

using SurfaceShading = ShadedBand;

// ---- One layer ----

class RandomRectangles : public ShadedBand {
 protected:
  int Pick(int low, int high) { return low + int(random() % unsigned(high - low + 1)); }

  void AddRectangles(GroupRec& group, int count) {
    for (int i = 0; i < count; ++i) {
      const int left = Pick(kRect.left, kRect.right - 1), top = Pick(kRect.top, kRect.bottom - 1);
      AddRectangle(group, left, top, Pick(left + 1, kRect.right), Pick(top + 1, kRect.bottom),
                   Pick(1, 1 << 20),
                   {uint8_t(Pick(1, 255)), uint8_t(Pick(0, 255)), uint8_t(Pick(0, 255)), uint8_t(i)});
    }
  }

  std::mt19937 random{3};
};

// Colours that are packed with dithering draw one random number each.
size_t CountDrawsSince(uint32_t state) {
  RandomSteps random{state};
  size_t count = 0;
  for (; random.state != tables.EngineRandomState && count < 100000; ++count) random.Step();
  return count;
}

TEST_F(RandomRectangles, ShadeOnceInEachBlockWhereTheyShow) {
  frame.settings.dithering = true;
  for (const bool isRayTraced : {false, true}) {
    frame.settings.rayTracing = frame.needsRayTracer = isRayTraced;
    facets.clear();
    for (const uint32_t resolution : {1, 2, 4}) AddRectangles(AddGroup(resolution), 8);
    const uint32_t state = tables.EngineRandomState;
    Render();

    std::set<std::tuple<const FacetRec*, int, int>> shaded;
    for (int row = kRect.top; row < kRect.bottom; ++row) {
      for (int column = kRect.left; column < kRect.right; ++column) {
        const auto layers = LayersAt(column, row);
        ColorARGB expected;
        if (!layers.empty()) {
          const int size = int(layers[0]->group->shadingResolution);
          const int blockColumn = (column - kRect.left) % size;
          shaded.emplace(layers[0], column - blockColumn, (row - kRect.top) / size);
          expected = layers[0]->color;
          // Surface words keep bit 0 for their mark; pairs of columns share what that costs.
          expected.alpha = uint8_t((expected.alpha - blockColumn % 2) | 1);
        }
        ASSERT_EQ(ColorAt(column, row), expected) << column << ", " << row;
      }
    }
    EXPECT_EQ(CountDrawsSince(state), shaded.size());
  }
}

TEST_F(SurfaceShading, RaysKnowTheShareOfTheirPixel) {
  frame.settings.rayTracing = frame.needsRayTracer = true;
  struct Case {
    uint32_t resolution;
    int left, top, right, bottom;
    float weight;
    uint32_t mask;  // of the last block
  } cases[] = {
      {4, 1, 1, 3, 4, 6 / 16.0f, 0x6660}, {4, 0, 0, 8, 8, 1, 0xFFFF},      {4, 0, 0, 5, 1, 1 / 16.0f, 0x0001},
      {2, 0, 0, 4, 3, 2 / 16.0f, 0x3},    {1, 0, 0, 4, 3, 1 / 16.0f, 0x1},
  };
  for (const Case& test : cases) {
    facets.clear();
    AddRectangle(AddGroup(test.resolution), test.left, test.top, test.right, test.bottom, 1, {255, 1, 2, 3});
    Render();
    EXPECT_EQ(band.sample.sampleWeight, test.weight);
    EXPECT_EQ(test.resolution == 4 ? mask[0] | mask[1] << 8 : mask[0], test.mask);
  }
}

// ---- Layers ----

struct Variant {
  uint32_t resolution;
  bool isRayTraced, glows;
};

class LayeredShading : public ShadedBand, public testing::WithParamInterface<Variant> {
 protected:
  LayeredShading() {
    frame.layeredSamples = true;
    frame.settings.rayTracing = frame.needsRayTracer = GetParam().isRayTraced;
    frame.visibleVolumes = GetParam().glows;
  }
  uint32_t Resolution() const { return GetParam().resolution; }
};

TEST_P(LayeredShading, LightComesThroughGlassFromTheLayersBehind) {
  AddRectangle(AddGlass(Resolution(), {0.5f, 0.25f, 0}), 0, 0, 16, 16, 1, {255, 10, 20, 30});
  AddRectangle(AddGlass(Resolution(), {0.5f, 0.5f, 0.5f}), 6, 0, 24, 16, 2, {255, 40, 40, 40});
  AddRectangle(AddGroup(Resolution()), 11, 0, 20, 16, 3, {255, 200, 100, 50});
  Render(3);
  EXPECT_EQ(ColorAt(-1, 5), ColorARGB());
  EXPECT_EQ(ColorAt(5, 5), (ColorARGB{255, 10, 20, 30}));
  EXPECT_EQ(TransmissionAt(5, 5), (ColorARGB{255, 128, 64, 0}));
  EXPECT_EQ(ColorAt(7, 5), (ColorARGB{255, 30, 30, 30}));
  EXPECT_EQ(TransmissionAt(7, 5), (ColorARGB{255, 64, 32, 0}));
  EXPECT_EQ(ColorAt(12, 5), (ColorARGB{255, 80, 42, 30}));
  EXPECT_EQ(TransmissionAt(12, 5), (ColorARGB{255, 0, 0, 0}));
  EXPECT_EQ(ColorAt(17, 5), (ColorARGB{255, 140, 90, 65}));
  EXPECT_EQ(ColorAt(21, 5), (ColorARGB{255, 40, 40, 40}));
}

TEST_P(LayeredShading, OpaqueSamplesEndTheLayers) {
  FacetRec& glass = AddRectangle(AddGlass(Resolution(), {0, 0.25f, 0}), 0, 0, 8, 8, 1, {255, 10, 20, 30});
  AddRectangle(AddGlass(Resolution(), {0.5f, 0.5f, 0.5f}), 8, 0, 16, 8, 1, {255, 255, 255, 255});
  AddRectangle(AddGroup(Resolution()), 16, 0, 24, 8, 1, {255, 10, 20, 30});
  Render();
  EXPECT_EQ(WordAt(band.surfaceRows, 3, 3), glass.self | kShadedBit);
  EXPECT_EQ(WordAt(band.surfaceRows, 11, 3), 0u);  // no light can add to white
  EXPECT_EQ(WordAt(band.surfaceRows, 19, 3), 0u);
}

INSTANTIATE_TEST_SUITE_P(Variants, LayeredShading,
                         testing::Values(Variant{1, false, false}, Variant{1, false, true},
                                         Variant{2, false, false}, Variant{2, false, true},
                                         Variant{4, false, false}, Variant{4, false, true},
                                         Variant{4, true, false}, Variant{4, true, true}));

TEST_F(SurfaceShading, SamplesBehindGlassKnowWhatItLetsThrough) {
  frame.layeredSamples = frame.settings.effectOutput = true;
  AddRectangle(AddGlass(4, {0.5f, 0.25f, 0}), 0, 0, 4, 4, 1, {255, 10, 20, 30});
  AddRectangle(AddGroup(1), 0, 0, 4, 4, 2, {255, 10, 20, 30});
  Render(2);
  EXPECT_NEAR(band.sample.filterColor.red, 0.5, 0.01);
  EXPECT_NEAR(band.sample.filterColor.green, 0.25, 0.01);
  EXPECT_EQ(band.sample.filterColor.blue, 0);
}

// ---- Pictures without shading ----

TEST_F(SurfaceShading, SimplePicturesTakeFacetsAsTheyAre) {
  struct Case {
    const char* name;
    bool isLayered, isDepth, isLines, shadesFully;
    bool showsFacet;  // else its colour
  } cases[] = {
      {"flat", false, false, false, false, false},
      {"flat in layers", true, false, false, false, false},
      {"depth", false, true, false, true, true},
      {"depth in layers", true, true, false, true, true},
      {"flat depth in layers", true, true, false, false, true},
      {"lines", false, false, true, false, true},
  };
  const FacetRec& facet = AddRectangle(AddGroup(1), 0, 0, 4, 4, 1, {255, 10, 20, 30});
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    frame.layeredSamples = test.isLayered;
    frame.settings.singleSample = test.isDepth;
    frame.settings.lineMode = test.isLines;
    frame.settings.fullShading = test.shadesFully;
    Render();
    EXPECT_EQ(WordAt(band.colorRows, 3, 3), test.showsFacet ? facet.self : WordOfColor(facet.color));
    EXPECT_EQ(WordAt(band.colorRows, 4, 3), 0u);
  }
}

}  // namespace
