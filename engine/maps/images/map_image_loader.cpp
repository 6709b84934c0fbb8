#include "engine/maps/images/map_image_loader.h"

#include <cmath>
#include <numbers>

#include "common/four_char_code.h"
#include "engine/maps/images/map_readers.h"
#include "engine/maps/images/map_transforms.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

// Layers and other users of a map get the image that it shows.
namespace engine {

void TrtnCloseMapFiles(MapImageRec& image) {
  AnioFreeFileSpec(image.imageFile);
  AnioFreeFileSpec(image.matteFile);
  image.imageFile = image.matteFile = nullptr;
}

static void DropToneCurve(MapImageRec& image) {
  EngineFree(image.toneCurve);
  image.toneCurve = nullptr;
}

void TrtnFreeLayer(MapLayerRec& layer) {
  TrtnCloseMapFiles(layer.image);
  DropToneCurve(layer.image);
  EngineFree(layer.image.effectData);
  layer.image.effectData = nullptr;
}

// ---- TrtnFillMapImage ----

static bool LoadImageFile(CachedMapRec& map, FileSpec* file, MapPart part, const ToneCurveRec* toneCurve) {
  if (AnioGetTypeCode(file) == FourCC(".IMG")) return TrtnReadNativeMap(map, file, part);
  return TrtnReadMapFile(map, file, part, toneCurve);
}

static void ReadMap(const MapImageRec& image) {
  CachedMapRec& map = *image.cachedMap;
  const MapPart part = image.matteFile ? MapPart::imageWithMatte : MapPart::image;
  map.isStill = LoadImageFile(map, image.imageFile, part, image.toneCurve);
  if (image.matteFile && !errors.AbortFlag) {
    map.isStill &= LoadImageFile(map, image.matteFile, MapPart::matte, nullptr);
  }
}

// A side of the crop that does not lie inside the image gives way to the whole image.
static void FitCrop(MapImageRec& image) {
  const Rect& whole = image.imageRect;
  Rect& crop = image.cropRect;
  if (crop.left < whole.left || crop.right > whole.right || crop.left >= crop.right) {
    crop.left = whole.left, crop.right = whole.right, crop.width = whole.width;
  }
  if (crop.top < whole.top || crop.bottom > whole.bottom || crop.top >= crop.bottom) {
    crop.top = whole.top, crop.bottom = whole.bottom, crop.height = whole.height;
  }
  image.width = float(crop.width);
  image.height = float(crop.height);
}

bool TrtnFillMapImage(MapImageRec& image) {
  if (!image.cachedMap) return false;
  const CachedMapRec& map = *image.cachedMap;
  const bool isNew = !map.pageRun;
  if (isNew) ReadMap(image);
  TrtnCloseMapFiles(image);

  image.imageRect = map.imageRect;
  for (uint32_t face = 0; face < image.faceCount; ++face) {
    image.pages[face] = map.pages[face];
    image.palettes[face] = map.palettes[face];
  }
  image.background = map.background;
  image.depthCode = map.depthCode;
  image.tilesAcross = map.tilesAcross;
  image.matted = image.matted || map.opaque;
  FitCrop(image);
  return isNew;
}

// ---- TrtnLoadLayerImage ----

bool TrtnLoadLayerImage(MapLayerRec& layer) {
  if (layer.flags & kLayerDropped) return false;
  MapImageRec& image = layer.image;
  const bool isNew = TrtnFillMapImage(image);
  if (image.cachedMap) {
    if (!TcnvConvertPending(layer)) return false;
  } else if (layer.videoSource == 0) {
    constexpr int32_t kNoCachedMap = -213;
    ReportInternalError(FourCC("TRTN"), 23, kNoCachedMap);
    return false;
  }
  if (!IsFloatDepth(image.depthCode)) DropToneCurve(image);
  layer.scale.x *= image.width;
  layer.offset.x *= image.width;
  layer.scale.y *= image.height;
  layer.offset.y *= image.height;
  layer.seamHalfPeriod = std::abs(layer.scale.x) * std::numbers::pi_v<float>;
  layer.seamPeriod = 2 * layer.seamHalfPeriod;
  return isNew;
}

}  // namespace engine
