#include "engine/maps/map_list_entries.h"

#include <cstring>

#include "engine/maps/images/map_image_loader.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

const MapLayerRec& LayerOf(const MapListEntry* entry) { return *static_cast<const MapLayerRec*>(entry); }

void AddGroupFlags(const MapListEntry* entry, GroupRec* group) {
  const MapLayerRec& layer = LayerOf(entry);
  if (layer.flags & kLayerDropped) return;
  uint32_t& flags = group->mapFlags;
  if (layer.kind == MapListEntry::kReflectionMap) {
    flags |= kMapsReflect;
    return;
  }
  flags |= kMapsTexture | (layer.target & kTargetObjectSpace ? kMapsObjectSpace : kMapsTextureSpace);
  if (layer.flags & kLayerBumps) flags |= kMapsBump;
  if (layer.flags & kLayerDisplaces) flags |= kMapsDisplace;
  group->channels |= layer.channels;
}

void FreeEntry(MapListEntry* entry) {
  auto* layer = static_cast<MapLayerRec*>(entry);
  TrtnFreeLayer(*layer);
  EngineFree(layer->overrideMaterial);
  EngineFree(layer);
}

// False when there is no room.
template <class Block>
bool CopyBlock(Block*& copy, const Block* original) {
  copy = static_cast<Block*>(EngineCopy(original));
  return copy || !original;
}

MapListEntry* CopyEntry(const MapListEntry* entry) {
  const MapLayerRec& original = LayerOf(entry);
  auto* copy = EngineNew<MapLayerRec>();
  if (!copy) return nullptr;
  *copy = original;
  copy->overrideMaterial = nullptr;
  copy->image.effectData = copy->image.toneCurve = nullptr;
  copy->image.imageFile = AnioDuplicateSpec(original.image.imageFile);
  copy->image.matteFile = AnioDuplicateSpec(original.image.matteFile);
  if (CopyBlock(copy->overrideMaterial, original.overrideMaterial) &&
      CopyBlock(copy->image.effectData, original.image.effectData) &&
      CopyBlock(copy->image.toneCurve, original.image.toneCurve)) {
    return copy;
  }
  FreeEntry(copy);
  return nullptr;
}

}  // namespace

constexpr SceneServices::EntryServices mapLayerEntries = {AddGroupFlags, CopyEntry, FreeEntry};

}  // namespace engine
