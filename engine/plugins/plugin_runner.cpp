#include "engine/plugins/plugin_runner.h"

#include <utility>

#include "engine/plugins/group_description.h"
#include "engine/plugins/host_services.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/group_lifecycle.h"

namespace engine {

using namespace plugin_protocol;

namespace {

// ---- The four calls ----

// Plug-ins need not know every selector. Only geometry must not be refused as not available.
template <class Record>
void Call(PluginCallRec& call, uint32_t selector, Record record, int32_t errorNumber) {
  const int32_t result = CallOutside(call.entry, selector, sizeof record, &record);
  const bool isAccepted =
      result == kDone || result == kUnsupported || (result == kNotAvailable && selector != Code("GENM"));
  if (!isAccepted) ReportRefusal(call, call.header, errorNumber, result);
}

bool RplgInit(PluginCallRec& call) {
  LoadPlugin(call);
  if (!errors.AbortFlag) Call(call, Code("INIT"), call.header, 3);
  if (errors.AbortFlag) UnloadPlugin(call);
  return !errors.AbortFlag;
}

void RplgSetup(PluginCallRec& call) {
  const GroupRec& group = *call.plugin;
  SetMatricesRecord record;
  record.header = call.header;
  record.frameNumber = uint32_t(frame.number);
  record.time = frame.time;
  record.frameDuration = frame.duration;
  record.camera = ToProtocol(frame.camera.world);
  record.cameraRotation = ToProtocol(Rotation(frame.camera.world));
  record.previousCamera = ToProtocol(frame.camera.motionWorld);
  record.object = ToProtocol(group.transform);
  record.objectNormals = ToProtocol(NormalTransform(group.inverseTransform));
  record.previousObject = ToProtocol(group.previousTransform);
  Call(call, Code("SETM"), record, 4);
}

void RplgGenerate(PluginCallRec& call) {
  const GroupRec& group = *call.plugin;
  Call(call, Code("GENM"),
       GenerateRecord{call.header, uint32_t(group.descendantsLoaded), RequestedParts(group)}, 5);
}

void RplgFinish(PluginCallRec& call) {
  Call(call, Code("FINI"), call.header, 6);
  UnloadPlugin(call);
}

// ---- One run ----

void BuildGeometry(PluginCallRec& call) {
  call.header.callback = HostDispatch;
  call.header.hostReference = &call;
  TakeParameters(call.header, std::exchange(call.plugin->pluginParameters, {}), call.module, 9);
  if (!errors.AbortFlag && RplgInit(call)) {
    RplgSetup(call);
    if (!errors.AbortFlag) RplgGenerate(call);
    RplgFinish(call);
    HostCloseTarget(call);
  }
  EngineFree(call.header.data);
  EngineFree(call.header.second);
}

// What the plug-in built in its own group, and the descendants that it left alone, become plain groups.
void AdoptGroups(GroupRec* group, const GroupRec* last) {
  for (bool isLast = false; !isLast && !errors.AbortFlag;) {
    GroupRec* const next = group->next;
    isLast = group == last;
    GrprAdoptPluginGeometry(group);  // frees it
    group = next;
  }
}

void RunLibrary(GroupRec& group) {
  PluginCallRec call(group);
  FindPlugin(call, uint32_t(group.id), {.unresolved = 7, .missing = 8});
  if (!errors.AbortFlag && group.flags & kGroupActive) BuildGeometry(call);
  AnioFreeFileSpec(call.file);
}

void RplgRunPlugin(GroupRec* group) {
  const GroupRec* const last = groups.last;  // behind it the plug-in puts groups that stay
  RunLibrary(*group);
  AdoptGroups(group, last);
}

}  // namespace

// ---- When plug-ins run ----

void RplgRunPending() {
  while (GroupRec* const parent = groups.currentParent) {
    if (errors.AbortFlag || ++parent->descendantsLoaded != parent->descendantCount) return;
    groups.currentParent = parent->parent;
    if (parent->parent) parent->parent->descendantsLoaded += parent->descendantCount;
    RplgRunPlugin(parent);
  }
}

void RplgReadPluginGroup(uint32_t libraryReference, const DataBlock& parameters) {
  GroupRec* group = GrprNewGroup(int32_t(libraryReference), nullptr, true);
  if (!group) return;
  group->pluginParameters = parameters;
  if (group->childCount != 0) {
    groups.currentParent = group;
  } else {
    RplgRunPlugin(group);
    RplgRunPending();
  }
}

}  // namespace engine
