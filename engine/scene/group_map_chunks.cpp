#include "engine/scene/group_map_chunks.h"

#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/chunk_readers.h"
#include "engine/scene/scene_services.h"
#include "engine/scene/sized_records.h"

// Maps and shaders: a record, and chunks that change what it leaves open.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("GRPR");
constexpr uint16_t kNoMap = 1;  // of MapRec::flags

// ---- Maps ----

struct MapChunks {
  MapRec map = {};
  MapOptionRec options = {};
  AttributeRec attributes = AttributeRec::OfTexture();
};

// A record that is cut short leaves the map at its defaults.
void ReadCompactMap(MapRec& map) {
  constexpr int32_t kWholeSize = 256;
  CompactMapRec stored;
  if (GrprReadSizedRecord(stored) < kWholeSize) return;
  map.flags = stored.flags;
  map.target = stored.target;
  map.projection = stored.projection;
  map.transform = stored.transform;
  map.crop = stored.crop;
  map.offset = stored.offset;
  map.scale = stored.scale;
  map.amount = stored.amount;
  map.fileReference = stored.fileReference;
  map.filterSize = stored.filterSize;
  map.sampleCount = stored.sampleCount;
}

void GrprReadMapRecord(MapChunks& chunks, bool compact) {
  MapRec& map = chunks.map;
  if (compact) {
    ReadCompactMap(map);
  } else {
    GrprReadSizedRecord(map);
  }
  map.fileName = map.folderName = {};
  map.frameNumber = frame.number;
  if (map.target == 0) {
    map.flags |= kNoMap;
  } else if (map.crop.left >= map.crop.right || map.crop.top >= map.crop.bottom) {
    map.crop = {};
  }
}

void ReadBlend(MapChunks& chunks) { chunks.options.blend = int32_t(BfioReadLong(control.file)); }

void ReadToneCurveChunk(MapChunks& chunks) {
  chunks.options.toneCurve = sceneServices.readToneCurve();
  if (!chunks.options.toneCurve) ReportOutOfMemory(kModule, 6, 0);
}

void ReadFrameNumber(MapChunks& chunks) { chunks.map.frameNumber = int32_t(BfioReadLong(control.file)); }
void ReadOpacity(MapChunks& chunks) { chunks.options.opacity = BfioReadFloat(control.file); }

void ReadTextureAttributes(MapChunks& chunks) {
  chunks.attributes = AttributeRec();
  GrprReadSizedRecord(chunks.attributes);
}

void ReadEffect(MapChunks& chunks) {
  chunks.options.effectCode = BfioReadLong(control.file);
  chunks.options.effectData = GrprReadDataBlock(kModule, 6).bytes;
}

// ---- Shaders ----

struct ShaderChunks {
  ShaderHeaderRec header;
  uint8_t* parameterBlocks = nullptr;
  Vec3 boxFade;
  uint32_t blend = 0;
};

// The total size, the number of blocks, and each with its id and its length: in memory as in the file, but
// with numbers in the machine's own order.
uint8_t* ReadBlockList() {
  constexpr uint32_t kHead = 2 * sizeof(uint32_t);
  const auto total = int32_t(BfioReadLong(control.file));
  const int64_t fileLeft = BfioGetLength(control.file) - BfioTell(control.file);
  if (total < int32_t(kHead) || total - 4 > fileLeft) return nullptr;
  auto* list = static_cast<uint8_t*>(EngineAlloc(uint64_t(total)));
  if (!list) return nullptr;

  const uint32_t count = BfioReadLong(control.file);
  const uint32_t head[2] = {uint32_t(total), count};
  std::memcpy(list, head, kHead);
  uint32_t left = uint32_t(total) - kHead;
  uint8_t* block = list + kHead;
  for (uint32_t i = 0; i < count && !errors.AbortFlag; ++i) {
    const uint32_t id = BfioReadLong(control.file), length = BfioReadLong(control.file);
    if (left < kHead || length > left - kHead) {
      EngineFree(list);
      return nullptr;
    }
    const uint32_t blockHead[2] = {id, length};
    std::memcpy(block, blockHead, kHead);
    BfioReadBlock(control.file, block + kHead, length);
    block += kHead + length;
    left -= kHead + length;
  }
  return list;
}

}  // namespace

// ---- GrprReadTextureMap ----

static ShortName Shorten(const PString& text) {
  ShortName name;
  name.length = std::min<uint8_t>(text.length, sizeof name.text);
  std::memcpy(name.text, text.text, name.length);
  return name;
}

// Plug-ins are shown the file that the map really comes from.
static void KeepTextureMap(GroupSettingsRec& settings, int index, const MapChunks& chunks) {
  MapRec& map = settings.textureMap[index];
  map = chunks.map;
  settings.textureAttributes[index] = chunks.attributes;
  settings.textureOptions[index] = chunks.options;
  FileSpec* file;
  if (map.flags & kNoMap || !AnioResolveReference(control.file, map.fileReference, &file)) return;
  map.fileName = Shorten(AnioGetFileName(file));
  map.folderName = Shorten(AnioGetFolderName(file));
  AnioFreeFileSpec(file);
}

void GrprReadTextureMap(GroupRec* group, bool compact, int number) {
  static constexpr ChunkReader<MapChunks> kChunks[] = {
      {FourCC("ABLD"), ReadBlend},
      {FourCC("HDRI"), ReadToneCurveChunk},
      {FourCC("TATR"), ReadTextureAttributes},
      {FourCC("TFRM"), ReadFrameNumber},
      {FourCC("TOPA"), ReadOpacity},
      {FourCC("TPFX"), ReadEffect},
      {FourCC("DSEA"), [](MapChunks& c) { c.options.midLevel = BfioReadFloat(control.file); }},
      {FourCC("TALP"), [](MapChunks& c) { c.options.matteReference = int32_t(BfioReadLong(control.file)); }},
      {FourCC("TCLP"), [](MapChunks& c) { c.options.clipThreshold = BfioReadFloat(control.file); }},
      {FourCC("TDIS"), [](MapChunks& c) { c.options.displacementScale = BfioReadFloat(control.file); }},
      {FourCC("TFAL"),
       [](MapChunks& c) {
         for (float& extent : c.options.fadeExtents) extent = BfioReadFloat(control.file);
       }},
  };
  MapChunks chunks;
  GrprReadMapRecord(chunks, compact);
  while (ReadNextChunk(kChunks, chunks)) {
  }
  if (errors.AbortFlag) return;
  sceneServices.readMapLayer(group, chunks.map, chunks.options, &chunks.attributes, nullptr);
  if (group->settings && number <= 2) KeepTextureMap(*group->settings, number - 1, chunks);
}

void GrprReadReflectionMap(GroupRec* group, bool compact, int number) {
  static constexpr ChunkReader<MapChunks> kChunks[] = {
      {FourCC("ABLD"), ReadBlend},
      {FourCC("HDRI"), ReadToneCurveChunk},
      {FourCC("RFRM"), ReadFrameNumber},
      {FourCC("ROPA"), ReadOpacity},
  };
  MapChunks chunks;
  GrprReadMapRecord(chunks, compact);
  while (ReadNextChunk(kChunks, chunks)) {
  }
  if (errors.AbortFlag) return;
  if (chunks.map.filterSize < 0) {
    group->featureFlags &= ~kFeatureReflectsRays2;
    chunks.map.filterSize = -chunks.map.filterSize;
  }
  if (group->renderingLevel != kWireframe) {
    sceneServices.readMapLayer(group, chunks.map, chunks.options, nullptr, nullptr);
  }
  if (group->settings && number == 1) {
    group->settings->reflectionMap = chunks.map;
    group->settings->reflectionOptions = chunks.options;
  }
}

void GrprReadShader(GroupRec* group) {
  static constexpr ChunkReader<ShaderChunks> kChunks[] = {
      {FourCC("ABLD"), [](ShaderChunks& c) { c.blend = BfioReadLong(control.file); }},
      {FourCC("SFAL"), [](ShaderChunks& c) { c.boxFade = ReadFloat3(control.file); }},
      {FourCC("SHA2"),
       [](ShaderChunks& c) {
         EngineFree(c.parameterBlocks);
         c.parameterBlocks = ReadBlockList();
         if (!c.parameterBlocks) ReportOutOfMemory(kModule, 7, 0);
       }},
  };
  ShaderChunks chunks;
  GrprReadSizedRecord(chunks.header);
  const ShaderHeaderRec& header = chunks.header;
  if (!header.parameters && header.parameterSize > 0)
    return ReportOutOfMemory(kModule, 7, header.parameterSize);
  while (ReadNextChunk(kChunks, chunks)) {
  }
  if (errors.AbortFlag) return;
  sceneServices.createShader(group, chunks.header, chunks.parameterBlocks, chunks.boxFade, chunks.blend);
}

}  // namespace engine
