#include "engine/lighting/light_map.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/maps/map_channels.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/control_fields.h"

namespace engine {
namespace {

// Without the extended part the map colours the light itself. With it the map changes the surfaces instead,
// as a map of their own would.
struct StoredLightMap {
  uint32_t file = 0;
  int32_t frameNumber = 0;
  Rect16 crop;
  float offsetX = 0, offsetY = 0, scaleX = 1, scaleY = 1;  // of the crop's size
  uint32_t target = kTargetLight;
  float amount = 1, clipThreshold = 0;
  float filterSize = 1;
  uint8_t options = 0, wrapX = 0, wrapY = 0, sampleCount = 0;
};
enum Option : uint8_t { kNeighbors = 1, kSmoothClip = 2, kInvertAlpha = 4, kInvertColor = 8 };

StoredLightMap ReadStored(bool isExtended) {
  StoredLightMap map;
  ReadFields(map.file, map.frameNumber, map.crop, map.offsetX, map.offsetY, map.scaleX, map.scaleY);
  if (isExtended) ReadFields(map.target, map.amount, map.clipThreshold);
  ReadFields(map.filterSize, map.options, map.wrapX, map.wrapY, map.sampleCount);
  return map;
}

void SetImage(MapImageRec& image, const StoredLightMap& map) {
  image.cropRect = image.imageRect = RectFromRect16(map.crop);
  image.frameNumber = map.frameNumber;
  image.wrapX = MapWrap(std::min<uint8_t>(map.wrapX, uint8_t(MapWrap::mirror)));
  image.wrapY = MapWrap(std::min<uint8_t>(map.wrapY, uint8_t(MapWrap::mirror)));
  image.matted = !(map.target & (kTargetAlphaSource | kTargetAlphaWeighted));
  image.smoothClip = map.options & kSmoothClip;
  image.invertAlpha = map.options & kInvertAlpha;
  image.invertColor = map.options & kInvertColor;
  image.invertAny = image.invertAlpha || image.invertColor;
  SetFilterSamples(image, map.sampleCount);
}

}  // namespace

void ReadLightMap(LightRec& light) {
  const StoredLightMap map = ReadStored(light.flags & kLightExtendedMap);
  if (errors.AbortFlag || light.flags2 & kLightAmbient) return;
  auto* layer = EngineNew<MapLayerRec>();
  if (!layer) return ReportOutOfMemory(FourCC("CTRL"), 3, sizeof(MapLayerRec));
  light.map = layer;
  AnioResolveReference(control.file, map.file, &layer->image.imageFile);
  SetImage(layer->image, map);

  if (map.options & kNeighbors) layer->flags |= kLayerNeighbors;
  layer->target = map.target;
  layer->channels = light.mapChannels = MapChannelFlags(map.target);
  layer->transform = MatrixPart<Matrix4f>(MatrixInvert4d(light.transform));
  layer->projection = light.flags & kLightParallel ? kPlanar : kPerspective;
  layer->offset = {map.offsetX, map.offsetY, 0};
  layer->scale = {map.scaleX, map.scaleY, 1};
  layer->filterSize = layer->minimumFootprint = map.filterSize;
  layer->baseAmount = map.amount;
  layer->clipThreshold = map.clipThreshold;
}

void AddToLightMaps(LightRec& light) {
  LightRec** end = &lights.firstMap;
  while (*end) end = &(*end)->nextMap;
  *end = &light;
  light.mapSlot = frame.counters.projectedMaps++;
}

}  // namespace engine
