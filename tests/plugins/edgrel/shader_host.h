#pragma once

#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/plugins/protocol/shader_entries.h"
#include "examples/scene_writer/placement.h"

namespace test_support {

using scene_writer::Vector;

struct EdgrelSettings {
  uint32_t isColored = 1;
  uint32_t color = 0xFF'FF'80'00, olderColor = 0xFF'00'80'FF;
  int32_t weightSource = 0;
  float exponent = 1;
  uint32_t bendsNormals = 1;
  float strength = 1, limit = 1000;
  float edgeWidth = 0.5f, cornerWidth = 0.5f, cornerRadius = 0, cornerBlendRadius = 0;

  std::string Store() const {
    ByteWriter out;
    out.Add(FourCC("EDGL"), uint32_t{1}, isColored, color, olderColor, weightSource, exponent, bendsNormals,
            strength, limit, edgeWidth, cornerWidth, cornerRadius, cornerBlendRadius);
    return out.Content();
  }
};

// Vertices count from 0. Each has the normal of the same number.
struct ShadedMesh {
  std::vector<Vector> vertices, normals;
  std::vector<std::vector<uint32_t>> facets;

  // With vertices of its own, which have the plane's normal.
  void AddFlat(const std::vector<Vector>& corners) {
    const Vector normal = Unit(Cross(corners[1] - corners[0], corners[2] - corners[0]));
    facets.emplace_back();
    for (const Vector& corner : corners) {
      facets.back().push_back(uint32_t(vertices.size()));
      vertices.push_back(corner);
      normals.push_back(normal);
    }
  }
};

// A host in which one use of Edgrel shades points of a mesh. It counts what the shader asks for, and can
// refuse it.
class ShaderHost {
 public:
  explicit ShaderHost(const ShadedMesh& mesh, uint32_t creator = plugin_protocol::kEngineCreator,
                      uint32_t version = plugin_protocol::kEngineVersion)
      : mesh(mesh) {
    host = this;
    plugin_protocol::ShaderHostRecord record{creator, version};
    ZqShaderHostInfo(&record);
  }
  ~ShaderHost() {
    Finish();
    EXPECT_EQ(blocks, 0) << "left in the host's memory";
    host = nullptr;
  }

  int32_t Initialize(const std::string& parameters) {
    Finish();
    plugin_protocol::ShaderInitializeRecord record = {};
    record.allocate = Allocate;
    record.release = Release;
    record.parameterSize = uint32_t(parameters.size());
    record.parameters = parameters.data();
    const int32_t result = ZqShaderInitialize(&record);
    instance = record.instance;
    return result;
  }
  void Finish() {
    plugin_protocol::ShaderFinishRecord record{instance, Allocate, Release};
    EXPECT_EQ(ZqShaderFinish(&record), 0);
    instance = nullptr;
  }

  struct Result {
    float amount;
    std::array<float, 3> color;
    Vector normal;  // as the renderer has it then
  };
  // The facet's own normal is that of its first vertex.
  Result Shade(uint32_t facet, const Vector& at, bool isSeenFromBehind = false) {
    const Vector normal = (isSeenFromBehind ? -1 : 1) * mesh.normals[mesh.facets[facet][0]];
    plugin_protocol::ShadedPoint point = {};
    point.point = {at.x, at.y, at.z};
    point.normal = point.baseNormal = point.facetNormal = point.eye = ToFloats(normal);
    plugin_protocol::ShaderTransform transform = {};
    const Vector axes[] = {frame.x, frame.y, frame.z};
    for (int i = 0; i < 3; ++i) {
      const auto [x, y, z] = ToFloats(axes[i]);
      transform.frame[3 * i] = x, transform.frame[3 * i + 1] = y, transform.frame[3 * i + 2] = z;
    }
    plugin_protocol::ShaderCallRecord call = {};
    call.instance = instance;
    call.point = &point;
    call.surface = &surface;
    call.transformBlock = &transform;
    call.channelAmount = call.bump.x = call.channelColor.x = 77;  // of the last point
    call.queryGeometry = Answer;
    call.group = this;
    call.facet = FacetReference(facet);
    EXPECT_EQ(ZqShaderShade(&call), 0);
    const auto [x, y, z] = call.bump;
    const auto& [red, green, blue] = call.channelColor;
    return {call.channelAmount, {red, green, blue}, normal - (x * frame.x + y * frame.y + z * frame.z)};
  }

  void* instance = nullptr;
  ShadedMesh mesh;
  uint32_t parts = plugin_protocol::kHasNormals;
  scene_writer::Placement frame;  // the shader's axes
  plugin_protocol::ShadedSurface surface = {};
  int queries = 0, refusedQuery = -1;  // counted from 0
  int allocations = 0, refusedAllocation = -1;
  int blocks = 0;  // in use

 private:
  static plugin_protocol::Float3 ToFloats(const Vector& v) { return {float(v.x), float(v.y), float(v.z)}; }
  // In an order of their own, beyond the signed numbers too.
  static uint32_t FacetReference(uint32_t number) {
    return 0xF000'0000u - 0x1000'0000u * (number % 13) + 4 * number;
  }
  static uint32_t VertexReference(uint32_t number) { return 0x8000'0010u - number * 3; }

  static void* Allocate(uint32_t size) {
    if (host->allocations++ == host->refusedAllocation) return nullptr;
    ++host->blocks;
    return std::malloc(size);
  }
  static void Release(void* block) {
    if (block) --host->blocks;
    std::free(block);
  }

  static int32_t Answer(uint32_t request, uint32_t size, void* block) {
    using namespace plugin_protocol;
    if (host->queries++ == host->refusedQuery) return -3;
    const auto as = [&]<class Block>(Block*) -> Block& {
      EXPECT_EQ(size, sizeof(Block));
      auto& typed = *static_cast<Block*>(block);
      EXPECT_EQ(typed.group, host);
      return typed;
    };
    switch (request) {
      case Code("GETG"):
        host->Describe(as((QueryGroupBlock*)nullptr));
        return 0;
      case Code("VREF"):
        return host->List(as((QueryReferencesBlock*)nullptr), host->mesh.vertices.size(), VertexReference);
      case Code("FREF"):
        return host->List(as((QueryReferencesBlock*)nullptr), host->mesh.facets.size(), FacetReference);
      case Code("GETF"):
        return host->Tell(as((QueryFacetBlock*)nullptr));
      case Code("GETV"):
        return host->Tell(as((QueryVertexBlock*)nullptr));
      default:
        return -1;
    }
  }
  void Describe(plugin_protocol::QueryGroupBlock& block) const {
    block.vertexCount = uint32_t(mesh.vertices.size());
    block.facetCount = uint32_t(mesh.facets.size());
    block.parts = parts;
  }
  static int32_t List(plugin_protocol::QueryReferencesBlock& block, size_t count,
                      uint32_t (*reference)(uint32_t)) {
    if (block.first != 1 || block.count != count) return 1;
    for (uint32_t i = 0; i < count; ++i) block.references[i] = reference(i);
    return 0;
  }
  int32_t Tell(plugin_protocol::QueryFacetBlock& block) const {
    for (uint32_t i = 0; i < mesh.facets.size(); ++i) {
      if (FacetReference(i) != block.facet) continue;
      block.vertexCount = uint32_t(mesh.facets[i].size());
      for (uint32_t k = 0; k < block.vertexCount && k < 4; ++k)
        block.vertices[k] = VertexReference(mesh.facets[i][k]);
      return 0;
    }
    return -3;
  }
  int32_t Tell(plugin_protocol::QueryVertexBlock& block) const {
    const uint32_t number = (0x8000'0010u - block.vertex) / 3;
    if (number >= mesh.vertices.size()) return -3;
    const auto& [x, y, z] = mesh.vertices[number];
    block.position[0] = x, block.position[1] = y, block.position[2] = z;
    const auto normal = ToFloats(mesh.normals[number]);
    block.normal[0] = normal.x, block.normal[1] = normal.y, block.normal[2] = normal.z;
    return 0;
  }

  static inline ShaderHost* host = nullptr;
};

}  // namespace test_support
