#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "zavuv/home_directory.h"

namespace test_support {

// What facets and vertices a plug-in reads or builds.
struct PluginMesh {
  std::vector<plugin_protocol::AddVertexBlock> vertices;
  std::vector<plugin_protocol::AddFacetBlock> facets;  // with numbers of vertices from 1
};

// A host for one use of a geometry plug-in, in which a test looks at every request. What it does not know it
// answers with kUnsupported, as the renderer does. A test may serve any request itself.
class StandInHost {
 public:
  using Service = std::function<int32_t(void* block)>;

  // The plug-in finds its files in the folder.
  explicit StandInHost(plugin_protocol::PluginMain plugin,
                       const std::string& folder = PROGRAM_FOLDER "/Zq Sockets");
  ~StandInHost();  // fails the test when memory is left

  // With the host's part of the record filled in.
  template <class Record>
  int32_t Call(const char (&selector)[5], Record& record) {
    FillIn(reinterpret_cast<plugin_protocol::PluginRecordHeader&>(record));
    return Send(CodeOf(selector), sizeof record, &record);
  }
  int32_t Call(const char (&selector)[5]);  // with as large a record as any selector needs
  int32_t SetMatrices();                    // all of them the identity, but for `object`
  int32_t Generate();                       // from the groups

  void SetParameters(const std::string& bytes);  // behind the plug-in's own word
  std::string Parameters() const;
  size_t Count(const char (&code)[5]) const;  // of these requests

  uint32_t creator = plugin_protocol::Code("DEMO");
  std::vector<uint8_t> data;
  std::vector<uint32_t> requests;  // the codes of all
  std::map<uint32_t, Service> services;
  size_t refusedRequest = SIZE_MAX;  // counted from 0, by `refusal`
  int32_t refusal = plugin_protocol::kNoMemory;
  size_t mostMemory = size_t{1} << 30;  // that it hands out
  size_t usedMemory = 0, peakMemory = 0;

  std::vector<PluginMesh> groups;  // GETG to GETF read them
  uint32_t groupParts = 0;         // VertexPart
  PluginMesh built;                // by ADDV and ADDF
  plugin_protocol::Matrix object{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

 private:
  static constexpr uint32_t CodeOf(const char (&text)[5]) {
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 | uint32_t(text[3]);
  }
  void FillIn(plugin_protocol::PluginRecordHeader& header);
  int32_t Send(uint32_t selector, uint32_t size, void* record);
  static int32_t Receive(uint32_t code, uint32_t size, void* block);
  int32_t Serve(uint32_t code, uint32_t size, void* block);
  int32_t Allocate(plugin_protocol::AllocateBlock& request);
  int32_t Release(plugin_protocol::ReleaseBlock& request);
  int32_t ReadGroup(uint32_t code, void* block);

  const plugin_protocol::PluginMain plugin;
  HomeDirectory home;
  std::map<void*, size_t> memory;
};

}  // namespace test_support
