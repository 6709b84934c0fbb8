#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

// A facet with a group and vertices of its own.
struct LooseFacet {
  GroupRec group;
  VertexRec vertices[4];
  FacetRec facet;

  explicit LooseFacet(std::initializer_list<Point> corners) {
    facet.flags = uint32_t(corners.size()) - 1;
    facet.group = &group;
    for (size_t i = 0; i < corners.size(); ++i) {
      vertices[i].position = corners.begin()[i];
      facet.vertex[i] = &vertices[i];
    }
  }
  LooseFacet(const LooseFacet&) = delete;

  void SetWidths(float start, float end) { facet.line.width[0] = start, facet.line.width[1] = end; }
  void Project() {
    for (int i = 0; i < facet.VertexCount(); ++i) {
      Point& position = vertices[i].position;
      ClcsProjectPoint(position.x, position.y, position.z);
    }
  }
};

inline void SetScale(Projection& projection, double scale) {
  projection.scale = scale;
  projection.inverseScale = 1 / scale;
}

// A frame whose view is 100 samples wide and high.
class SurfacesTest : public testing::Test {
 protected:
  SurfacesTest() {
    frame = FrameState();
    frame.settings.raster.sampleRect = kView;
    SetScale(frame.camera.projection, 50);
  }
  ~SurfacesTest() override { frame = FrameState(); }

  static void UseOrthographicCamera() {
    frame.camera.projection.perspective = false;
    frame.camera.nearDistance = -1e99;
  }

  static constexpr Rect kView{-50, -50, 50, 50, 100, 100};
};

// The same with a group in camera space, before its surfaces are calculated.
class GroupSurfacesTest : public SurfacesTest {
 protected:
  GroupSurfacesTest() {
    ResetErrorState();
    InitHeaps(1 << 30);
    facetTable = {};
    lights = {};
    Begin(false);
  }
  ~GroupSurfacesTest() override {
    lights = {};
    ResetFacetTable();
    FreeAllHeaps();
    ResetErrorState();
  }

  void Begin(bool rayTracing) {
    frame.counters = {};
    frame.settings.rayTracing = rayTracing;
    rayTracedBounds = {};
    group = {};
    group.renderingLevel = 3;
    group.flags = kGroupVisible;
    group.facets.stride = rayTracing ? sizeof(FacetRec) : kPlainFacetSize;
    group.vertices.stride = rayTracing ? 48 : 24;
  }

  VertexRec* AddVertex(const Point& position) {
    VertexRec* vertex = ClcsAppendVertex(&group);
    vertex->position = position;
    return vertex;
  }

  FacetRec* Add(const std::vector<VertexRec*>& corners, uint32_t flags = 0) {
    FacetRec facet;
    facet.group = &group;
    facet.flags = flags | uint32_t(corners.size() - 1);
    std::ranges::copy(corners, facet.vertex);
    return ClcsAppendFacet(facet);
  }

  FacetRec* Add(const std::vector<Point>& corners) {
    std::vector<VertexRec*> vertices;
    for (const Point& corner : corners) vertices.push_back(AddVertex(corner));
    return Add(vertices);
  }

  void RunPasses() {
    ClcsCheckFacets(&group);
    ClcsCalcCoordinates(&group);
    ClcsCalcSurfaces(&group);
  }

  GroupRec group;
};

}  // namespace engine
