#include "engine/output/layers/layer_definitions.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/output/layers/group_layers.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/kept.h"
#include "engine/shading/shaders/shader_state.h"

namespace engine {

using plugin_protocol::LayerName;

static struct DefinitionState { LayerSetRec* set = nullptr; } current;  // whose shaders define layers

static LayerFolderRec* FolderOf(const LayerSetRec& set) {
  return set.folder == LayerSetRec::kNoFolder ? nullptr : &layerStore.folders[set.folder];
}

// ---- Masks ----

static LayerName NameOfMask(const LayerName& pattern, std::string_view subject) {
  std::string name(pattern.View());
  if (const size_t place = name.find('#'); place != name.npos) name.replace(place, 1, subject);
  return plugin_protocol::LayerNamed(name);
}

// A layer that holds their bits, and then one without bytes for each group, or a single one for all of them.
static bool AddMasks(LayerFolderRec& folder, const LayerSetRec& set, LayerDesc& desc) {
  const int64_t groupCount = std::min<int64_t>(desc.size, set.members.count);
  const int64_t count = std::max<int64_t>(groupCount, 1);
  LayerDesc bits = desc;
  bits.size = uint32_t((count + 7) / 8);
  bits.flags &= ~uint32_t{LayerDesc::kImage | LayerDesc::kFolderMask};
  bits.flags |= LayerDesc::kKeepsFirstPass;
  std::ranges::fill(bits.defaultValue, uint8_t(0));
  const bool isAdded = AddLayer(folder, bits, ScalCurrentShader());
  desc.id = bits.id;
  if (!isAdded) return false;

  for (int64_t i = 0; i < count; ++i) {
    const LayerMember* const member = groupCount > 0 ? &set.members[i] : nullptr;
    const ShortName name = member ? member->Name() : ShortName();
    LayerDesc mask = bits;
    mask.size = 0;
    mask.flags |= LayerDesc::kImage | (desc.flags & LayerDesc::kFolderMask);
    mask.bits = bits.id;
    mask.name = NameOfMask(desc.name, member ? std::string_view(name.text, name.length) : set.name.View());
    LayerRec* layer = AddLayer(folder, mask, ScalCurrentShader());
    if (!layer) return false;
    layer->bit = uint32_t(i);
    if (member) layer->group = member->group ? member->group : &NobodysGroup();
  }
  return true;
}

// ---- Transparency ----

static bool AddTransparencyLayer(LayerFolderRec& folder, int64_t place, uint32_t flags) {
  LayerDesc desc = {.flags = flags,
                    .type = LayerDesc::kColor,
                    .channel = LayerDesc::kTransmission,
                    .defaultValue = {0, 255, 255, 255},
                    .name = {12, "Transparency"},
                    .firstPass = folder.layers[place].desc.firstPass,
                    .lastPass = folder.layers[place].desc.lastPass};
  if (!AddLayer(folder, desc)) return false;
  folder.layers[place].transparencyLayer = desc.id;
  return true;
}

static bool NeedsTransparency(const LayerRec& layer) {
  return layer.transparencyLayer == 0 && !layer.Has(LayerDesc::kOwnTransparency) &&
         layer.desc.type != LayerDesc::kMasks && layer.Size() > 0 &&
         (layer.Has(LayerDesc::kAdditive) || layer.desc.channel == LayerDesc::kNoChannel);
}

static void ShareTransparency(LayerFolderRec& folder, const LayerRec& owner) {
  for (LayerRec& layer : folder.layers) {
    if (NeedsTransparency(layer) && layer.desc.firstPass == owner.desc.firstPass &&
        layer.desc.lastPass == owner.desc.lastPass)
      layer.transparencyLayer = owner.transparencyLayer;
  }
}

bool AddTransparencyLayers() {
  for (LayerFolderRec& folder : layerStore.folders) {
    for (int64_t i = 0; i < folder.layers.count; ++i) {
      if (!NeedsTransparency(folder.layers[i])) continue;
      if (!AddTransparencyLayer(folder, i, 0)) return false;
      ShareTransparency(folder, folder.layers[i]);
    }
  }
  return true;
}

// ---- What shaders call ----

static bool Define(LayerFolderRec& folder, LayerDesc& desc) {
  if (desc.type == LayerDesc::kMasks) return AddMasks(folder, *current.set, desc);
  if (!AddLayer(folder, desc, ScalCurrentShader())) return false;
  const bool isClear = desc.flags & LayerDesc::kOwnTransparency;
  return !isClear || AddTransparencyLayer(folder, folder.layers.count - 1, LayerDesc::kKeepsFirstPass);
}

static int32_t LayrAddLayerCallback(LayerDesc* desc) {
  if (!desc || !current.set || !IsSoundLayer(*desc)) return -1;
  LayerSetRec& set = *current.set;
  if (!FolderOf(set)) {
    if (!NewLayerFolder(set.name)) return -1;
    set.folder = layerStore.folders.count - 1;
  }
  return Define(*FolderOf(set), *desc) ? 0 : -1;
}

// The one behind the id. Passes are the shader's own business.
static int32_t LayrGetLayerCallback(LayerDesc* desc) {
  if (!desc || !current.set) return -1;
  const LayerFolderRec* folder = FolderOf(*current.set);
  if (!folder || folder->layers.count == 0) return 0;
  const LayerRec* layer = desc->id == 0 ? folder->layers.begin() : FindLayer(desc->id + 1);
  if (!layer) return -1;
  const Kept first(desc->firstPass), last(desc->lastPass);
  *desc = layer->desc;
  return 0;
}

// ---- DefineLayers ----

bool DefineLayers(LayerSetRec& set) {
  constexpr uint32_t kNoNeed = 0;
  const Kept outer(current);
  current.set = &set;
  return ForEachLayerShader(set, kNoNeed, &ShaderModule::initLayers, [](ShaderRec& shader) {
    const ShaderCallScope scope(shader, nullptr);
    plugin_protocol::InitLayersRecord record = {
        .instance = shader.call.instance, .addLayer = LayrAddLayerCallback, .getLayer = LayrGetLayerCallback};
    return CallOutside(shader.module->initLayers, &record) == 0 && CheckHostCallback();
  });
}

}  // namespace engine
