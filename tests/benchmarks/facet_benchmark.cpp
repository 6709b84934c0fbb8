#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"

// What a frame does for every facet, row and sample.
namespace engine {
namespace {

struct Triangles {
  static constexpr int kCount = 1024;
  GroupRec group;
  VertexRec vertices[kCount][3];
  FacetRec facets[kCount];
  Rect band{-100, -500, 100, 500, 1000, 200};

  explicit Triangles(double size) {
    frame = FrameState();
    frame.settings.raster.sampleRect = band;
    std::mt19937 random(1);
    const auto draw = [&](double range) {
      return std::uniform_real_distribution<double>(-range, range)(random);
    };
    for (int i = 0; i < kCount; ++i) {
      const double x = draw(400), y = draw(60);
      for (int k = 0; k < 3; ++k) {
        vertices[i][k].position = {x + draw(size), y + draw(size), -0.2 + draw(0.01)};
        facets[i].vertex[k] = &vertices[i][k];
      }
      facets[i].flags = 2;
      facets[i].group = &group;
      FacetScanRec scan;
      bool facing;
      ClcsSetupScanFacet(facets[i], scan, nullptr);
      ClcsFacetDepthPlane(scan, facets[i].depthPlane, facing);
      ClcsFacetScanRows(scan, 0, facets[i].firstRow, facets[i].lastRow);
    }
  }
};

void ScanFacets(benchmark::State& state) {
  Triangles triangles(double(state.range(0)));
  FacetScanRec scan;
  for (auto _ : state) {
    int32_t sum = 0;
    for (const FacetRec& facet : triangles.facets) {
      ClcsSetupScanFacet(facet, scan, &triangles.band);
      ClcsSetupFacetSpans(facet, scan);
      for (int32_t row = facet.firstRow; row <= facet.lastRow; ++row) {
        int32_t first, last;
        if (ClcsNextSpan(scan, row, first, last)) sum += last - first;
      }
    }
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * Triangles::kCount);
}
BENCHMARK(ScanFacets)->Arg(2)->Arg(40);

void FindSurfacePositions(benchmark::State& state) {
  Triangles triangles(40);
  FacetSampleRec facetSample;
  ClcsSetupFacetSample(triangles.group, triangles.facets[0], facetSample);
  for (auto _ : state) {
    float sum = 0;
    for (int column = 0; column < 1000; ++column) {
      const Point point = ClcsProjectOnFacetPlane(triangles.facets[0], column, 3);
      sum += SurfacePositionOf(facetSample, point).u;
    }
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(FindSurfacePositions);

}  // namespace
}  // namespace engine
