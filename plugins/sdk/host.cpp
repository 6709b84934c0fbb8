#include "plugins/sdk/host.h"

#include <algorithm>
#include <cstring>

#include "plugins/sdk/plugin_array.h"

namespace plugins {

using namespace plugin_protocol;

bool PluginCallHost(uint32_t code, uint32_t blockSize, void* block) {
  PluginCallContext& call = CurrentCall();
  call.status = call.record->callback(code, blockSize, block);
  if (call.status != kDone) call.result = call.status;
  return call.status == kDone;
}

void PluginForgive() { CurrentCall().Fail(kDone); }

// ---- Memory ----

void* PluginHostAlloc(size_t size) {
  if (size == 0) return nullptr;
  AllocateBlock request;
  request.size = uint32_t(size);
  bool isDone = false;
  try {
    isDone = size <= UINT32_MAX && PluginCallHost(Code("MMAL"), request);
  } catch (...) {  // of the host
  }
  if (!isDone || !request.block) throw PluginOutOfMemory();
  return request.block;
}

void PluginHostFree(void* block) {
  if (!block) return;
  PluginCallContext& call = CurrentCall();
  const PluginCallContext before = call;
  ReleaseBlock request;
  request.block = block;
  try {
    PluginCallHost(Code("MFRE"), request);
  } catch (...) {
  }
  call = before;
}

// ---- Who the host is, and what it should look at ----

uint32_t PluginGetHostCreator(PluginHostEnvironment& environment) {
  if (environment.creator == PluginHostEnvironment().creator) {
    CreatorBlock answer;
    PluginCallHost(Code("CREA"), answer);
    environment.creator = answer.creator;
    PluginForgive();
  }
  return environment.creator;
}

bool IsInRenderer() { return PluginGetHostCreator(GetHostEnvironment()) == kEngineCreator; }

int32_t PluginResetHost() {
  HostBlock request;
  PluginCallHost(Code("RSET"), request);
  return CurrentCall().status;
}

void PluginReleaseChannels(void* value) {
  HostBlock request{value ? value : CurrentCall().record->hostReference};
  PluginCallHost(Code("RCHN"), sizeof request, &request);
  PluginForgive();
}

// ---- The data block ----

bool PluginResizeData(int64_t newDataSize, int64_t newSecondSize) {
  PluginRecordHeader& record = *CurrentCall().record;
  const auto sizeFor = [](int64_t wanted, uint32_t size) {
    return wanted == 0 ? size : uint32_t(std::clamp<int64_t>(wanted, 0, UINT32_MAX));
  };
  ResizeDataBlock request;
  request.data = record.data;
  request.dataSize = sizeFor(newDataSize, record.dataSize);
  request.second = record.second;
  request.secondSize = sizeFor(newSecondSize, record.secondSize);
  if (newDataSize > UINT32_MAX || newSecondSize > UINT32_MAX) {
    CurrentCall().Fail(kNoMemory);
    return false;
  }
  const ResizeDataBlock before = request;
  if (!PluginCallHost(Code("ALOC"), request)) return false;
  // Calls about the same object may wait for this one, as while its settings are open.
  for (const PluginCallContext& call : CallsInProgress()) {
    PluginRecordHeader& waiting = *call.record;
    if (waiting.hostReference != record.hostReference || waiting.data != before.data) continue;
    waiting.data = request.data;
    waiting.dataSize = before.dataSize;
    waiting.second = request.second;
    waiting.secondSize = before.secondSize;
  }
  return true;
}

uint32_t GetInstanceNumber() {
  const PluginRecordHeader& record = *CurrentCall().record;
  uint32_t number = 0;
  if (record.data && record.dataSize >= sizeof number) std::memcpy(&number, record.data, sizeof number);
  return number;
}

void SetInstanceNumber(uint32_t number) {
  const PluginRecordHeader& record = *CurrentCall().record;
  if (record.data && record.dataSize >= sizeof number) std::memcpy(record.data, &number, sizeof number);
}

}  // namespace plugins
