#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/record_stores.h"
#include "tests/engine/runtime/engine_files.h"

// The facets of a group as the numbers of their vertices, such as "0123, 456(7)". A corner in brackets is the
// one that a triangle lost.
inline std::string FacetText(engine::GroupRec* group) {
  const auto number = [&](const engine::VertexRec* vertex) {
    return std::to_string(engine::ClcsVertexIndex(group, vertex));
  };
  std::string text;
  engine::ForEachRecord<engine::FacetRec>(group->facets, [&](const engine::FacetRec& facet) {
    if (!text.empty()) text += ", ";
    for (int i = 0; i < facet.VertexCount(); ++i) text += number(facet.vertex[i]);
    if (facet.VertexCount() == 3 && facet.vertex[3]) text += "(" + number(facet.vertex[3]) + ")";
    return true;
  });
  return text;
}

// A group whose vertices have room for every part; its flags say which ones count.
class GroupFixture : public EngineFiles {
 protected:
  GroupFixture() {
    group.normalPlace = 24;
    group.colorPlace = 36;
    group.texturePlace = 40;
    group.bumpPlace = 52;
    group.motionPlace = 88;
    Clear();
  }
  ~GroupFixture() override {
    engine::ResetFacetTable();
    engine::frame = {};
  }

  void Clear() {
    engine::FreeRecordStore(group.vertices);
    engine::FreeRecordStore(group.facets);
    group.vertices.stride = 104;
    group.facets.stride = engine::kPlainFacetSize;
  }

  engine::VertexRec& Vertex(uint32_t number) { return *engine::ClcsVertexAt(&group, number); }
  engine::Vec3& Normal(uint32_t number) { return Vertex(number).At<engine::Vec3>(group.normalPlace); }
  engine::Vec3& Motion(uint32_t number) { return Vertex(number).At<engine::Vec3>(group.motionPlace); }

  engine::GroupRec group;
};

inline void ExpectNear(const auto& point, double x, double y, double z, double tolerance = 1e-6) {
  EXPECT_NEAR(point.x, x, tolerance);
  EXPECT_NEAR(point.y, y, tolerance);
  EXPECT_NEAR(point.z, z, tolerance);
}
