#include <gtest/gtest.h>

#include <array>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "plugins/sdk/calls.h"
#include "tests/plugins/stand_in_host.h"

using namespace plugin_protocol;
using test_support::PluginMesh;
using test_support::StandInHost;

namespace {

std::string Settings(float segmentLength, int32_t steps, int32_t splitQuads = 0) {
  ByteWriter out;
  out.Add(FourCC("TSMO"), uint32_t{0x10000}, segmentLength, steps, splitQuads, int32_t{1}, int32_t{1},
          int32_t{1}, int32_t{0});
  return out.Content();
}

PluginMesh Quad(double size) {
  PluginMesh mesh;
  for (const auto& [x, y] : {std::array{0.0, 0.0}, {size, 0.0}, {size, size}, {0.0, size}}) {
    mesh.vertices.emplace_back();
    mesh.vertices.back().position[0] = x;
    mesh.vertices.back().position[1] = y;
  }
  mesh.facets.push_back({});
  mesh.facets[0].vertexCount = 4;
  for (uint32_t i = 0; i < 4; ++i) mesh.facets[0].vertices[i] = i + 1;
  return mesh;
}

}  // namespace

TEST(Tessmo, CutsAQuadrangleIntoEvenParts) {
  for (const auto& [splitQuads, facets, vertices] : {std::array<size_t, 3>{0, 16, 25}, {1, 64, 41}}) {
    StandInHost host(plugins::PluginServeCall);
    host.SetParameters(Settings(3, 5, int32_t(splitQuads)));
    host.groups = {Quad(10)};
    ASSERT_EQ(host.Call("INIT"), kDone);
    ASSERT_EQ(host.SetMatrices(), kDone);
    ASSERT_EQ(host.Generate(), kDone);
    EXPECT_EQ(host.built.facets.size(), facets);
    EXPECT_EQ(host.built.vertices.size(), vertices);
    EXPECT_EQ(host.Call("FINI"), kDone);
  }
}
