#include "engine/output/layers/group_layers.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

// ---- Members of the sets ----

static void JoinSets(GroupRec& group) {
  ForEachSetOf(*group.renderLayers, [&](LayerSetRec& set) {
    if (!set.members.Append({&group})) ReportOutOfMemory(kTag, 22, sizeof(LayerMember));
  });
}

const GroupRec& NobodysGroup() {
  static const GroupRec nobody;
  return nobody;
}

void LayrKeepGroupName(const GroupRec& group) {
  for (LayerSetRec& set : layerSets) {
    for (LayerMember& member : set.members) {
      if (member.group == &group) member = {nullptr, member.Name()};
    }
  }
}

// The masks of a group that has left the frame stay empty, whatever group is made in its place.
static void EmptyMasks(const GroupRec& group) {
  for (LayerFolderRec& folder : layerStore.folders) {
    for (LayerRec& layer : folder.layers) {
      if (layer.group == &group) layer.group = &NobodysGroup();
    }
  }
}

static void LeaveSets(const GroupRec& group) {
  for (LayerSetRec& set : layerSets) {
    LayerMember* const end =
        std::remove_if(set.members.begin(), set.members.end(),
                       [&](const LayerMember& member) { return member.group == &group; });
    set.members.count = end - set.members.begin();
  }
  EmptyMasks(group);
}

// ---- The lists ----

static GroupLayerList* ReadList() {
  const uint32_t isCaptured = BfioReadLong(control.file);
  const auto count = int32_t(BfioReadLong(control.file));
  const int64_t size = int64_t(count) * int64_t(sizeof(int32_t));
  const bool isSound = count >= 0 && size <= BfioGetLength(control.file) - BfioTell(control.file);
  void* block = isSound ? EngineAlloc(sizeof(GroupLayerList) + uint64_t(size)) : nullptr;
  if (!block) {
    ReportOutOfMemory(kTag, 22, isSound ? uint64_t(size) : 0);
    return nullptr;
  }
  auto* list = new (block) GroupLayerList{.isCaptured = isCaptured, .count = count};
  BfioReadNumbers(control.file, list->Sets(), uint64_t(count));
  return list;
}

void LayrReadGroupLayers(GroupRec* group) {
  LayrFreeGroupLayers(group);  // of an earlier block
  if (!errors.AbortFlag) group->renderLayers = ReadList();
  if (group->renderLayers) JoinSets(*group);
}

void LayrCopyGroupLayers(GroupRec* group, const GroupLayerList* model) {
  if (!model) return;
  auto* copy = static_cast<GroupLayerList*>(EngineCopy(model));
  if (!copy) ReportOutOfMemory(kTag, 22, HeapBlockSize(model));
  LayrFreeGroupLayers(group);
  group->renderLayers = copy;
  if (copy) JoinSets(*group);
}

void LayrFreeGroupLayers(GroupRec* group) {
  if (!group->renderLayers) return;
  LeaveSets(*group);
  EngineFree(group->renderLayers);
  group->renderLayers = nullptr;
}

}  // namespace engine
