#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <vector>

#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_records.h"

namespace engine {

// A band with rows of its own. Pixels with several samples have a margin of one pixel on each side.
struct SampleBand {
  std::vector<std::vector<uint32_t>> colors, transmissions;
  std::vector<uint32_t*> colorRows, transmissionRows;
  BandRec band;

  SampleBand(int32_t width, int32_t height) {
    const int32_t side = frame.settings.raster.samplesPerSide, margin = side > 1 ? 2 : 0;
    SetRect(band.pixelRect, 0, 0, width, height);
    SetRect(band.sampleRect, 0, 0, (width + margin) * side, (height + margin) * side);
    const auto addRows = [&](auto& rows, auto& pointers) {
      rows.assign(size_t(band.sampleRect.height), std::vector<uint32_t>(size_t(band.sampleRect.width) + 2));
      for (auto& row : rows) {
        pointers.push_back(row.data());
        band.ExtentOf(row.data()) = {0, band.sampleRect.width};
      }
    };
    addRows(colors, colorRows);
    addRows(transmissions, transmissionRows);
    band.colorRows = colorRows.data();
    band.transmissionRows = transmissionRows.data();
    band.hasSurfaces = true;
  }
  SampleBand(const SampleBand&) = delete;
};

class SamplingTest : public testing::Test {
 protected:
  SamplingTest() {
    ResetErrorState();
    InitHeaps(1 << 20);
    frame = FrameState();
    gammaTables = GammaTables();
    samplingState = SamplingState();
    frame.settings.raster.samplesPerSide = 1;
  }
  ~SamplingTest() override {
    ResetFacetTable();
    FreeAllHeaps();
    ResetErrorState();
  }

  FacetRef AddFacet(const FacetRec& facet) {
    FacetRec* block = &facets.emplace_back(facet);
    return MakeFacetRef(AddFacetBlock(reinterpret_cast<uint8_t*>(block), sizeof(FacetRec)), 0);
  }

 private:
  std::deque<FacetRec> facets;
};

}  // namespace engine
