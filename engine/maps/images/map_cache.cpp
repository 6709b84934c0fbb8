#include "engine/maps/images/map_cache.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/maps/images/map_transforms.h"
#include "engine/maps/map_records.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "platform/files.h"

namespace engine {

uint32_t FileStamp(const FileSpec* file) {
  const char* path = AnioGetPath(file);
  const uint64_t state = path ? platform::FileState(path) : 0;
  return state == 0 ? 0 : std::max(uint32_t(state >> 32), 1u);
}

// ---- The list of cached maps ----

namespace {

template <class Condition>
void FreeMapsIf(Condition condition) {
  for (CachedMapRec *map = pageDirectory.maps.head, *next; map && !errors.AbortFlag; map = next) {
    next = map->next;
    if (condition(*map)) TrtnFreeCachedMap(map);
  }
}

void TakeTime(MapKey& key, const MapKey& other) {
  key.frameNumber = other.frameNumber;
  key.frameDuration = other.frameDuration;
}

// Another frame of the same files, what they held before somebody changed them, or with another gamma.
bool IsOlderStateOf(const MapKey& key, const CachedMapRec& map) {
  MapKey same = key;
  TakeTime(same, map);
  same.imageStamp = map.imageStamp;
  same.matteStamp = map.matteStamp;
  same.gamma = map.gamma;
  return map == same;
}

}  // namespace

bool CachedMapRec::Serves(MapKey wanted) const {
  if (isStill) TakeTime(wanted, *this);
  const bool isRead = depthCode != 0;
  if (isRead && !IsFloatDepth(depthCode)) wanted.hasToneCurve = hasToneCurve;
  return *this == wanted;
}

CachedMapRec* TrtnFindMap(const MapKey& key) {
  CachedMapRec* map = pageDirectory.maps.head;
  while (map && !map->Serves(key)) map = map->next;
  if (map) map->lastUse.Renew();
  return map;
}

CachedMapRec* TrtnNewCachedMap(const MapKey& key) {
  // First, so that the new map can have the pages of the old one.
  FreeMapsIf([&](const CachedMapRec& map) { return !map.lastUse.IsInFrame() && IsOlderStateOf(key, map); });

  auto* map = CacheNew<CachedMapRec>();
  if (!map) {
    ReportOutOfMemory(FourCC("TRTN"), 24, sizeof(CachedMapRec));
    return nullptr;
  }
  static_cast<MapKey&>(*map) = key;
  map->opaque = key.matteFile == PathHash();
  map->lastUse.Renew();
  pageDirectory.maps.AddFirst(map);
  return map;
}

void TrtnFreeCachedMap(CachedMapRec* map) {
  const uint32_t pageCount = map->pageRun ? map->pageRun->pageCount / map->faceCount : 0;
  for (int face = 0; face < CachedMapRec::kMaximumFaces; ++face) {
    PageDesc* pages = map->pages[face];
    for (uint32_t i = 0; pages && i < pageCount; ++i) {
      if (pages[i].frame) CacbDropFrame(pages[i].frame);
    }
    CacheFree(pages);
    CacheFree(map->palettes[face]);
  }
  if (map->pageRun) CacbFreeRun(map->pageRun);
  pageDirectory.maps.Remove(map);
  CacheFree(map);
}

// ---- Lookup ----

static MapKey KeyOf(const MapImageRec& image) {
  // Now, since reading may turn to another file than the one asked for.
  AnioExists(image.imageFile);
  AnioExists(image.matteFile);
  return {.imageFile = AnioPathHash(image.imageFile),
          .matteFile = AnioPathHash(image.matteFile),
          .imageStamp = FileStamp(image.imageFile),
          .matteStamp = FileStamp(image.matteFile),
          .gamma = gammaTables.mapGamma ? frame.sceneGamma : 0,
          .effectCode = image.effectCode,
          .frameNumber = image.frameNumber,
          .frameDuration = frame.duration,
          .faceCount = image.faceCount,
          .hasToneCurve = image.toneCurve != nullptr};
}

bool TrtnFindCachedMap(MapImageRec& image, const MapLayerRec* layer) {
  image.cachedMap = nullptr;
  if (!image.imageFile) return false;
  const MapKey key = KeyOf(image);
  if (const auto converted = layer ? TcnvConvertedKey(*layer, key) : std::nullopt) {
    image.cachedMap = TrtnFindMap(*converted);
  }
  if (!image.cachedMap) image.cachedMap = TrtnFindMap(key);
  if (image.cachedMap) return false;
  image.cachedMap = TrtnNewCachedMap(key);
  return image.cachedMap;
}

// ---- Forgetting ----

void TrtnDropMapsOfFile(const FileSpec* file) {
  if (!file) return;
  const PathHash hash = AnioPathHash(file);
  FreeMapsIf([&](const CachedMapRec& map) { return map.imageFile == hash || map.matteFile == hash; });
}

void TrtnDropUnusedMaps() {
  FreeMapsIf([](const CachedMapRec& map) { return !map.lastUse.IsInRun(); });
}

void TrtnDropPastMaps() {
  FreeMapsIf([](const CachedMapRec& map) { return !map.lastUse.IsInFrame(); });
}

}  // namespace engine
