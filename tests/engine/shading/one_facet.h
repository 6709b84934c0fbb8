#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <ostream>

#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/light_record.h"
#include "engine/shading/band_record.h"
#include "engine/shading/facet_preparation.h"
#include "engine/shading/sample_shading.h"
#include "tests/support/light_answers.h"

namespace engine {

struct TestVertex {
  VertexRec record;
  Vec3 normal;
  ColorARGB color;
  Vec3 motion;  // where it was in the previous frame
};

// One facet that faces a parallel camera, and a band to shade it in. Columns and rows are x and y in camera
// space, without gamma, and no light shines.
class OneFacet : public testing::Test {
 protected:
  static constexpr double kDepth = 10;

  OneFacet() {
    ResetErrorState();
    frame = {};
    frame.camera.projection.perspective = frame.camera.motionProjection.perspective = false;
    run = {};
    lights = {};
    gammaTables = {};
    for (int i = 0; i < 256; ++i) gammaTables.mapDecode[i] = float(i) / 255;
    sampleTables = {.interpolants = interpolants};

    group.flags = kGroupInPass;
    group.normalPlace = offsetof(TestVertex, normal);
    group.colorPlace = offsetof(TestVertex, color);
    group.motionPlace = offsetof(TestVertex, motion);
    group.renderingLevel = 2;
    facet.group = &group;
    facet.color = {255, 255, 255, 255};
    facet.depthPlane[2] = kDepth;
    band.facet = &facet;
    band.sampleRect = {0, 0, 64, 64, 64, 64};
    band.sample.material = &band.material;
    band.sample.lightAnswers = test_support::MakeRoomForLightAnswers();
    SetCorners({{0, 0, kDepth}, {16, 0, kDepth}, {16, 16, kDepth}, {0, 16, kDepth}});
  }
  ~OneFacet() override { sampleTables = {}; }

  void SetCorners(std::initializer_list<Point> corners) {
    facet.flags = uint32_t(corners.size()) - 1;
    std::fill(std::begin(facet.vertex), std::end(facet.vertex), nullptr);
    int i = 0;
    for (const Point& corner : corners) {
      vertices[i].record.position = corner;
      facet.vertex[i] = &vertices[i].record;
      ++i;
    }
  }

  ColorARGB Shade(int32_t column, int32_t row) {
    ShadeSample(band, column, row, column, row);
    return ColorOfWord(band.colorWord);
  }

  void UsePerspective() {
    frame.camera.projection.perspective = true;
    facet.depthPlane[2] = -1 / kDepth;
    for (TestVertex& vertex : vertices) vertex.record.position.z = -1 / kDepth;
  }

  GroupRec group;
  FacetRec facet;
  TestVertex vertices[4];
  FacetInterpolant interpolants[10];
  BandRec band;
};

inline std::ostream& operator<<(std::ostream& out, ColorARGB color) {
  return out << '(' << int(color.alpha) << ", " << int(color.red) << ", " << int(color.green) << ", "
             << int(color.blue) << ')';
}

}  // namespace engine
