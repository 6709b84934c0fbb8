#pragma once

#include "plugins/sdk/calls.h"

// What each geometry plug-in brings along: its description, and what it does when the host calls. The rest of
// this folder does all that they have in common. To fail, set the call's status and result, or throw.
namespace plugins {

struct PluginDescription {
  const char* name;         // that of its library and its resource file, too
  const char* title;        // as people read it
  const char* description;  // in a few words
  uint32_t flags;           // of the INFO record
};
extern const PluginDescription kPlugin;

void PluginDoInstance(PluginCallContext& call);         // INIT, once the host is known to be fit
void PluginDoInterface(PluginCallContext& call);        // INTF
void PluginDoGenerateMesh(PluginCallContext& call);     // GENM
void PluginDoInstallChannels(PluginCallContext& call);  // ICHN
void PluginDoLoadChannels(PluginCallContext& call);     // LCHN
void PluginDoFinish(PluginCallContext& call);           // FINI
void PluginDoUnsupported(PluginCallContext& call);      // PINF

}  // namespace plugins
