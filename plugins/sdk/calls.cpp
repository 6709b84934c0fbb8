#include "plugins/sdk/calls.h"

#include <algorithm>

#include "plugins/sdk/errors.h"
#include "plugins/sdk/host.h"
#include "plugins/sdk/plugin.h"
#include "plugins/sdk/plugin_array.h"
#include "plugins/sdk/resource_file.h"

namespace plugins {

using namespace plugin_protocol;

static struct Calls {
  static constexpr int32_t kMost = 10;
  PluginCallContext contexts[kMost];
  int32_t depth = 0;
  PluginHostEnvironment host;
} calls;

std::span<PluginCallContext> CallsInProgress() { return {calls.contexts, size_t(calls.depth)}; }
PluginCallContext& CurrentCall() { return calls.contexts[calls.depth - 1]; }

int32_t PluginFindContext(uint32_t selector) {
  int32_t index = 0;
  while (index < calls.depth && calls.contexts[index].selector != selector) ++index;
  return index < calls.depth ? index : -1;
}

// ---- What all plug-ins do alike ----

static void DoNothing(PluginCallContext&) {}

static void PluginDoInfo(PluginCallContext& call) {
  auto& record = call.As<InfoRecord>();
  record.developer = Code("ZUVR");
  record.version = 1;
  record.name = MakePStr(kPlugin.name);
  record.credit1 = MakePStr("Comes with Pellix");
  record.credit2 = {};
  record.description = MakePStr(kPlugin.description);
  record.flags = kPlugin.flags;
}

static void PluginDoInit(PluginCallContext& call) {
  if (PluginGetHostCreator(GetHostEnvironment()) != kEngineCreator) {
    call.Fail(PluginCheckHostVersion());  // if it is too old; one that does not tell is fit
    if (call.result != kDone) return SetInstanceNumber(0);
  }
  PluginDoInstance(call);
}

static void PluginDoSetMatrices(PluginCallContext& call) {
  PluginSetMatrices(GetHostEnvironment(), &call.As<SetMatricesRecord>());
  PluginResetHost();
}

// ---- Selectors ----

namespace {

struct Selector {
  uint32_t code;
  uint32_t leastSize;  // of its record
  void (*handle)(PluginCallContext& call);
};

constexpr uint32_t kHeader = sizeof(PluginRecordHeader);

}  // namespace

static const Selector* FindSelector(uint32_t code) {
  static constexpr Selector kSelectors[] = {
      {Code("ABOU"), kHeader, DoNothing},
      {Code("BMAP"), kHeader + 8, DoNothing},
      {Code("CHEK"), kHeader + 4, DoNothing},  // all that is listed here is supported
      {Code("DESC"), sizeof(DescribeRecord), PluginDescribeError},
      {Code("FCHN"), kHeader, DoNothing},
      {Code("FINI"), kHeader, PluginDoFinish},
      {Code("GATR"), kHeader + 8, DoNothing},
      {Code("GBLR"), kHeader + 8, DoNothing},
      {Code("GENM"), sizeof(GenerateRecord), PluginDoGenerateMesh},
      {Code("GINF"), kHeader + 8, DoNothing},
      {Code("ICHN"), kHeader + 24, PluginDoInstallChannels},
      {Code("INFO"), sizeof(InfoRecord), PluginDoInfo},
      {Code("INIT"), kHeader, PluginDoInit},
      {Code("INTF"), kHeader, PluginDoInterface},
      {Code("LCHN"), kHeader + 32, PluginDoLoadChannels},
      {Code("PINF"), sizeof(FindServicesRecord), PluginDoUnsupported},
      {Code("RMAP"), kHeader + 8, DoNothing},
      {Code("SETM"), sizeof(SetMatricesRecord), PluginDoSetMatrices},
      {Code("TMAP"), kHeader + 8, DoNothing},
      {Code("UCHN"), kHeader + 24, DoNothing},
  };
  const auto* const found = std::ranges::find(kSelectors, code, &Selector::code);
  return found == std::end(kSelectors) ? nullptr : found;
}

// ---- Serving a call ----

static int32_t PluginRun(PluginCallContext& call) {
  const Selector* const selector = FindSelector(call.selector);
  if (!selector || int32_t(call.recordSize) < int32_t(selector->leastSize) || !call.record) return kBadRecord;

  const bool needsResources = call.selector == Code("INIT") || call.selector == Code("INTF");
  const PluginOpenedResources resources(needsResources);
  if (!resources.areThere) return kNoResource;
  selector->handle(call);
  return call.result;
}

int32_t PluginServeCall(uint32_t selector, uint32_t recordSize, void* record) {
  if (calls.depth == Calls::kMost || PluginFindContext(Code("GENM")) >= 0) return kDone;
  PluginCallContext& call = calls.contexts[calls.depth++];
  call = {selector, recordSize, static_cast<PluginRecordHeader*>(record)};
  allocatorHooks = {PluginHostAlloc, PluginHostFree};
  int32_t result = kNoMemory;
  try {
    result = PluginRun(call);
  } catch (...) {
  }
  --calls.depth;
  return result;
}

// ---- What is known of the host ----

PluginHostEnvironment& GetHostEnvironment() { return calls.host; }

void PluginSetMatrices(PluginHostEnvironment& environment, const SetMatricesRecord* record) {
  SetMatricesRecord& kept = environment.matrices;
  if (!record && !environment.hasMatrices) {
    for (Matrix* matrix :
         {&kept.camera, &kept.cameraRotation, &kept.previousCamera, &kept.object, &kept.objectNormals,
          &kept.previousObject, &environment.cameraInverse, &environment.cameraRotationInverse}) {
      SetIdentity(*matrix);
    }
  }
  environment.hasMatrices = true;
  if (!record) return;
  kept = *record;
  kept.header = {};  // the host's
  PluginGetHostCreator(environment);
  Invert(environment.cameraInverse, kept.camera);
  Invert(environment.cameraRotationInverse, kept.cameraRotation);
}

}  // namespace plugins
