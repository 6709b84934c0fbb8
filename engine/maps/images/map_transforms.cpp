#include "engine/maps/images/map_transforms.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <numbers>
#include <vector>

#include "common/four_char_code.h"
#include "engine/maps/images/map_storage.h"
#include "engine/maps/map_records.h"
#include "engine/maps/pages/paged_rectangle.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/rounding.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("TCNV");

struct Size {
  int32_t width, height;
};

// Texels of one face, row by row from the top.
using Texels = std::unique_ptr<uint8_t[], decltype(&EngineFree)>;

Texels ReadTexels(const MapImageRec& image, const Rect& rect) {
  return {TcnvReadRect(image, 0, &rect), &EngineFree};
}

// ---- Angular maps ----

// As many texels as the disc in the source has, in units of 16 × 8.
Size TcnvLatLongSize(Size source) {
  const double half = double(source.width) * source.height * std::numbers::pi * 0.25 * 0.5;
  const int32_t units = std::max((TruncateToInt(std::sqrt(float(half))) + 7) / 8, 1);
  return {16 * units, 8 * units};
}

// The disc shows all directions: its centre +z, its edge -z, and between them the distance from the centre is
// the angle from +z. In the target, longitude 0 (+z) is in the middle, and the top row is +y.
bool TcnvAngularToLatLong(const uint8_t* source, Size from, uint8_t* target, Size to, uint32_t texelBytes) {
  std::vector<double> sines(to.width), cosines(to.width);
  for (int32_t column = 0; column < to.width; ++column) {
    const double longitude = (column - to.width / 2) * 2 * std::numbers::pi / to.width;
    sines[column] = std::sin(longitude);
    cosines[column] = std::cos(longitude);
  }
  const auto nearest = [](double position, int32_t size) {
    return std::clamp(TruncateToInt((position + 1) * 0.5 * size + 0.5), 0, size - 1);
  };
  for (int32_t row = 0; row < to.height && CheckHostCallback(); ++row) {
    const double y = std::cos(row * std::numbers::pi / (to.height - 1));
    const double ring = std::sqrt(1 - y * y);
    for (int32_t column = 0; column < to.width; ++column, target += texelBytes) {
      const double x = sines[column] * ring, z = cosines[column] * ring;
      const double radius = std::acos(z) / std::max(std::sqrt(x * x + y * y), 1e-6) / std::numbers::pi;
      const int64_t texel =
          int64_t(nearest(-y * radius, from.height)) * from.width + nearest(x * radius, from.width);
      std::memcpy(target, source + texel * texelBytes, texelBytes);
    }
  }
  return !errors.AbortFlag;
}

bool TcnvConvertAngular(const MapImageRec& source, const MapImageRec& target) {
  const Texels disc = ReadTexels(source, source.imageRect);
  if (!disc) return false;
  const Rect& from = source.imageRect;
  const Rect& to = target.imageRect;
  const uint32_t texelBytes = BytesPerPixel(source.depthCode);
  const uint64_t size = uint64_t(to.width) * to.height * texelBytes;
  const Texels sphere(static_cast<uint8_t*>(EngineAlloc(size)), &EngineFree);
  if (!sphere) {
    ReportOutOfMemory(kTag, 20, size);
    return false;
  }
  return TcnvAngularToLatLong(disc.get(), {from.width, from.height}, sphere.get(), {to.width, to.height},
                              texelBytes) &&
         TcnvWriteRect(target, 0, sphere.get());
}

// ---- Vertical crosses ----

Size CrossFaceSize(Size source) {
  const int32_t side = std::max(std::min(source.height / 4, source.width / 3), 1);
  return {side, side};
}

void TcnvMirrorRows(uint8_t* texels, int32_t side, uint32_t texelBytes) {
  const uint64_t rowBytes = uint64_t(side) * texelBytes;
  for (int32_t row = 0; row < side; ++row, texels += rowBytes) {
    for (int32_t column = 0; column < side / 2; ++column) {
      uint8_t* left = texels + uint64_t(column) * texelBytes;
      std::swap_ranges(left, left + texelBytes, texels + rowBytes - uint64_t(column + 1) * texelBytes);
    }
  }
}

void TcnvFlipRows(uint8_t* texels, int32_t side, uint32_t texelBytes) {
  const uint64_t rowBytes = uint64_t(side) * texelBytes;
  for (int32_t row = 0; row < side / 2; ++row) {
    uint8_t* upper = texels + row * rowBytes;
    std::swap_ranges(upper, upper + rowBytes, texels + (side - 1 - row) * rowBytes);
  }
}

// The cross shows the cube from inside, its faces are seen from outside. Flipped rows do the same as mirrored
// ones and turn the square around as well.
struct CrossSquare {
  int32_t column, row;
  void (*turn)(uint8_t* texels, int32_t side, uint32_t texelBytes);
};
constexpr CrossSquare kCrossSquares[CachedMapRec::kMaximumFaces] = {
    {1, 1, TcnvMirrorRows}, {1, 3, TcnvFlipRows}, {0, 1, TcnvMirrorRows},
    {2, 1, TcnvMirrorRows}, {1, 0, TcnvFlipRows}, {1, 2, TcnvFlipRows},
};

bool TcnvConvertCross(const MapImageRec& source, const MapImageRec& target) {
  const int32_t side = target.imageRect.width;
  for (uint32_t face = 0; face < target.faceCount; ++face) {
    const CrossSquare& square = kCrossSquares[face];
    // An image too small for a cross has squares that lie past its edge.
    const int32_t left = std::min(square.column * side, source.imageRect.width - side);
    const int32_t top = std::min(square.row * side, source.imageRect.height - side);
    Rect rect;
    SetRect(rect, left, top, left + side, top + side);
    const Texels texels = ReadTexels(source, rect);
    if (!texels) return false;
    square.turn(texels.get(), side, BytesPerPixel(source.depthCode));
    if (!TcnvWriteRect(target, face, texels.get())) return false;
  }
  return true;
}

// ---- The converted map ----

AlphaColor* CopyPalette(const AlphaColor* palette) {
  constexpr uint64_t kSize = 256 * sizeof(AlphaColor);
  void* copy = CacheAlloc(kSize);
  if (!copy) {
    ReportOutOfMemory(kTag, 21, kSize);
    return nullptr;
  }
  return static_cast<AlphaColor*>(std::memcpy(copy, palette, kSize));
}

CachedMapRec* NewConvertedMap(const CachedMapRec& source, const MapKey& key, Size size) {
  CachedMapRec* map = TrtnNewCachedMap(key);
  if (!map) return nullptr;
  map->background = source.background;
  map->depthCode = source.depthCode;
  map->opaque = source.opaque;
  map->isStill = source.isStill;
  AllocMapPages(*map, size.width, size.height, 21, kTag);
  for (uint32_t face = 0; source.palettes[0] && face < map->faceCount; ++face) {
    map->palettes[face] = CopyPalette(source.palettes[0]);
  }
  return errors.AbortFlag ? nullptr : map;
}

void TcnvAttachCachedMap(MapImageRec& image, CachedMapRec& map) {
  image.cachedMap = &map;
  std::ranges::copy(map.pages, image.pages);
  std::ranges::copy(map.palettes, image.palettes);
  image.background = map.background;
  image.imageRect = image.cropRect = map.imageRect;
  image.width = float(map.imageRect.width);
  image.height = float(map.imageRect.height);
  image.faceCount = map.faceCount;
  image.depthCode = map.depthCode;
  image.tilesAcross = map.tilesAcross;
  image.matted |= map.opaque;
}

struct Conversion {
  uint32_t faceCount;
  Size (*targetSize)(Size source);
  bool (*convert)(const MapImageRec& source, const MapImageRec& target);
};

const Conversion* ConversionOf(const MapLayerRec& layer) {
  static constexpr Conversion kAngular{1, TcnvLatLongSize, TcnvConvertAngular};
  static constexpr Conversion kCross{6, CrossFaceSize, TcnvConvertCross};
  switch (layer.projection) {
    case kAngularDome:
      return &kAngular;
    case kCrossDome:
      return &kCross;
    default:
      return nullptr;
  }
}

}  // namespace

std::optional<MapKey> TcnvConvertedKey(const MapLayerRec& layer, const MapKey& key) {
  const Conversion* conversion = ConversionOf(layer);
  if (!conversion) return {};
  MapKey converted = key;
  converted.faceCount = conversion->faceCount;
  converted.converted = true;
  return converted;
}

bool TcnvConvertPending(MapLayerRec& layer) {
  if (errors.AbortFlag) return false;
  MapImageRec& image = layer.image;
  const Conversion* conversion = ConversionOf(layer);
  if (!conversion || !image.cachedMap) return true;

  const MapKey key = *TcnvConvertedKey(layer, *image.cachedMap);
  if (CachedMapRec* map = TrtnFindMap(key)) {
    TcnvAttachCachedMap(image, *map);
    return true;
  }
  const MapImageRec source = image;
  const Size size = conversion->targetSize({source.imageRect.width, source.imageRect.height});
  CachedMapRec* map = NewConvertedMap(*source.cachedMap, key, size);
  if (!map) return false;
  TcnvAttachCachedMap(image, *map);
  return conversion->convert(source, image);
}

}  // namespace engine
