#include "examples/plugin_host/plugin_host.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "examples/plugin_host/expression_server.h"

namespace plugin_host {
namespace {

using namespace plugin_protocol;
using scene_writer::Mesh;
using scene_writer::Vector;

std::string ToString(const Text& text) { return {text.characters, text.length}; }
Vector ToVector(const double (&vector)[3]) { return {vector[0], vector[1], vector[2]}; }

// One object that uses the plug-in, from its first call to its last.
class Host {
 public:
  Host(PluginMain plugin, const std::string& parameters, const Channels& wanted)
      : plugin(plugin), wanted(wanted) {
    constexpr size_t kNumber = sizeof(uint32_t);  // of the plug-in, in front of its parameters
    data.assign(kNumber, 0);
    data.insert(data.end(), parameters.begin(), parameters.end());
  }

  Mesh Build() {
    Call(Code("INIT"), PluginRecordHeader());
    FindServicesRecord services;
    Call(Code("PINF"), services);  // the plug-in enters itself,
    ServiceRecord& server = ExpressionServerRecord();
    server.next = services.services;
    services.services = &server;
    services.areComplete = 1;
    Call(Code("PINF"), services);  // and finds the server

    Call(Code("ICHN"), ChannelsRecord());
    Call(Code("LCHN"), ChannelsRecord());
    SetMatricesRecord matrices{};
    for (Matrix* matrix : {&matrices.camera, &matrices.cameraRotation, &matrices.previousCamera,
                           &matrices.object, &matrices.objectNormals, &matrices.previousObject}) {
      for (int i = 0; i < 4; ++i) matrix->m[i][i] = 1;
    }
    Call(Code("SETM"), matrices);
    Call(Code("GENM"), GenerateRecord());
    Call(Code("FINI"), PluginRecordHeader());
    return std::move(mesh);
  }

 private:
  struct ChannelsRecord {  // ICHN, LCHN
    PluginRecordHeader header;
    uint32_t reserved[8] = {};
  };

  template <class Record>
  int32_t CallPlugin(uint32_t selector, Record& record) {
    auto& header = reinterpret_cast<PluginRecordHeader&>(record);
    header = {
        .data = data.data(), .dataSize = uint32_t(data.size()), .callback = Serve, .hostReference = this};
    return plugin(selector, sizeof record, &record);
  }

  template <class Record>
  void Call(uint32_t selector, Record&& record) {
    const int32_t error = CallPlugin(selector, record);
    if (error == kDone) return;
    DescribeRecord description;
    description.errorCode = error;
    CallPlugin(Code("DESC"), description);
    throw std::runtime_error(ToString(description.answer));
  }

  // ---- What the plug-in asks for ----

  static int32_t Serve(uint32_t code, uint32_t, void* block) {
    Host& host = *static_cast<Host*>(static_cast<HostBlock*>(block)->hostReference);
    switch (code) {
      case Code("CREA"):
        static_cast<CreatorBlock*>(block)->creator = Code("DEMO");
        return kDone;
      case Code("VERS"):
        static_cast<HostVersionBlock*>(block)->major = 8;
        return kDone;
      case Code("MMAL"):
        return Allocate(*static_cast<AllocateBlock*>(block));
      case Code("MFRE"):
        std::free(static_cast<ReleaseBlock*>(block)->block);
        return kDone;
      case Code("ALOC"):
        return host.ResizeData(*static_cast<ResizeDataBlock*>(block));
      case Code("ACHN"):
        return host.AddChannel(*static_cast<AddChannelBlock*>(block));
      case Code("GCHN"):
        return host.GetChannel(*static_cast<ChannelBlock*>(block));
      case Code("ADDV"):
        return host.AddVertex(*static_cast<AddVertexBlock*>(block));
      case Code("ADDF"):
        return host.AddFacet(*static_cast<AddFacetBlock*>(block));
      case Code("STAT"):
      case Code("RSET"):
      case Code("RCHN"):
      case Code("PIRQ"):
        return kDone;
      default:
        return kUnsupported;
    }
  }

  static int32_t Allocate(AllocateBlock& request) {
    void* const block = std::realloc(request.block, request.size);
    if (!block) return kNoMemory;
    request.block = block;
    return kDone;
  }

  int32_t ResizeData(ResizeDataBlock& request) {
    data.resize(request.dataSize);
    request.data = data.data();
    return kDone;
  }

  int32_t AddChannel(AddChannelBlock& channel) {
    const std::string name = ToString(channel.name);
    if (channel.type == ChannelType::label) {
      group = name + "/";
    } else if (channel.type == ChannelType::groupEnd) {
      group.clear();
    } else {
      Channel& added = channels.emplace_back();
      const bool isReal = channel.type == ChannelType::real;
      std::memcpy(&added, channel.value, isReal ? sizeof added.real : sizeof added.integer);
      const auto value = wanted.find(group + name);
      if (value != wanted.end() && isReal) added.real = value->second;
      if (value != wanted.end() && !isReal) added.integer = uint32_t(value->second);
      channel.channel = uint32_t(channels.size());
    }
    return kDone;
  }

  int32_t GetChannel(ChannelBlock& request) {
    if (request.channel == 0 || request.channel > channels.size()) return kBadRecord;
    request.value = &channels[request.channel - 1];
    return kDone;
  }

  int32_t AddVertex(AddVertexBlock& vertex) {
    mesh.vertices.push_back(ToVector(vertex.position));
    mesh.normals.push_back(ToVector(vertex.normal));
    mesh.textures.push_back(ToVector(vertex.texture));
    vertex.number = uint32_t(mesh.vertices.size());
    return kDone;
  }

  int32_t AddFacet(const AddFacetBlock& facet) {
    if (facet.vertexCount > 4) return kBadRecord;
    Mesh::Facet& added = mesh.facets.emplace_back(Mesh::Facet{.color = {255, 255, 255}});
    std::copy_n(facet.vertices, facet.vertexCount, added.corners.begin());
    return kDone;
  }

  union Channel {
    double real = 0;
    uint32_t integer;
  };

  const PluginMain plugin;
  const Channels& wanted;
  std::vector<uint8_t> data;
  std::string group;  // of the channels that are being declared
  std::vector<Channel> channels;
  Mesh mesh;
};

}  // namespace

Mesh Build(const std::string& library, const std::string& parameters, const Channels& channels) {
  const std::unique_ptr<void, int (*)(void*)> loaded(dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL), dlclose);
  if (!loaded) throw std::runtime_error(dlerror());
  const auto plugin = reinterpret_cast<PluginMain>(dlsym(loaded.get(), "main"));
  if (!plugin) throw std::runtime_error(dlerror());
  return Host(plugin, parameters, channels).Build();
}

}  // namespace plugin_host
