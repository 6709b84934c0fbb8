#include "engine/plugins/plugin_runner.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "common/four_char_code.h"
#include "engine/plugins/group_description.h"
#include "engine/plugins/host_services.h"
#include "engine/plugins/plugin_library.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/group_lifecycle.h"

namespace engine {

using namespace plugin_protocol;

namespace {

constexpr uint32_t kModule = FourCC("RPLG");

// ---- The library ----

FileSpec* FindLibrary(const GroupRec& group) {
  FileSpec* file = nullptr;
  if (!AnioResolveReference(control.file, uint32_t(group.id), &file)) {
    ReportInternalError(kModule, 7, group.id);
  } else if (!AnioFileExists(file)) {
    ReportInternalError(kModule, 8, group.id, file);
  }
  return file;
}

void RplgLoadPlugin(PluginCallRec& call) {
  int32_t status = kPluginLoaded;
  LoadPluginLibrary(AnioGetPath(call.file), &call.entry, &call.library, &status);
  if (status != kPluginLoaded) ReportSystemError(kModule, 1, status, call.file);
}

// The plug-in's memory goes last, since the library may look at it while it is unloaded.
void UnloadPlugin(PluginCallRec& call) {
  int32_t status = kPluginLoaded;
  FreePluginLibrary(&call.library, &status);
  if (status != kPluginLoaded) ReportSystemError(kModule, 2, status, call.file);
  PluginFreeAll(nullptr);
}

// ---- The four calls ----

// Plug-ins need not know every selector. Only geometry must not be refused as not available.
template <class Record>
void Call(PluginCallRec& call, uint32_t selector, Record record, int32_t errorNumber) {
  const int32_t result = call.entry(selector, sizeof record, &record);
  const bool isAccepted =
      result == kDone || result == kUnsupported || (result == kNotAvailable && selector != Code("GENM"));
  if (isAccepted || errors.AbortFlag) return;
  const PString text = GetPluginErrorText(result, call.header, call.entry);
  ReportPluginError(kModule, errorNumber, result, text, call.file);
}

bool RplgInit(PluginCallRec& call) {
  RplgLoadPlugin(call);
  if (!errors.AbortFlag) Call(call, Code("INIT"), call.header, 3);
  if (errors.AbortFlag) UnloadPlugin(call);
  return !errors.AbortFlag;
}

// Transposed twice, only the upper left 3 × 3 part is left.
Matrix4d Rotation(const Matrix4d& matrix) { return NormalTransform(NormalTransform(matrix)); }
Matrix ToProtocol(const Matrix4d& matrix) { return std::bit_cast<Matrix>(matrix); }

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

// Plug-ins count on blocks whose size is a multiple of 8.
void TakeParameters(PluginCallRec& call) {
  const DataBlock stored = std::exchange(call.plugin->pluginParameters, {});
  const uint64_t size = (stored.size + 7) & ~uint64_t{7};
  auto* data = static_cast<uint8_t*>(EngineRealloc(stored.bytes, size));
  if (!data && size > 0) return ReportOutOfMemory(kModule, 9, size);
  std::fill(data + stored.size, data + size, uint8_t{0});
  call.header.data = data;
  call.header.dataSize = uint32_t(size);
}

void BuildGeometry(GroupRec& group, FileSpec* library) {
  PluginCallRec call(group);
  call.file = library;
  call.header.callback = HostDispatch;
  call.header.hostReference = &call;
  TakeParameters(call);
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

void RplgRunPlugin(GroupRec* group) {
  const GroupRec* const last = groups.last;  // behind it the plug-in puts groups that stay
  FileSpec* library = FindLibrary(*group);
  if (!errors.AbortFlag && group->flags & kGroupActive) BuildGeometry(*group, library);
  AnioFreeFileSpec(library);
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
