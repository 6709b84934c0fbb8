#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <string>

#include "engine/surfaces/projection.h"
#include "tests/engine/plugins/plugin_call.h"
#include "tests/engine/scene/group_fixture.h"

namespace engine {
namespace {

using namespace plugin_protocol;

class HostGeometry : public PluginCall {
 protected:
  static uint32_t Bits(float size) { return std::bit_cast<uint32_t>(size); }
};

TEST_F(HostGeometry, VerticesComeBackAsTheyWent) {
  MatrixTranslate4d(plugin->transform, 1, 2, 3);
  plugin->inverseTransform = MatrixInvert4d(plugin->transform);
  AddVertexBlock added;
  GetVertexBlock read;
  read.group = plugin;
  for (int i = 0; i < 3; ++i) {
    added.position[i] = 10 + i;
    added.normal[i] = i;
    added.motion[i] = 20 + i;
    added.texture[i] = 30 + i;
  }
  added.color = 0x01020304;

  // Without parts: the group's colour, no normal, no motion, and the place in the object.
  ASSERT_EQ(Ask(Code("ADDV"), added), kHostDone);
  read.number = added.number;
  ASSERT_EQ(Ask(Code("GETV"), read), kHostDone);
  EXPECT_EQ(read.color, UINT32_MAX);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(read.position[i], 10 + i);
    EXPECT_EQ(read.normal[i], 0);
    EXPECT_EQ(read.motion[i], 10 + i);
    EXPECT_EQ(read.texture[i], 9);
  }

  // With all parts. The handle of the plug-in's group now means the new one.
  plugin->flags |= kGroupVectorBlur;
  groups.currentParent = plugin;
  AddGroup(kHasColors | kHasNormals | kHasTextures);
  ASSERT_EQ(Ask(Code("GETV"), read), kHostBadBlock);
  ASSERT_EQ(Ask(Code("ADDV"), added), kHostDone);
  ASSERT_EQ(Ask(Code("GETV"), read), kHostDone);
  EXPECT_EQ(read.color, 0x01020304u);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(read.position[i], 10 + i);
    EXPECT_EQ(read.normal[i], i);
    EXPECT_EQ(read.motion[i], 20 + i);
    EXPECT_EQ(read.texture[i], 30 + i);
  }
  for (const uint32_t number : {0u, 2u, UINT32_MAX}) {
    read.number = number;
    EXPECT_EQ(Ask(Code("GETV"), read), kHostBadBlock);
  }
}

TEST_F(HostGeometry, FacetsComeBackAsTheyWent) {
  for (int i = 0; i < 4; ++i) AddVertex(i & 1, i >> 1, 5);
  AddVertex(0, 0, 5);  // 5, in the place of 1
  AddVertex(2, 2, 5);
  plugin->lineWidth = 3;
  const struct {
    uint32_t count, vertices[4];
    uint32_t storedCount, stored[4];
  } cases[] = {
      {3, {1, 2, 3, 0}, 3, {1, 2, 3, 0}},
      {4, {1, 2, 4, 3}, 4, {1, 2, 4, 3}},
      {4, {1, 5, 2, 4}, 4, {5, 2, 4, 1}},
      {4, {2, 1, 5, 4}, 4, {5, 4, 2, 1}},
      {4, {2, 4, 1, 5}, 4, {5, 2, 4, 1}},
      {4, {1, 2, 4, 5}, 4, {1, 2, 4, 5}},
      {4, {1, 2, 3, 0}, 3, {1, 2, 3, 0}},
      {2, {1, 2, 0, Bits(9)}, 2, {1, 2, Bits(0.75), Bits(0.75)}},
      {2, {1, 2, Bits(0.005f), Bits(2)}, 2, {1, 2, Bits(0.5), Bits(2)}},
      {1, {6, 2, Bits(NAN), Bits(-1)}, 1, {6, 0, Bits(0.5), Bits(0.5)}},
      {3, {5, 0, 7, 0}, 1, {5, 0, Bits(0.5), Bits(0.5)}},  // the third number counts as a tiny size
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    const uint32_t* vertices = test.vertices;
    ASSERT_EQ(AddFacet(uint16_t(test.count), vertices[0], vertices[1], vertices[2], vertices[3]), kHostDone);
    GetFacetBlock read;
    read.group = plugin;
    read.number = plugin->facets.count;
    ASSERT_EQ(Ask(Code("GETF"), read), kHostDone);
    EXPECT_EQ(read.vertexCount, test.storedCount);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(read.vertices[i], test.stored[i]) << i;
  }
  EXPECT_EQ(ClcsFacetAt(plugin, 8)->line.width[1], 8);  // in samples

  plugin->flags |= kGroupPolylines;
  AddFacet(2, 1, 2, Bits(0.001f), Bits(-1));
  const FacetRec* line = ClcsFacetAt(plugin, plugin->facets.count - 1);
  EXPECT_EQ(line->line.width[0], 0.001f);
  EXPECT_EQ(line->line.width[1], 3);
}

TEST_F(HostGeometry, BadFacetsAreRefused) {
  AddVertex(0, 0, 5);
  for (const int count : {0, 5, 65535}) EXPECT_EQ(AddFacet(uint16_t(count), 1, 1, 1, 1), kHostBadBlock);
  EXPECT_EQ(AddFacet(3, 0, 1, 1), kHostBadBlock);
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(AddFacet(3, 1, 1, 2), kHostBadBlock);
  EXPECT_EQ(Error(), "HOST 1");
  EXPECT_EQ(plugin->facets.count, 0u);
}

TEST_F(HostGeometry, ColorsOfGroupsReplaceThoseOfFacets) {
  GroupRec* target = AddGroup();
  target->color = {1, 1, 1, 1};
  plugin->color = {2, 2, 2, 2};
  AddVertex(0, 0, 5);
  const auto colorWith = [&](uint32_t targetFlags, uint32_t pluginFlags) {
    target->flags = (target->flags & ~kGroupOwnColor) | targetFlags;
    plugin->flags = (plugin->flags & ~kGroupOwnColor) | pluginFlags;
    EXPECT_EQ(AddFacet(1, 1), kHostDone);
    return int(ClcsFacetAt(target, target->facets.count - 1)->color.red);
  };
  EXPECT_EQ(colorWith(0, 0), 0);
  EXPECT_EQ(colorWith(kGroupOwnColor, 0), 1);
  EXPECT_EQ(colorWith(0, kGroupOwnColor), 2);
  EXPECT_EQ(colorWith(kGroupOwnColor, kGroupOwnColor), 2);
}

// Numbers that are none must not lead the passes over the surfaces astray.
TEST_F(HostGeometry, AnyNumberIsSafe) {
  const double infinity = std::numeric_limits<double>::infinity();
  const double numbers[] = {0, 1, -1, 5, 1e300, -1e300, 1e-300, infinity, -infinity, NAN};
  for (const bool rayTracing : {false, true}) {
    frame.settings.rayTracing = rayTracing;
    AddGroup();
    uint32_t vertexCount = 0;
    for (const double x : numbers) {
      for (const double z : numbers) vertexCount = AddVertex(x, z, std::abs(z));
    }
    for (uint32_t i = 0; i < 2000; ++i) {
      const auto vertex = [=](uint32_t step) { return i * step % vertexCount + 1; };
      const auto size = [&](uint32_t step) { return Bits(float(numbers[i * step % std::size(numbers)])); };
      EXPECT_EQ(AddFacet(4, vertex(1), vertex(7), vertex(13), vertex(31)), kHostDone);
      EXPECT_EQ(AddFacet(2, vertex(1), vertex(3), size(1), size(3)), kHostDone);
    }
    HostCloseTarget(*call);
    EXPECT_EQ(Error(), "");
  }
}

TEST_F(HostGeometry, CameraTellsWherePointsShow) {
  Projection& projection = frame.camera.projection;
  projection.hasOffsetOrAspect = true;
  projection.aspect = 1.5;
  projection.offsetX = 4;
  projection.offsetY = -8;
  CameraBlock camera;
  ASSERT_EQ(Ask(Code("GETC"), camera), kHostDone);
  Point shown{2, 3, 10};
  ClcsProjectPoint(shown.x, shown.y, shown.z);
  EXPECT_EQ(camera.perspective, 1u);
  EXPECT_DOUBLE_EQ(shown.x, 2 * camera.focalFactor / 10 + camera.offsetX);
  EXPECT_DOUBLE_EQ(shown.y, 3 * camera.focalFactor * camera.pixelAspect / 10 + camera.offsetY);
  EXPECT_EQ(camera.frameRect[4], camera.frameRect[3] - camera.frameRect[1]);
  EXPECT_EQ(camera.samplesPerSide, 4);
}

}  // namespace
}  // namespace engine
