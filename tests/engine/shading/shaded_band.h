#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <utility>
#include <vector>

#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/band_record.h"
#include "engine/shading/surface_shading.h"

namespace engine {

// A band of unlit rectangles that face a parallel camera. Columns and rows are x and y in camera space.
class ShadedBand : public testing::Test {
 protected:
  static constexpr Rect kRect{-16, -8, 16, 24, 32, 32};

  ShadedBand() {
    ResetErrorState();
    InitHeaps(1 << 30);
    frame = FrameState();
    frame.settings.raster.sampleRect = kRect;
    frame.settings.fullShading = true;
    frame.camera.projection.perspective = false;
    run = RunState();
    lights = LightList();
    gammaTables = GammaTables();
    for (int i = 0; i < 256; ++i) gammaTables.mapDecode[i] = float(i) / 255;
    sampleTables = {interpolants};
    band.sampleRect = kRect;
    band.sample.material = &band.material;
    band.sample.coverageMask = mask;
  }
  ~ShadedBand() override {
    lights = LightList();
    sampleTables = SampleTables();
    ResetFacetTable();
    FreeAllHeaps();
    frame = FrameState();
    run = RunState();
  }

  GroupRec& AddGroup(uint32_t shadingResolution) {
    GroupRec& group = groupStorage.emplace_back();
    group.shadingResolution = shadingResolution;
    group.facets.stride = sizeof(FacetRec);
    group.vertices.stride = sizeof(VertexRec);
    return group;
  }

  // Lets through the given share of each channel.
  GroupRec& AddGlass(uint32_t shadingResolution, const Color3& transparency) {
    GroupRec& group = AddGroup(shadingResolution);
    group.flags |= kGroupTransparent | kGroupTransparencyPass;
    group.material.transparency = transparency;
    return group;
  }

  // Covers the samples from left and top up to right and bottom, which are exclusive.
  FacetRec& AddRectangle(GroupRec& group, int left, int top, int right, int bottom, double depth,
                         ColorARGB color) {
    FacetRec facet;
    facet.flags = 3;
    facet.group = &group;
    facet.color = color;
    facet.firstRow = top;
    facet.lastRow = bottom - 1;
    facet.depthPlane[2] = depth;
    const double x[] = {left - 0.5, right - 0.5}, y[] = {top - 0.5, bottom - 0.5};
    const Point corners[] = {
        {x[0], y[0], depth}, {x[1], y[0], depth}, {x[1], y[1], depth}, {x[0], y[1], depth}};
    for (int i = 0; i < 4; ++i) {
      facet.vertex[i] = ClcsAppendVertex(&group);
      facet.vertex[i]->position = corners[i];
    }
    return *facets.emplace_back(ClcsAppendFacet(facet));
  }

  void MakeRows() {
    rowPointers.clear();
    words.clear();
    uint32_t*** const arrays[] = {&band.surfaceRows, &band.previousRows, &band.colorRows,
                                  &band.transmissionRows};
    for (uint32_t*** rows : arrays) {
      *rows = band.surfaceRows;
      if (rows != arrays[0] && !frame.layeredSamples) continue;
      auto& pointers = rowPointers.emplace_back();
      for (int i = 0; i < kRect.height; ++i) {
        pointers.push_back(words.emplace_back(kRect.width + 2).data());
        band.ExtentOf(pointers.back()) = {0, kRect.width};
      }
      *rows = pointers.data();
    }
  }

  // The facets of a sample, the nearest first.
  std::vector<const FacetRec*> LayersAt(int column, int row) const {
    std::vector<const FacetRec*> layers;
    for (const FacetRec* facet : facets) {
      const Point &first = facet->vertex[0]->position, &last = facet->vertex[2]->position;
      if (column > first.x && column < last.x && row > first.y && row < last.y) layers.push_back(facet);
    }
    std::sort(layers.begin(), layers.end(),
              [](const FacetRec* a, const FacetRec* b) { return a->depthPlane[2] < b->depthPlane[2]; });
    return layers;
  }

  void ShowLayer(size_t layer) {
    for (int row = kRect.top; row < kRect.bottom; ++row) {
      for (int column = kRect.left; column < kRect.right; ++column) {
        const std::vector<const FacetRec*> layers = LayersAt(column, row);
        const bool isShown =
            layer < layers.size() && (layer == 0 || WordAt(band.previousRows, column, row) != 0);
        WordAt(band.surfaceRows, column, row) = isShown ? layers[layer]->self : 0;
        band.hasSurfaces |= isShown;
      }
    }
  }

  void Render(int layerCount = 1) {
    MakeRows();
    band.hasSurfaces = false;
    for (int layer = 0; layer < layerCount; ++layer) {
      if (layer > 0) std::swap(band.surfaceRows, band.previousRows);
      ShowLayer(size_t(layer));
      ShadeSurfaces(band, layer == 0);
    }
  }

  static uint32_t& WordAt(uint32_t** rows, int column, int row) {
    return rows[row - kRect.top][column - kRect.left];
  }
  ColorARGB ColorAt(int column, int row) const { return ColorOfWord(WordAt(band.colorRows, column, row)); }
  ColorARGB TransmissionAt(int column, int row) const {
    return ColorOfWord(WordAt(band.transmissionRows, column, row));
  }

  std::deque<GroupRec> groupStorage;
  std::vector<FacetRec*> facets;
  std::deque<std::vector<uint32_t>> words;
  std::deque<std::vector<uint32_t*>> rowPointers;
  FacetInterpolant interpolants[10];
  uint8_t mask[8] = {};
  BandRec band;
};

}  // namespace engine
