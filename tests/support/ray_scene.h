#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <initializer_list>
#include <memory>
#include <vector>

#include "engine/lighting/area_lights/part_sampling.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/surface_passes.h"
#include "tests/support/light_answers.h"

namespace test_support {

inline void ExpectColor(const engine::Color3& color, const engine::Color3& expected) {
  EXPECT_NEAR(color.red, expected.red, 1e-5);
  EXPECT_NEAR(color.green, expected.green, 1e-5);
  EXPECT_NEAR(color.blue, expected.blue, 1e-5);
}

// Groups of facets in camera space for rays to hit, without any file:
//
//   RayScene scene;
//   engine::GroupRec& glass = scene.AddGroup();
//   scene.AddFacet(glass, {{-1, -1, 5}, {1, -1, 5}, {0, 1, 5}});
//   scene.Prepare();
class RayScene {
 public:
  RayScene() {
    engine::ResetErrorState();
    engine::InitHeaps(uint64_t{1} << 30);
    engine::frame = engine::FrameState();
    engine::frame.settings.rayTracing = engine::frame.needsRayTracer = true;
    engine::frame.settings.raster.antialiasing = false;
    engine::BuildByteFractionTable();
    engine::gammaTables = engine::GammaTables();
    std::copy(std::begin(engine::tables.ByteFractionTable), std::end(engine::tables.ByteFractionTable),
              engine::gammaTables.mapDecode);
    Forget();
    MakeRoomForLightAnswers();
  }
  ~RayScene() {
    Forget();
    engine::FreeAllHeaps();
    engine::frame = engine::FrameState();
  }
  RayScene(const RayScene&) = delete;

  // All rays see it.
  engine::GroupRec& AddGroup(bool withNormals = false) {
    engine::GroupRec& group = *ownGroups.emplace_back(std::make_unique<engine::GroupRec>());
    group.flags = engine::kGroupCastsShadows | engine::kGroupReflected | engine::kGroupRefracted |
                  engine::kGroupVisible | engine::kGroupInPass;
    group.featureFlags = engine::kFeatureCastsShadows;
    group.renderingLevel = 3;
    group.material.diffuseFactors = {1, 1, 1};
    group.material.ambientReflectance = {1, 1, 1};
    group.facets.stride = sizeof(engine::FacetRec);
    group.vertices.stride = 2 * sizeof(engine::Point);
    if (withNormals) {
      group.flags |= engine::kGroupHasNormals;
      group.normalPlace = int32_t(group.vertices.stride);
      group.vertices.stride += 16;
    }
    engine::GroupList& list = engine::groups;
    group.previous = list.last;
    (list.last ? list.last->next : list.first) = &group;
    return *(list.last = &group);
  }

  static engine::VertexRec* AddVertex(engine::GroupRec& group, const engine::Point& position) {
    engine::VertexRec* vertex = engine::ClcsAppendVertex(&group);
    vertex->position = vertex->InSpace() = position;
    engine::Point &minimum = engine::rayTracedBounds.minimum, &maximum = engine::rayTracedBounds.maximum;
    minimum = {std::fmin(minimum.x, position.x), std::fmin(minimum.y, position.y),
               std::fmin(minimum.z, position.z)};
    maximum = {std::fmax(maximum.x, position.x), std::fmax(maximum.y, position.y),
               std::fmax(maximum.z, position.z)};
    return vertex;
  }

  static engine::FacetRec& AddFacet(engine::GroupRec& group,
                                    std::initializer_list<engine::VertexRec*> vertices) {
    engine::FacetRec facet;
    facet.group = &group;
    facet.flags = uint32_t(vertices.size() - 1);
    facet.color = {255, 255, 255, 255};
    std::copy(vertices.begin(), vertices.end(), facet.vertex);
    engine::ClcsFacetPlane(facet);
    return *engine::ClcsAppendFacet(facet);
  }
  static engine::FacetRec& AddFacet(engine::GroupRec& group, std::initializer_list<engine::Point> corners) {
    engine::VertexRec* vertex[4] = {};
    for (const engine::Point& corner : corners) vertex[&corner - corners.begin()] = AddVertex(group, corner);
    return vertex[3] ? AddFacet(group, {vertex[0], vertex[1], vertex[2], vertex[3]})
                     : AddFacet(group, {vertex[0], vertex[1], vertex[2]});
  }

  static void Prepare(uint32_t recursion = 10) { engine::RaytSetup(recursion, 0); }

 private:
  static void Forget() {
    engine::RaytReset();
    engine::ForgetPartRooms();
    engine::groups = engine::GroupList();
    engine::lights = engine::LightList();
    engine::rayTracedBounds = engine::RayTracedBounds();
    engine::ResetFacetTable();
  }

  std::vector<std::unique_ptr<engine::GroupRec>> ownGroups;
};

}  // namespace test_support
