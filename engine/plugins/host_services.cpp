#include "engine/plugins/host_services.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

#include "common/pstring.h"
#include "engine/plugins/flare_plugin.h"
#include "engine/plugins/host_functions.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"
#include "engine/scene/light_record.h"

namespace engine {

using namespace plugin_protocol;

namespace {

// ---- Memory ----

int32_t HostGetCreator(CreatorBlock& block) {
  block.creator = kEngineCreator;
  return kHostDone;
}

int32_t HostFreeMemory(FreeMemoryBlock& block) {
  constexpr uint64_t kMost = 1024000000;  // more than plug-ins of any age can count with
  block.bytes = uint32_t(std::min(HeapFreeBudget(), kMost));
  return kHostDone;
}

template <void* (*resize)(void*, uint64_t)>
int32_t HostMemAlloc(AllocateBlock& block) {
  void* resized = resize(block.block, block.size);
  if (!resized && block.size != 0) return kHostFailed;
  block.block = resized;
  return kHostDone;
}

template <void (*release)(void*)>
int32_t HostMemFree(ReleaseBlock& block) {
  release(block.block);
  block.block = nullptr;
  return kHostDone;
}

void* CopyContents(void* to, const void* from) {
  if (to && from) std::memcpy(to, from, std::min(HeapBlockSize(to), HeapBlockSize(from)));
  return to;
}

// When the whole size is not to be had, takes what there is and writes back how much. Null leaves the block.
void* ResizeWorkBlock(void* block, uint32_t heldSize, uint64_t& size) {
  void* resized = EngineRealloc(block, size);
  if (resized || size == 0) return resized;
  const uint64_t least = std::clamp<uint64_t>(heldSize, size / 8, size);
  resized = CopyContents(AllocLargestNoPurge(least, &size), block);
  if (resized) EngineFree(block);
  return resized;
}

// Either both blocks get their new size, or both stay: a plug-in that is refused goes on with the old ones.
int32_t ResizeDataBlocks(PluginRecordHeader& held, ResizeDataBlock& wanted) {
  if (wanted.data != held.data || wanted.second != held.second) return kHostBadBlock;
  constexpr uint32_t kLargest = UINT32_MAX & ~7u;
  if (wanted.dataSize > kLargest || wanted.secondSize > kLargest) return kHostFailed;
  const uint32_t dataSize = (wanted.dataSize + 7) & ~7u;
  uint64_t secondSize = (wanted.secondSize + 7) & ~7u;

  void *data = held.data, *second = held.second;
  if (dataSize != held.dataSize) {
    data = CopyContents(EngineAlloc(dataSize), held.data);
    if (!data && dataSize != 0) return kHostFailed;
  }
  if (secondSize != held.secondSize) {
    second = ResizeWorkBlock(held.second, held.secondSize, secondSize);
    if (!second && secondSize != 0) {
      if (data != held.data) EngineFree(data);
      return kHostFailed;
    }
  }
  if (data != held.data) EngineFree(held.data);
  held.data = wanted.data = data;
  held.dataSize = dataSize;
  held.second = wanted.second = second;
  held.secondSize = uint32_t(secondSize);
  return kHostDone;
}

int32_t HostResizeData(PluginCallRec& call, ResizeDataBlock& block) {
  return ResizeDataBlocks(call.header, block);
}
int32_t HostResizeFlareData(LightRec& light, ResizeDataBlock& block) {
  return light.flare ? ResizeDataBlocks(light.flare->header, block) : kHostBadBlock;
}

// ---- Progress ----

int32_t HostStatus(StatusBlock& block) {
  constexpr uint32_t kTotal = 16384;
  const uint32_t done = block.fraction > 0 ? uint32_t(RoundToInt(block.fraction * double(kTotal))) : 0;
  const auto& numbers = block.numbers;
  if (block.started == 0) {
    BeginProgress(std::bit_cast<PString>(block.title), std::bit_cast<PString>(block.item),
                  int32_t(numbers[0]), int32_t(numbers[1]), int32_t(numbers[2]), kTotal, done);
  } else {
    WorkStep(done, int32_t(numbers[2]));
  }
  block.started = 1;
  return errors.AbortFlag ? kHostStopped : kHostDone;
}

// For what other hosts have to do and this one does not.
template <class Caller>
int32_t HostAccept(Caller&, HostBlock&) {
  return kHostDone;
}

// ---- Records of a group ----

// The plug-in may edit the record, so the group reads it again when it is finished.
template <GroupSettingsRec::Change change, size_t offset>
int32_t HostGetRecord(PluginCallRec&, GroupRec& group, GroupRecordBlock& block) {
  if (!group.settings) return kHostFailed;
  group.settings->changes |= change;
  block.record = reinterpret_cast<uint8_t*>(group.settings) + offset;
  return kHostDone;
}

// ---- The tables ----

struct HostService {
  uint32_t code;
  uint32_t blockSize;
  int32_t (*serve)(void* block);
};

// What a service asks for beside its block is found through the block. Here and only here blocks are tested.
template <auto service, class Block>
constexpr HostService Adapt(uint32_t code, int32_t (*)(Block&)) {
  return {code, sizeof(Block), [](void* bytes) { return service(*static_cast<Block*>(bytes)); }};
}

template <auto service, class Caller, class Block>
constexpr HostService Adapt(uint32_t code, int32_t (*)(Caller&, Block&)) {
  return {code, sizeof(Block), [](void* bytes) -> int32_t {
            auto& block = *static_cast<Block*>(bytes);
            auto* caller = static_cast<Caller*>(block.hostReference);
            return caller ? service(*caller, block) : kHostBadBlock;
          }};
}

template <auto service, class Block>
constexpr HostService Adapt(uint32_t code, int32_t (*)(PluginCallRec&, GroupRec&, Block&)) {
  return {code, sizeof(Block), [](void* bytes) -> int32_t {
            auto& block = *static_cast<Block*>(bytes);
            auto* call = static_cast<PluginCallRec*>(block.hostReference);
            GroupRec* group = call ? FindGroup(*call, block.group) : nullptr;
            return group ? service(*call, *group, block) : kHostBadBlock;
          }};
}

template <auto service>
constexpr HostService Serve(uint32_t code) {
  return Adapt<service>(code, service);
}

template <GroupSettingsRec::Change change, size_t offset>
constexpr HostService ServeRecord(uint32_t code) {
  return Serve<HostGetRecord<change, offset>>(code);
}

int32_t HostCheck(CheckBlock& block);
int32_t HostCheckFlare(CheckBlock& block);

constexpr HostService kGeometryServices[] = {
    Serve<HostCheck>(Code("CHEK")),
    Serve<HostGetCreator>(Code("CREA")),
    Serve<HostFreeMemory>(Code("FREE")),
    Serve<HostMemAlloc<PluginRealloc>>(Code("MMAL")),
    Serve<HostMemFree<PluginFree>>(Code("MFRE")),
    Serve<HostMemAlloc<EngineRealloc>>(Code("PMAL")),
    Serve<HostMemFree<EngineFree>>(Code("PFRE")),
    Serve<HostResizeData>(Code("ALOC")),
    Serve<HostStatus>(Code("STAT")),
    Serve<HostAccept<PluginCallRec>>(Code("ORES")),
    Serve<HostAccept<PluginCallRec>>(Code("CRES")),
    Serve<HostAccept<PluginCallRec>>(Code("RSET")),
    Serve<HostGetCamera>(Code("GETC")),
    Serve<HostGetGroup>(Code("GETG")),
    Serve<HostCopyGroup>(Code("CPYG")),
    Serve<HostAddGroup>(Code("ADDG")),
    Serve<HostDuplicateGroup>(Code("DUPG")),
    Serve<HostDeleteGroup>(Code("DELG")),
    Serve<HostGetGroupData>(Code("GETD")),
    Serve<HostSetGroupData>(Code("SETD")),
    Serve<HostGetVertex>(Code("GETV")),
    Serve<HostAddVertex>(Code("ADDV")),
    Serve<HostGetFacet>(Code("GETF")),
    Serve<HostAddFacet>(Code("ADDF")),
    ServeRecord<GroupSettingsRec::kInfo, offsetof(GroupSettingsRec, info)>(Code("GINF")),
    ServeRecord<GroupSettingsRec::kAttributes, offsetof(GroupSettingsRec, attributes)>(Code("GATR")),
    ServeRecord<GroupSettingsRec::kBlur, offsetof(GroupSettingsRec, blur)>(Code("GBLR")),
    ServeRecord<GroupSettingsRec::kTextureMap1, offsetof(GroupSettingsRec, textureMap[0])>(Code("TMAP")),
    ServeRecord<GroupSettingsRec::kTextureAttributes1, offsetof(GroupSettingsRec, textureAttributes[0])>(
        Code("TATR")),
    ServeRecord<GroupSettingsRec::kTextureMap2, offsetof(GroupSettingsRec, textureMap[1])>(Code("BMAP")),
    ServeRecord<GroupSettingsRec::kTextureAttributes2, offsetof(GroupSettingsRec, textureAttributes[1])>(
        Code("BATR")),
    ServeRecord<GroupSettingsRec::kReflectionMap, offsetof(GroupSettingsRec, reflectionMap)>(Code("RMAP")),
};

constexpr HostService kFlareServices[] = {
    Serve<HostCheckFlare>(Code("CHEK")),
    Serve<HostGetCreator>(Code("CREA")),
    Serve<HostFreeMemory>(Code("FREE")),
    Serve<HostMemAlloc<PluginRealloc>>(Code("MMAL")),
    Serve<HostMemFree<PluginFree>>(Code("MFRE")),
    Serve<HostResizeFlareData>(Code("ALOC")),
    Serve<HostStatus>(Code("STAT")),
    Serve<HostAccept<LightRec>>(Code("ORES")),
    Serve<HostAccept<LightRec>>(Code("CRES")),
};

const HostService* FindService(std::span<const HostService> services, uint32_t code) {
  const auto found = std::ranges::find(services, code, &HostService::code);
  return found == services.end() ? nullptr : &*found;
}

int32_t HostCheck(CheckBlock& block) {
  return FindService(kGeometryServices, block.code) ? kHostDone : kHostBadBlock;
}
int32_t HostCheckFlare(CheckBlock& block) {
  return FindService(kFlareServices, block.code) ? kHostDone : kHostBadBlock;
}

int32_t Dispatch(std::span<const HostService> services, uint32_t code, uint32_t size, void* block) {
  if (errors.AbortFlag) return kHostStopped;
  const HostService* service = FindService(services, code);
  if (!service) return kHostUnknown;
  return block && size >= service->blockSize ? service->serve(block) : kHostBadBlock;
}

}  // namespace

int32_t HostDispatch(uint32_t code, uint32_t size, void* block) {
  return Dispatch(kGeometryServices, code, size, block);
}

int32_t HostDispatchFlare(uint32_t code, uint32_t size, void* block) {
  return Dispatch(kFlareServices, code, size, block);
}

}  // namespace engine
