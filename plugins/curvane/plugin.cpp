#include "plugins/sdk/plugin.h"

#include "plugins/curvane/dialogs/settings_dialog.h"
#include "plugins/curvane/instance.h"
#include "plugins/curvane/surface.h"
#include "plugins/sdk/dialogs/message_box.h"
#include "plugins/sdk/host.h"
#include "plugins/sdk/progress.h"

// Curvane builds surfaces from formulas, for programs in which people model. Their scenes have its facets as
// geometry, so the renderer needs no expression server.
namespace plugins {

const PluginDescription kPlugin{
    .name = "Curvane", .title = "Curvane", .description = "Curvane generator", .flags = 0x6000000F};

void PluginDoInstance(PluginCallContext&) { CurvaneGetInstance(); }

void PluginDoInterface(PluginCallContext& call) {
  CurvaneInstance* const instance = CurvaneGetInstance();
  if (!instance) return;
  if (instance->isFirstUse) {
    instance->isFirstUse = false;
    constexpr int32_t kIntroduction = 21008;
    const std::weak_ptr<CurvaneInstance> object = instance->weak_from_this();
    CZqU_Window(kIntroduction, kPlugin.title).Run();
    if (!object.expired()) PluginResetHost();  // else the host has finished it meanwhile
  } else if (!instance->server.IsOpen()) {
    PluginShowMessage("Can't find XP server");
  } else if (CCurvaneDialog(*instance).Run()) {
    PluginResetHost();
  } else {
    call.Fail(plugin_protocol::kCanceled);
  }
}

void PluginDoGenerateMesh(PluginCallContext&) {
  const PluginProgress progress;
  if (CurvaneInstance* const instance = CurvaneGetInstance()) CurvaneComputeSurface(*instance);
}

void PluginDoInstallChannels(PluginCallContext&) {
  if (CurvaneInstance* const instance = CurvaneGetInstance()) CurvaneDeclareChannels(*instance);
}

void PluginDoLoadChannels(PluginCallContext&) {
  if (CurvaneInstance* const instance = CurvaneGetInstance()) CurvaneReadChannels(*instance);
}

void PluginDoFinish(PluginCallContext&) { CurvaneFinish(); }

void PluginDoUnsupported(PluginCallContext& call) {
  CurvaneInstance* const instance = CurvaneGetInstance();
  if (instance) instance->server.Connect(call.As<plugin_protocol::FindServicesRecord>());
}

}  // namespace plugins
