#include "plugins/sdk/plugin.h"

#include "plugins/sdk/channels.h"
#include "plugins/sdk/instances.h"
#include "plugins/sdk/progress.h"
#include "plugins/tessmo/settings_dialog.h"
#include "plugins/tessmo/triangulation.h"

// Tessmo cuts the facets of groups until their edges are short. In a scene it is the geometry of a group of
// its own, and the groups below that one are those it works on.
namespace plugins {

const PluginDescription kPlugin{
    .name = "Tessmo", .title = "Tessmo", .description = "Adaptive Triangulator", .flags = 0x4000000F};

static InstanceTable<TessmoInstance> instances;

static TessmoInstance* TessmoGetInstance() {
  if (TessmoInstance* const found = instances.Find()) return found;
  auto made = std::make_unique<TessmoInstance>();
  ReadStored(*made);
  return instances.Add(std::move(made));
}

void TessmoApply(TessmoInstance& instance) {
  PluginChannelQuery channels;
  channels.Set(instance.lengthChannel, double(instance.segmentLength));
  channels.Set(instance.stepsChannel, uint32_t(instance.maximumSteps));
  PluginForgive();  // a host without channels
  instances.Store(instance);
}

void PluginDoInstance(PluginCallContext&) { TessmoGetInstance(); }

void PluginDoInterface(PluginCallContext& call) {
  TessmoInstance* const instance = TessmoGetInstance();
  if (!instance) return;
  if (CTessmoDialog(*instance).Run()) {
    PluginResetHost();
  } else {
    call.Fail(plugin_protocol::kCanceled);
  }
}

void PluginDoGenerateMesh(PluginCallContext& call) {
  const PluginProgress progress;
  PluginProgressStart("", 1, kPlugin.title);
  const TessmoInstance* const instance = TessmoGetInstance();
  if (instance) TessmoTriangulate(*instance, call.As<plugin_protocol::GenerateRecord>().descendants);
}

void PluginDoInstallChannels(PluginCallContext&) {
  TessmoInstance* const instance = TessmoGetInstance();
  if (!instance) return;
  PluginChannelList channels;
  instance->lengthChannel = channels.AddReal("Segment Length", instance->segmentLength);
  instance->stepsChannel = channels.AddUInt("#Max Steps", uint32_t(instance->maximumSteps));
}

void PluginDoLoadChannels(PluginCallContext&) {
  TessmoInstance* const instance = TessmoGetInstance();
  if (!instance) return;
  PluginChannelQuery channels;
  double length = instance->segmentLength;
  auto steps = uint32_t(instance->maximumSteps);
  channels.Get(instance->lengthChannel, length);
  channels.Get(instance->stepsChannel, steps);
  instance->segmentLength = float(length);
  instance->maximumSteps = int32_t(steps);
  instances.Store(*instance);
  PluginForgive();
}

void PluginDoFinish(PluginCallContext&) { instances.Remove(instances.Find()); }

void PluginDoUnsupported(PluginCallContext&) {}

}  // namespace plugins
