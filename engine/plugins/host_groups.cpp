#include <algorithm>
#include <initializer_list>

#include "engine/plugins/group_description.h"
#include "engine/plugins/host_functions.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

using namespace plugin_protocol;

int32_t HostGetCamera(PluginCallRec&, CameraBlock& block) {
  const Projection& projection = frame.camera.projection;
  const Rect& rect = frame.settings.raster.sampleRect;
  block.perspective = projection.perspective;
  std::ranges::copy(
      std::initializer_list{rect.top, rect.left, rect.bottom, rect.right, rect.width, rect.height},
      block.frameRect);
  block.samplesPerSide = float(frame.settings.raster.samplesPerSide);
  block.focalFactor = float(projection.scale);
  block.pixelAspect = float(projection.aspect);
  block.offsetX = float(projection.offsetX);
  block.offsetY = float(projection.offsetY);
  return kHostDone;
}

// ---- Groups by number and by handle ----

// Its groups were loaded behind the plug-in's own one. There may be fewer than announced.
static GroupRec* GroupBelow(const PluginCallRec& call, uint32_t number) {
  if (number > uint32_t(std::max(call.plugin->childCount, 0))) return nullptr;
  GroupRec* group = call.plugin;
  while (group && number-- > 0) {
    group = group->next;
    if (group == call.firstMade) return nullptr;
  }
  return group;
}

int32_t HostGetGroup(PluginCallRec& call, GetGroupBlock& block) {
  GroupRec* group = GroupBelow(call, block.index);
  if (!group) return kHostBadBlock;
  block.group = group;
  block.parts = group == call.plugin ? RequestedParts(*group) : PresentParts(*group);
  block.vertexCount = group->vertices.count;
  block.facetCount = group->facets.count;
  block.object = ToProtocol(group->transform);
  block.normals = ToProtocol(NormalTransform(group->inverseTransform));
  block.previousObject = ToProtocol(group->previousTransform);
  return kHostDone;
}

GroupRec* FindGroup(PluginCallRec& call, const void* handle) {
  if (handle == call.lastNamed) return call.lastNamed;
  GroupRec* group = call.plugin;
  while (group && group != handle) group = group->next;
  if (group) call.lastNamed = group;
  return group;
}

int32_t HostDeleteGroup(PluginCallRec&, GroupRec& group, GroupBlock&) {
  group.flags &= ~kGroupActive;
  return kHostDone;
}

// ---- Data for the group's shader ----

int32_t HostGetGroupData(PluginCallRec&, GroupRec& group, GroupDataBlock& block) {
  block.data = group.pluginData;
  block.word = uint32_t(group.pluginDataWord);
  block.allocatedSize = uint32_t(std::min<uint64_t>(HeapBlockSize(group.pluginData), UINT32_MAX));
  return kHostDone;
}

int32_t HostSetGroupData(PluginCallRec&, GroupRec& group, GroupDataBlock& block) {
  group.pluginData = block.data;
  group.pluginDataWord = int32_t(block.word);
  return kHostDone;
}

}  // namespace engine
