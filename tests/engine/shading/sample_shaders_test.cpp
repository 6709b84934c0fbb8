#include <array>
#include <cmath>

#include "engine/runtime/vector_math.h"
#include "tests/engine/shading/one_facet.h"
#include "tests/engine/shading/shaders/shader_of_test.h"

using namespace engine;
using plugin_protocol::Float3;

namespace {

// Shaders on a facet whose object is the camera's space.
class SampleShaders : public OneFacet {
 protected:
  SampleShaders() {
    group.mapFlags = kMapsObjectSpace;
    sampleTables.cells = reinterpret_cast<uint8_t*>(cells.data());
    sampleTables.cellSize = sizeof(Cell);
  }

  void SetList(std::initializer_list<MapListEntry*> entries) {
    MapListEntry** end = &group.maps;
    for (MapListEntry* entry : entries) {
      *end = entry;
      end = &entry->next;
    }
    *end = nullptr;
    PrepareFacetShading(band);
  }

  struct Cell {
    NeighborCell head;
    Vec3 vectors[4];
  };
  std::array<Cell, 70> cells;
};

void ExpectNear(const Float3& vector, const Vec3& expected) {
  EXPECT_NEAR(vector.x, expected.x, 1e-4);
  EXPECT_NEAR(vector.y, expected.y, 1e-4);
  EXPECT_NEAR(vector.z, expected.z, 1e-4);
}

// Some neighbours have been shaded just before, others have not.
TEST_F(SampleShaders, SeeTheirNeighborsAsTheseAre) {
  const auto slope = [](float x, float y) { return Float3{0.1f * x, 0.05f * y, 0}; };
  ShaderOfTest bumps(group, kShaderBumps);
  bumps.shade = [&](ShaderCallRecord& call) { call.bump = slope(call.coordinates.x, call.coordinates.y); };
  ShaderOfTest looks(group, kShaderNeighbors | kShaderNeighborPoints | kShaderReflectedNeighbors);
  Matrix4f projector;
  projector[0][3] = 0.05f;
  looks.SetTransform(projector);
  looks.record.call.projects = 1;

  const auto placeOf = [](float x, float y) {
    const float w = 1 + 0.05f * x;
    return Vec3{x / w, y / w, float(kDepth) / w};
  };
  const auto normalAt = [&](float x, float y) {
    const Float3 bump = slope(x, y);
    Vec3 normal = {-bump.x, -bump.y, -1};
    Vec3Normalize(normal, 0);
    return normal;
  };
  float x = 0, y = 0;
  looks.shade = [&](ShaderCallRecord& call) {
    ExpectNear(call.coordinates, placeOf(x, y));
    ExpectNear(call.leftCoordinates, placeOf(x - 1, y));
    ExpectNear(call.upCoordinates, placeOf(x, y - 1));
    ExpectNear(call.point->normal, normalAt(x, y));
    ExpectNear(call.point->leftNormal, normalAt(x - 1, y));
    ExpectNear(call.point->upNormal, normalAt(x, y - 1));
    EXPECT_EQ(call.point->leftPoint.x, x - 1);
    EXPECT_EQ(call.point->upPoint.y, y - 1);
  };
  SetList({&bumps.record, &looks.record});
  for (int row = 1; row < 8; ++row) {
    for (int column = 1; column < 12; ++column) {
      if ((row * column) % 5 == 2) continue;
      SCOPED_TRACE(testing::Message() << column << ", " << row);
      x = float(column), y = float(row);
      Shade(column, row);
    }
  }
  EXPECT_GT(looks.calls, 50);
}

TEST_F(SampleShaders, LightASampleOnce) {
  frame.environment.ambientTotal = {1, 1, 1};
  ShaderOfTest first(group, kShaderTakesLighting | kShaderRayColor),
      second(group, kShaderTakesLighting | kShaderRayColor);
  first.shade = [](ShaderCallRecord& call) { call.rayColor = {0, 1, 0}; };
  MapListEntry finish{.kind = MapListEntry::kFinishedMaterial};

  SetList({&first.record, &second.record});
  EXPECT_EQ(Shade(4, 4), (ColorARGB{255, 0, 255, 0}));
  EXPECT_EQ(first.calls, 1);
  EXPECT_EQ(second.calls, 0);

  SetList({&finish, &first.record});
  EXPECT_EQ(Shade(4, 4), kOpaqueBlack);
  EXPECT_EQ(first.calls, 1);
}

}  // namespace
