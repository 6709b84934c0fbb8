#include "engine/frame/map_preparation.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/depth_blocks.h"
#include "engine/lighting/shadow_buffers/shadow_buffers.h"
#include "engine/lighting/sky/sky.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/maps/images/map_image_loader.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/shading/band_record.h"
#include "engine/shading/map_vectors.h"
#include "engine/shading/map_walk.h"

namespace engine {

constexpr uint32_t kTag = FourCC("RFRM");

// Around the scene, before lights and on the groups.
template <class Visit>
static void ForEachMapList(Visit visit) {
  for (GroupRec* stack : {sky.background, sky.foreground, surroundings.illumination, surroundings.refraction,
                          surroundings.reflection}) {
    if (stack) visit(*stack);
  }
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (light->gel) visit(*light->gel);
  }
  for (GroupRec* group = groups.first; group; group = group->next) visit(*group);
}

// Calls onLayer(layer) for every map that the frame uses, and onShader(group, shader).
template <class OnLayer, class OnShader>
static void ForEachMap(OnLayer onLayer, OnShader onShader) {
  for (const LightRec* light = lights.firstMap; light; light = light->nextMap) {
    onLayer(*light->map);
  }
  ForEachMapList([&](GroupRec& group) {
    for (MapListEntry* entry = group.maps; entry; entry = entry->next) {
      if (entry->kind == MapListEntry::kShader) {
        onShader(group, static_cast<ShaderRec&>(*entry));
      } else if (entry->kind == MapListEntry::kTextureMap || entry->kind == MapListEntry::kReflectionMap) {
        onLayer(static_cast<MapLayerRec&>(*entry));
      }
    }
  });
}

template <class Visit>
static void ForEachShadowBuffer(Visit visit) {
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (light->shadow) visit(*light->shadow);
  }
}

static bool IsCutInTheAir(const LightRec& light) {
  const auto isCut = [](const LightVolumeRec* volume) { return volume && volume->flags & kVolumeShadows; };
  return isCut(light.glow) || isCut(light.volume);
}

static void PrepareShadowsInTheAir() {
  for (const LightRec* light = lights.firstOfAll; light && CheckHostCallback(); light = light->nextOfAll) {
    if (IsCutInTheAir(*light)) light->shadow->blocks = DepthBlocks::Of(*light->shadow);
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

// Textures come first, so that reflections see the normals that they have bent, and last the shaders that
// make the sample's light.
enum MapTurn { kOnSurface, kReflected, kLit, kMapTurns };
static MapTurn TurnOf(MapListEntry& entry) {
  if (entry.kind != MapListEntry::kShader) {
    return entry.kind == MapListEntry::kReflectionMap ? kReflected : kOnSurface;
  }
  const auto& shader = static_cast<ShaderRec&>(entry);
  if (shader.call.needFlags & kShaderTakesLighting) return kLit;
  return IsMirrored(shader) ? kReflected : kOnSurface;
}

static void OrderMaps(GroupRec& group) {
  struct {
    MapListEntry *first = nullptr, *last = nullptr;
  } turns[kMapTurns];
  for (MapListEntry* entry = group.maps; entry; entry = entry->next) {
    auto& [first, last] = turns[TurnOf(*entry)];
    (last ? last->next : first) = entry;
    last = entry;
  }
  MapListEntry** end = &group.maps;
  for (const auto& [first, last] : turns) {
    if (!first) continue;
    *end = first;
    end = &last->next;
  }
  *end = nullptr;
}

// How much a facet and its samples note down about maps, at most.
struct MapCounts {
  uint32_t vectors = 0;
  uint32_t keptPlaces = 0;

  void Add(MapVectors added, bool keepsPlace) {
    vectors += added;
    keptPlaces += keepsPlace;
  }
};

static MapCounts CountLightMaps() {
  MapCounts counts;
  for (const LightRec* light = lights.firstMap; light; light = light->nextMap) {
    counts.Add(MostVectorsOf(*light->map), KeepsPlace(*light->map, true));
  }
  return counts;
}

class CountingWalk {
 public:
  CountingWalk(const GroupRec& group, const MapCounts& lightMaps) : counts(lightMaps), group(group) {}

  void Texture(MapLayerRec& layer) {
    if (layer.flags & kLayerDropped) return;
    MakeFrames(layer, group);
    counts.Add(MostVectorsOf(layer), KeepsPlace(layer, true));
    ++frame.counters.textures;
  }
  void Reflection(const MapLayerRec& layer) {
    if (layer.flags & kLayerDropped) return;
    counts.Add(kNoVectors, KeepsPlace(layer, true));
    ++frame.counters.reflections;
  }
  void Gradients() {}
  void Finish() {}
  void Shader(const ShaderRec& shader) { counts.Add(VectorsOf(group, shader), KeepsPlace(shader, true)); }

  MapCounts counts;

 private:
  const GroupRec& group;
};

void RfrmAllocNeighborCells() {
  EngineFree(sampleTables.cells);
  const FrameSettings& settings = frame.settings;
  const uint64_t cellCount = uint64_t(settings.raster.sampleRect.width + settings.raster.samplesPerSide);
  const uint64_t cellBytes = cellCount * sampleTables.cellSize;
  sampleTables.cells = static_cast<uint8_t*>(EngineAlloc(cellBytes));
  if (!sampleTables.cells) return ReportOutOfMemory(kTag, 2, int64_t(cellBytes));
  std::fill_n(sampleTables.cells, cellBytes, uint8_t(0));
}

static void AllocSampleTables(const MapCounts& counts) {
  constexpr uint32_t kAlways = 3 + 4 + 3;  // normal, vertex colour, position in the previous frame
  const uint64_t size = (kAlways + kVectorInterpolants * counts.vectors) * sizeof(FacetInterpolant);
  sampleTables.interpolants = static_cast<FacetInterpolant*>(EngineAlloc(size));
  if (!sampleTables.interpolants) return ReportOutOfMemory(kTag, 3, int64_t(size));

  constexpr uint32_t kAlignment = alignof(NeighborCell);
  sampleTables.cellSize =
      uint32_t(sizeof(NeighborCell) + counts.keptPlaces * sizeof(Vec3) + kAlignment - 1) & ~(kAlignment - 1);
  RfrmAllocNeighborCells();
}

void RfrmCountMaps() {
  const MapCounts lightMaps = CountLightMaps();
  MapCounts most;
  for (GroupRec* group = groups.first; group; group = group->next) {
    OrderMaps(*group);
    CountingWalk walk(*group, lightMaps);
    WalkMaps(*group, walk);
    most.vectors = std::max(most.vectors, walk.counts.vectors);
    most.keptPlaces = std::max(most.keptPlaces, walk.counts.keptPlaces);
  }
  AllocSampleTables(most);
}

// ---- Loading ----

void RfrmPrepareMaps() {
  uint32_t newMaps = 0;
  ForEachMap(
      [&](MapLayerRec& layer) {
        if (!(layer.flags & kLayerDropped)) newMaps += TrtnFindCachedMap(layer.image, &layer);
      },
      [&](GroupRec&, ShaderRec&) { ++newMaps; });
  ForEachShadowBuffer([&](ShadowSettingsRec& shadow) { newMaps += ShdoFindShadowBuffer(shadow); });
  BeginMapProgress(newMaps);
  CacbSetFrameBudget();
  ForEachMap(
      [](MapLayerRec& layer) {
        if (CheckHostCallback() && TrtnLoadLayerImage(layer)) CountMapDone();
      },
      [](GroupRec& group, ShaderRec& shader) {
        if (!CheckHostCallback()) return;
        ScalInitializeShader(group, shader);
        CountMapDone();
      });
  ForEachShadowBuffer([](ShadowSettingsRec& shadow) {
    if (CheckHostCallback() && ShdoAttachShadowBuffer(shadow)) CountMapDone();
  });
  PrepareShadowsInTheAir();
  CacbFitFrameBudget();
  EndMapProgress();
}

void RfrmReleaseMaps() {
  ForEachMap(TrtnFreeLayer, [](GroupRec&, ShaderRec& shader) { ScalFinishShader(shader); });
  ForEachShadowBuffer(ShdoCloseShadowFile);
}

}  // namespace engine
