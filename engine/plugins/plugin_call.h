#pragma once

#include "common/four_char_code.h"
#include "engine/plugins/running_plugin.h"
#include "engine/scene/deformations/deformation.h"

namespace engine {

// One run of a geometry plug-in. Its address is the host reference, by which the services know the run.
struct PluginCallRec : RunningPlugin {
  explicit PluginCallRec(GroupRec& group)
      : RunningPlugin{.module = FourCC("RPLG")}, plugin(&group), target(&group), deformations(group) {}

  Matrix4d duplicateTransform, duplicatePreviousTransform;
  GroupRec* plugin;
  GroupRec* target;                // where new vertices and facets go; null when there is none
  GroupRec* duplicated = nullptr;  // whose geometry the target gets when it is closed
  plugin_protocol::PluginRecordHeader header;
  GroupRec* firstMade = nullptr;   // the first group that the plug-in made; all from there on are its own
  GroupRec* lastNamed = nullptr;   // whose handle was found good
  GroupDeformations deformations;  // of the plug-in's group, for every vertex that it adds
};

}  // namespace engine
