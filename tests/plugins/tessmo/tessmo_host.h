#pragma once

#include <array>
#include <initializer_list>
#include <string>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "plugins/sdk/calls.h"
#include "tests/plugins/stand_in_host.h"

namespace test_support {

// As an object stores them.
struct TessmoSettings {
  float segmentLength = 3;
  int32_t steps = 5, splitQuads = 0, weighting = 1, colorChannel = 1, applyWhen = 1, keepSource = 0;

  std::string Stored(uint32_t version = 0x10000) const {
    ByteWriter out;
    out.Add(FourCC("TSMO"), version, segmentLength, steps, splitQuads, weighting, colorChannel, applyWhen,
            keepSource);
    return std::move(out).Content();
  }
};

class TessmoHost : public StandInHost {
 public:
  explicit TessmoHost(const TessmoSettings& settings = {}) : StandInHost(plugins::PluginServeCall) {
    plugins::GetHostEnvironment() = {};  // of the host before
    SetParameters(settings.Stored());
  }

  // All that a renderer asks for. The result of what failed first.
  int32_t Run() {
    int32_t result = Call("INIT");
    if (result == plugin_protocol::kDone) result = SetMatrices();
    if (result == plugin_protocol::kDone) result = Generate();
    const int32_t finished = Call("FINI");
    return result == plugin_protocol::kDone ? finished : result;
  }
};

using Place = std::array<double, 3>;

inline uint32_t AddCorner(PluginMesh& mesh, const Place& place) {
  plugin_protocol::AddVertexBlock vertex;
  std::ranges::copy(place, vertex.position);
  mesh.vertices.push_back(vertex);
  return uint32_t(mesh.vertices.size());
}

inline void AddFacet(PluginMesh& mesh, std::initializer_list<uint32_t> corners, uint32_t color = 0) {
  plugin_protocol::AddFacetBlock facet;
  facet.color = color;
  facet.vertexCount = uint16_t(corners.size());
  std::ranges::copy(corners, facet.vertices);
  mesh.facets.push_back(facet);
}

inline PluginMesh MeshOf(std::initializer_list<Place> places, std::initializer_list<uint32_t> corners) {
  PluginMesh mesh;
  for (const Place& place : places) AddCorner(mesh, place);
  AddFacet(mesh, corners);
  return mesh;
}

inline PluginMesh Quad(double width, double height) {
  return MeshOf({{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height, 0}}, {1, 2, 3, 4});
}

}  // namespace test_support
