#include "engine/lighting/luminous_shaders.h"

#include <utility>

#include "engine/surfaces/projection.h"
#include "tests/engine/shading/shaders/shader_of_test.h"
#include "tests/support/ray_scene.h"

using namespace engine;
using plugin_protocol::Float3;
using test_support::RayScene;

namespace {

// A wall of 10 x 10 that faces the eye. One step on the screen is 4 there.
struct ShiningWall {
  explicit ShiningWall(bool hasTexture = false) {
    frame.camera.projection = {};
    wall.mapFlags = kMapsObjectSpace | kMapsTextureSpace;
    if (hasTexture) {
      wall.flags |= kGroupHasTextures;
      wall.texturePlace = int32_t(wall.vertices.stride);
      wall.vertices.stride += 16;
    }
    facet = &scene.AddFacet(wall, {{-5, -5, 4}, {5, -5, 4}, {5, 5, 4}, {-5, 5, 4}});
    for (int i = 0; hasTexture && i < 4; ++i) {
      const Point& corner = facet->vertex[i]->InSpace();
      facet->vertex[i]->At<Vec3>(wall.texturePlace) = {float(corner.x / 10 + 0.5), float(corner.y / 10 + 0.5),
                                                       0};
    }
    ShdwBeginFrame(point);
  }

  // As in a frame without rays.
  void KeepOnlyTheView() {
    frame.settings.rayTracing = false;
    facet->flags &= 3;
    for (VertexRec* vertex : facet->vertex) {
      auto& [x, y, z] = vertex->position = std::exchange(vertex->InSpace(), {});
      ClcsProjectPoint(x, y, z);
    }
  }

  int AskAt(double x, double y) {
    ShdwPrepareHitSample(point, *facet, {x, y, 4}, {0, 0, -1});
    return ShdwEvaluateLuminousShaders(point.sample);
  }

  RayScene scene;
  GroupRec& wall = scene.AddGroup();
  FacetRec* facet;
  SurfacePointRec point;
};

void ExpectNear(const Float3& vector, const Float3& expected) {
  EXPECT_NEAR(vector.x, expected.x, 1e-5);
  EXPECT_NEAR(vector.y, expected.y, 1e-5);
  EXPECT_NEAR(vector.z, expected.z, 1e-5);
}

}  // namespace

TEST(LuminousShaders, AddUpTheirLight) {
  ShiningWall scene;
  EXPECT_EQ(scene.AskAt(1, 2), 0);
  ShaderOfTest first(scene.wall, kShaderSpecular), second(scene.wall, kShaderSpecular | kShaderBumps),
      lighting(scene.wall, kShaderSpecular | kShaderTakesLighting),
      tracing(scene.wall, kShaderSpecular | kShaderTraces), dark(scene.wall, kShaderBumps);
  MapListEntry** end = &scene.wall.maps;
  for (ShaderOfTest* shader : {&first, &lighting, &second, &tracing, &dark}) {
    shader->shade = [](ShaderCallRecord& call) {
      ExpectNear(call.coordinates, {1, 2, 4});
      ExpectNear(call.leftCoordinates, {1, 2, 4});  // nobody asked for it
      call.specular = {0.25f, call.coordinates.y, 0};
      call.bump = {1, 1, 1};
      call.channelAmount = 1;
    };
    shader->record.call.target = 1;
    *end = &shader->record;
    end = &shader->record.next;
  }
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(scene.AskAt(1, 2), 2);
    test_support::ExpectColor(scene.point.sample.specularSum, {0.5f, 4, 0});
    EXPECT_EQ(scene.point.sample.normal.z, -1);
    test_support::ExpectColor(scene.point.material.surface, scene.wall.material.surface);
  }
  EXPECT_EQ(lighting.calls + tracing.calls + dark.calls, 0);
}

TEST(LuminousShaders, SeeTheirPlaceAndItsNeighbors) {
  for (const auto& [hasTexture, hasRays] :
       {std::pair{false, true}, {true, true}, {false, false}, {true, false}}) {
    ShiningWall scene(hasTexture);
    if (!hasRays) scene.KeepOnlyTheView();
    ShaderOfTest shader(scene.wall, kShaderSpecular | kShaderNeighbors);
    scene.wall.maps = &shader.record;
    shader.shade = [&](ShaderCallRecord& call) {
      // On the texture neighbours are as far away, but the direction does not count.
      const float scale = hasTexture ? 0.1f : 1, middle = hasTexture ? 0.5f : 0, z = hasTexture ? 0 : 4;
      const float step = hasTexture ? 0.4f : -4;
      const float x = middle + 1 * scale, y = middle + 2 * scale;
      ExpectNear(call.coordinates, {x, y, z});
      ExpectNear(call.leftCoordinates, {x + step, y, z});
      ExpectNear(call.upCoordinates, {x, y + step, z});
      ExpectNear(call.extents, {std::fabs(step), std::fabs(step), 0});
    };
    EXPECT_EQ(scene.AskAt(1, 2), 1);
    EXPECT_EQ(shader.calls, 1);
  }
}
