#pragma once

#include "common/pstring.h"
#include "engine/runtime/growable_array.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/shaders/shader_host.h"

// Render layers: pictures of single sides of a frame, such as its shadows or the masks of its objects, which
// become one layered document. A frame names sets of layer shaders, and each group the sets that it shows in.
namespace engine {

// A group in a set. Out of view it leaves the frame, and only its name stays: then the documents of all
// frames, and of all parts of one, have the same masks.
struct LayerMember {
  const GroupRec* group = nullptr;
  ShortName nameLeft = {};

  ShortName Name() const {
    if (!group) return nameLeft;
    return group->settings ? group->settings->info.name : ShortName();
  }
};

struct LayerSetRec {
  static constexpr int64_t kNoFolder = -1;

  PString name = {};
  int64_t folder = kNoFolder;           // in the layer store, once the set has a layer
  GroupRec* shaders = nullptr;          // as the list of a group that belongs to no scene
  GrowArray<LayerMember> members = {};  // in the order in which they were read
};
inline GrowArray<LayerSetRec> layerSets;  // groups know them by their places

// Calls visit(set) for those of a group. Numbers of sets that the frame lacks stay in the list, and mean
// nothing.
template <class Visit>
void ForEachSetOf(const GroupLayerList& list, Visit visit) {
  for (int32_t i = 0; i < list.count; ++i) {
    const int32_t number = list.Sets()[i];
    if (number >= 0 && number < layerSets.count) visit(layerSets[number]);
  }
}

// Calls visit(shader) for those of a set that want an entry called and have it, until one answers false.
template <class EntryFunction, class Visit>
bool ForEachLayerShader(const LayerSetRec& set, uint32_t need, EntryFunction ShaderModule::*entry,
                        Visit visit) {
  for (MapListEntry* item = set.shaders ? set.shaders->maps : nullptr; item; item = item->next) {
    auto& shader = static_cast<ShaderRec&>(*item);
    if ((shader.call.needFlags & need) == need && shader.module->*entry && !visit(shader)) return false;
  }
  return true;
}

void ReadLayersChunk();  // the block at the control file's position; nothing when there is none
void LayrEndRun();

}  // namespace engine
