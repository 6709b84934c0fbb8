#include "engine/frame/map_preparation.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/maps/map_loading.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/shading/sample_neighbors.h"
#include "engine/shading/shadow_buffers.h"

namespace engine {

constexpr uint32_t kTag = FourCC("RFRM");

// Calls visit(layer) for every map of a group or a light that the frame uses.
template <class Visit>
static void ForEachLayer(Visit visit) {
  for (const LightRec* light = lights.firstMap; light; light = light->nextMap) {
    visit(*light->map);
  }
  for (const GroupRec* group = groups.first; group; group = group->next) {
    for (MapListEntry* entry = group->maps; entry; entry = entry->next) {
      visit(static_cast<MapLayerRec&>(*entry));
    }
  }
}

template <class Visit>
static void ForEachShadowBuffer(Visit visit) {
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (light->shadow) visit(*light->shadow);
  }
}

// ---- Counting ----

// From the layer's axes to the object's, and on to the camera's: bump maps tilt normals along them.
static void MakeFrames(MapLayerRec& layer, const GroupRec& group) {
  const Matrix4d fromLayer = MatrixInvert4d(MatrixPart<Matrix4d>(layer.transform));
  layer.inverseFrame = MatrixPart<Matrix3f>(fromLayer);
  Orthonormalize3f(layer.inverseFrame);
  layer.objectFrame = MatrixPart<Matrix3f>(MatrixProduct(fromLayer, group.transform));
  Orthonormalize3f(layer.objectFrame);
  layer.groupRotation = MatrixPart<Matrix3f>(group.transform);
}

struct MapCounts {
  uint32_t interpolants = 0;
  uint32_t neighborVectors = 0;
};

// Textures come first, so that reflections see the normals that they have bent.
static MapCounts OrderMaps(GroupRec& group) {
  constexpr uint32_t kTangentFrame = 9;
  MapCounts counts;
  MapListEntry *textures = nullptr, *reflections = nullptr;
  MapListEntry **textureEnd = &textures, **reflectionEnd = &reflections;
  bool wantsNormals = RaysNeedNeighbors(group);
  for (MapListEntry* entry = group.maps; entry; entry = entry->next) {
    auto& layer = static_cast<MapLayerRec&>(*entry);
    const bool isTexture = entry->kind == MapListEntry::kTextureMap;
    MapListEntry**& end = isTexture ? textureEnd : reflectionEnd;
    *end = entry;
    end = &entry->next;
    if (layer.flags & kLayerDropped) continue;
    ++counts.neighborVectors;
    if (isTexture) {
      MakeFrames(layer, group);
      counts.interpolants += 3 + (layer.flags & kLayerBumps ? kTangentFrame : 0);
      ++frame.counters.textures;
    } else {
      wantsNormals |= (layer.flags & kLayerNeighbors) != 0;
      ++frame.counters.reflections;
    }
  }
  *textureEnd = reflections;
  *reflectionEnd = nullptr;
  group.maps = textures;
  counts.neighborVectors += wantsNormals;
  return counts;
}

static void AllocSampleTables(const MapCounts& counts) {
  constexpr uint32_t kAlways = 3 + 4 + 3;  // normal, vertex colour, position in the previous frame
  const uint32_t lightMaps = frame.counters.projectedMaps;
  const uint64_t size = (kAlways + 3 * lightMaps + counts.interpolants) * sizeof(FacetInterpolant);
  sampleTables.interpolants = static_cast<FacetInterpolant*>(EngineAlloc(size));
  if (!sampleTables.interpolants) return ReportOutOfMemory(kTag, 3, int64_t(size));

  const uint32_t vectors = lightMaps + counts.neighborVectors;
  if (vectors == 0) return;
  constexpr uint32_t kAlignment = alignof(NeighborCell);
  sampleTables.cellSize =
      uint32_t(sizeof(NeighborCell) + vectors * sizeof(Vec3) + kAlignment - 1) & ~(kAlignment - 1);
  const FrameSettings& settings = frame.settings;
  const uint64_t cellCount = uint64_t(settings.sampleRect.width + settings.samplesPerSide);
  const uint64_t cellBytes = cellCount * sampleTables.cellSize;
  sampleTables.cells = static_cast<uint8_t*>(EngineAlloc(cellBytes));
  if (!sampleTables.cells) return ReportOutOfMemory(kTag, 2, int64_t(cellBytes));
  std::fill_n(sampleTables.cells, cellBytes, uint8_t(0));
}

void RfrmCountMaps() {
  MapCounts most;
  for (GroupRec* group = groups.first; group; group = group->next) {
    const MapCounts counts = OrderMaps(*group);
    most.interpolants = std::max(most.interpolants, counts.interpolants);
    most.neighborVectors = std::max(most.neighborVectors, counts.neighborVectors);
  }
  AllocSampleTables(most);
}

// ---- Loading ----

void RfrmPrepareMaps() {
  uint32_t newMaps = 0;
  ForEachLayer([&](MapLayerRec& layer) {
    if (!(layer.flags & kLayerDropped)) newMaps += TrtnFindCachedMap(layer.image, &layer);
  });
  ForEachShadowBuffer([&](ShadowSettingsRec& shadow) { newMaps += ShdoFindShadowBuffer(shadow); });
  BeginMapProgress(newMaps);
  CacbSetFrameBudget();
  ForEachLayer([](MapLayerRec& layer) {
    if (CheckHostCallback() && TrtnLoadLayerImage(layer)) CountMapDone();
  });
  ForEachShadowBuffer([](ShadowSettingsRec& shadow) {
    if (CheckHostCallback() && ShdoAttachShadowBuffer(shadow)) CountMapDone();
  });
  EndMapProgress();
}

void RfrmReleaseMaps() {
  ForEachLayer(TrtnFreeLayer);
  ForEachShadowBuffer(ShdoCloseShadowFile);
}

}  // namespace engine
