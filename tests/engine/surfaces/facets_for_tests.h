#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

#include "engine/runtime/frame_state.h"
#include "engine/surfaces/projection.h"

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
    frame.settings.sampleRect = kView;
    SetScale(frame.camera.projection, 50);
  }
  ~SurfacesTest() override { frame = FrameState(); }

  static void UseOrthographicCamera() {
    frame.camera.projection.perspective = false;
    frame.camera.nearDistance = -1e99;
  }

  static constexpr Rect kView{-50, -50, 50, 50, 100, 100};
};

}  // namespace engine
