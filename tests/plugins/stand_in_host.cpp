#include "tests/plugins/stand_in_host.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace test_support {

using namespace plugin_protocol;

static Zavuv::FS_Path PathOf(const std::string& folder) {
  Zavuv::FS_Path path;
  path.SetFromString(folder.c_str());
  return path;
}

StandInHost::StandInHost(PluginMain plugin, const std::string& folder)
    : plugin(plugin), home(PathOf(folder)) {
  SetHomeDirectory(&home);
}

StandInHost::~StandInHost() {
  EXPECT_EQ(memory.size(), 0) << "blocks of the host's memory are left";
  for (const auto& [block, size] : memory) std::free(block);
}

// ---- Calls of the plug-in ----

void StandInHost::FillIn(PluginRecordHeader& header) {
  header.data = data.empty() ? nullptr : data.data();
  header.dataSize = uint32_t(data.size());
  header.callback = Receive;
  header.hostReference = this;
}

int32_t StandInHost::Send(uint32_t selector, uint32_t size, void* record) {
  return plugin(selector, size, record);
}

int32_t StandInHost::Call(const char (&selector)[5]) {
  struct {
    PluginRecordHeader header;
    uint8_t rest[2000] = {};
  } record;
  return Call(selector, record);
}

int32_t StandInHost::SetMatrices() {
  SetMatricesRecord record{};
  for (Matrix* matrix :
       {&record.camera, &record.cameraRotation, &record.previousCamera, &record.objectNormals}) {
    for (int i = 0; i < 4; ++i) matrix->m[i][i] = 1;
  }
  record.object = record.previousObject = object;
  return Call("SETM", record);
}

int32_t StandInHost::Generate() {
  GenerateRecord record;
  record.descendants = uint32_t(groups.size());
  return Call("GENM", record);
}

void StandInHost::SetParameters(const std::string& bytes) {
  data.assign(sizeof(uint32_t), 0);
  data.insert(data.end(), bytes.begin(), bytes.end());
}

std::string StandInHost::Parameters() const {
  return data.size() < 4 ? "" : std::string(data.begin() + 4, data.end());
}

size_t StandInHost::Count(const char (&code)[5]) const {
  return size_t(std::ranges::count(requests, CodeOf(code)));
}

// ---- Its requests ----

int32_t StandInHost::Receive(uint32_t code, uint32_t size, void* block) {
  return static_cast<StandInHost*>(static_cast<HostBlock*>(block)->hostReference)->Serve(code, size, block);
}

int32_t StandInHost::Allocate(AllocateBlock& request) {
  if (usedMemory + request.size > mostMemory) return kNoMemory;
  request.block = std::malloc(request.size);
  memory[request.block] = request.size;
  usedMemory += request.size;
  peakMemory = std::max(peakMemory, usedMemory);
  return kDone;
}

int32_t StandInHost::Release(ReleaseBlock& request) {
  const auto found = memory.find(request.block);
  if (found == memory.end()) return kBadRecord;
  usedMemory -= found->second;
  std::free(found->first);
  memory.erase(found);
  return kDone;
}

static void Copy(const double (&from)[3], double (&to)[3]) { std::ranges::copy(from, to); }

// A group's handle is its number, from 1.
int32_t StandInHost::ReadGroup(uint32_t code, void* block) {
  if (code == Code("GETG")) {
    auto& request = *static_cast<GetGroupBlock*>(block);
    if (request.index == 0 || request.index > groups.size()) return kBadRecord;
    const PluginMesh& group = groups[request.index - 1];
    request.group = reinterpret_cast<void*>(uintptr_t(request.index));
    request.parts = groupParts;
    request.vertexCount = uint32_t(group.vertices.size());
    request.facetCount = uint32_t(group.facets.size());
    return kDone;
  }
  const auto number = reinterpret_cast<uintptr_t>(static_cast<GroupBlock*>(block)->group);
  if (number == 0 || number > groups.size()) return kBadRecord;
  const PluginMesh& group = groups[number - 1];
  if (code == Code("GETV")) {
    auto& request = *static_cast<GetVertexBlock*>(block);
    if (request.number == 0 || request.number > group.vertices.size()) return kBadRecord;
    const AddVertexBlock& vertex = group.vertices[request.number - 1];
    request.color = vertex.color;
    Copy(vertex.position, request.position);
    Copy(vertex.normal, request.normal);
    Copy(vertex.motion, request.motion);
    Copy(vertex.texture, request.texture);
  } else if (code == Code("GETF")) {
    auto& request = *static_cast<GetFacetBlock*>(block);
    if (request.number == 0 || request.number > group.facets.size()) return kBadRecord;
    const AddFacetBlock& facet = group.facets[request.number - 1];
    request.color = facet.color;
    request.vertexCount = facet.vertexCount;
    std::ranges::copy(facet.vertices, request.vertices);
  }
  return kDone;  // DELG too
}

int32_t StandInHost::Serve(uint32_t code, uint32_t size, void* block) {
  requests.push_back(code);
  if (requests.size() - 1 == refusedRequest) return refusal;
  const auto service = services.find(code);
  if (service != services.end()) return service->second(block);
  switch (code) {
    case Code("CREA"):
      static_cast<CreatorBlock*>(block)->creator = creator;
      return kDone;
    case Code("VERS"):
      static_cast<HostVersionBlock*>(block)->major = 8;
      return kDone;
    case Code("MMAL"):
      return Allocate(*static_cast<AllocateBlock*>(block));
    case Code("MFRE"):
      return Release(*static_cast<ReleaseBlock*>(block));
    case Code("ALOC"): {
      auto& request = *static_cast<ResizeDataBlock*>(block);
      if (request.data != (data.empty() ? nullptr : data.data())) return kBadRecord;
      std::vector<uint8_t> moved = data;  // never where it was
      moved.resize(request.dataSize);
      data.swap(moved);
      request.data = data.data();
      return kDone;
    }
    case Code("STAT"):
    case Code("RSET"):
    case Code("ADDG"):
      return kDone;
    case Code("GETG"):
    case Code("GETV"):
    case Code("GETF"):
    case Code("DELG"):
      return ReadGroup(code, block);
    case Code("ADDV"): {
      auto& vertex = *static_cast<AddVertexBlock*>(block);
      EXPECT_EQ(size, sizeof vertex);
      built.vertices.push_back(vertex);
      vertex.number = uint32_t(built.vertices.size());
      return kDone;
    }
    case Code("ADDF"):
      built.facets.push_back(*static_cast<AddFacetBlock*>(block));
      return kDone;
    default:
      return kUnsupported;
  }
}

}  // namespace test_support
