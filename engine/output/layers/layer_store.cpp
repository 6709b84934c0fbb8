#include "engine/output/layers/layer_store.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "common/four_char_code.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

// ---- Folders ----

LayerFolderRec* NewLayerFolder(const PString& name, LayerFolderRec::Kind kind) {
  auto& folders = layerStore.folders;
  const PString number = TempPString("Set #" + std::to_string(folders.count + 1));
  const LayerFolderRec folder = {.name = name.length > 0 ? name : number, .kind = kind};
  if (folders.Append(folder)) return folders.end() - 1;
  ReportOutOfMemory(kTag, 1, sizeof folder);
  return nullptr;
}

// ---- Layers ----

bool IsSoundLayer(const LayerDesc& desc) {
  if (desc.flags & LayerDesc::kEmpty && desc.type != LayerDesc::kNothing) return false;
  const bool mayShow =
      (desc.type >= LayerDesc::kColor && desc.type <= LayerDesc::kByte) || desc.type == LayerDesc::kMasks;
  return mayShow || !(desc.flags & (LayerDesc::kImage | LayerDesc::kImageWithMasks));
}

static uint32_t SizeOf(const LayerDesc& desc) {
  constexpr uint32_t kSizes[] = {0, 0, 4, 3, 1, 1, 2, 4, 4, 12};
  const bool hasOwnSize = desc.type > 0 && desc.type < std::size(kSizes);
  return hasOwnSize && !(desc.flags & LayerDesc::kPostProcessed) ? kSizes[desc.type] : desc.size;
}

static uint8_t* NewValue(uint32_t size) {
  const uint64_t bytes = std::max(size, 16u);
  auto* value = static_cast<uint8_t*>(EngineAlloc(bytes));
  if (value) std::memset(value, 0, bytes);
  return value;
}

LayerRec* AddLayer(LayerFolderRec& folder, LayerDesc& desc, ShaderRec* shader) {
  constexpr int64_t kMost = 0xFFFF;  // of folders, and of layers in each
  desc.id = 0;
  const int64_t folderNumber = &folder - layerStore.folders.items + 1;
  if (!IsSoundLayer(desc) || folderNumber > kMost || folder.layers.count >= kMost) return nullptr;
  LayerRec layer = {.desc = desc, .shader = shader};
  layer.desc.size = SizeOf(desc);
  layer.desc.name.length = uint8_t(desc.name.View().size());
  layer.desc.id = uint32_t(folderNumber << 16 | (folder.layers.count + 1));
  layer.value = NewValue(layer.Size());
  if (!layer.value || !folder.layers.Append(layer)) {
    EngineFree(layer.value);
    ReportOutOfMemory(kTag, 1, layer.Size());
    return nullptr;
  }
  desc.id = layer.desc.id;
  return folder.layers.end() - 1;
}

LayerRec* FindLayer(plugin_protocol::LayerId id) {
  const int64_t folder = int64_t(id >> 16) - 1, layer = int64_t(id & 0xFFFF) - 1;
  if (folder < 0 || folder >= layerStore.folders.count) return nullptr;
  auto& layers = layerStore.folders[folder].layers;
  return layer >= 0 && layer < layers.count ? &layers[layer] : nullptr;
}

LayerRec* FolderMask(LayerFolderRec& folder) {
  const auto isMask = [](const LayerRec& layer) { return layer.Has(LayerDesc::kFolderMask); };
  LayerRec* mask = std::find_if(folder.layers.begin(), folder.layers.end(), isMask);
  return mask != folder.layers.end() ? mask : nullptr;
}

// ---- Records ----

static uint64_t PlaceLayers() {
  uint64_t end = 0;
  for (LayerFolderRec& folder : layerStore.folders) {
    for (LayerRec& layer : folder.layers) {
      layer.offset = uint32_t(end);
      end += layer.Size();
      if (end > kPageSize) return end;
    }
  }
  return end;
}

static void FillBlankRecord() {
  for (const LayerFolderRec& folder : layerStore.folders) {
    for (const LayerRec& layer : folder.layers) {
      const size_t known = std::min<size_t>(layer.Size(), sizeof layer.desc.defaultValue);
      std::memcpy(layerStore.blankRecord + layer.offset, layer.desc.defaultValue, known);
    }
  }
}

bool LayOutRecords() {
  const uint64_t size = PlaceLayers();
  if (size > kPageSize) {  // a record lies in one page
    ReportOutOfMemory(kTag, 1, size);
    return false;
  }
  layerStore.recordSize = uint32_t(size);
  if (size == 0) return true;
  layerStore.blankRecord = static_cast<uint8_t*>(EngineAlloc(size));
  if (!layerStore.blankRecord) {
    ReportOutOfMemory(kTag, 1, size);
    return false;
  }
  std::memset(layerStore.blankRecord, 0, size);
  FillBlankRecord();
  return true;
}

// ---- The end ----

void FreeLayerStore() {
  for (LayerFolderRec& folder : layerStore.folders) {
    for (LayerRec& layer : folder.layers) {
      EngineFree(layer.value);
      layer.pieces.Free();
    }
    folder.layers.Free();
  }
  layerStore.folders.Free();
  EngineFree(layerStore.blankRecord);
  AnioFreeFileSpec(layerStore.document);
  EngineFree(layerStore.documentPath);
  layerStore = LayerStore();
}

}  // namespace engine
