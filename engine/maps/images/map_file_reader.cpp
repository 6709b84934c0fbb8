#include <Imath/half.h>

#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/maps/images/map_readers.h"
#include "engine/maps/images/map_storage.h"
#include "engine/media/hdr_images.h"
#include "engine/media/iff_tga_images.h"
#include "engine/media/picture_import.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"

// Maps in foreign formats: a picture is read whole, then stored in the map's pages.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("TRTN");

struct Picture {
  FileSpec* file = nullptr;
  PictureInfo info = {};
  uint8_t* pixels = nullptr;
  double time = 0;  // in a movie, seconds
  RadianceHeader radiance = {};
};

struct PictureReader {
  bool (*open)(Picture&);
  bool (*read)(const Picture&);
};

// ---- Who can read it ----

constexpr PictureReader kExr = {
    [](Picture& p) { return ExrOpenMap(p.file, p.info); },
    [](const Picture& p) { return ExrReadMap(p.file, p.info, p.pixels); },
};
constexpr PictureReader kRadiance = {
    [](Picture& p) { return ReadRadianceHeader(p.file, p.info, p.radiance); },
    [](const Picture& p) { return ReadRadianceRows(p.file, p.info, p.radiance, p.pixels); },
};
constexpr PictureReader kIffTga = {
    [](Picture& p) { return OpenIffTgaMap(p.file, p.info); },
    [](const Picture& p) { return ReadIffTgaMap(p.file, p.info, p.pixels); },
};
constexpr PictureReader kMovie = {
    [](Picture& p) { return QtutMovieInfo(p.file, p.info); },
    [](const Picture& p) { return QtutReadMovieFrame(p.file, p.info, p.time, p.pixels); },
};
constexpr PictureReader kImportedImage = {
    [](Picture& p) { return QtutImageInfo(p.file, p.info); },
    [](const Picture& p) { return QtutReadImage(p.file, p.info, p.pixels); },
};
constexpr PictureReader kPict = {
    [](Picture& p) { return QtutPictInfo(p.file, p.info); },
    [](const Picture& p) { return QtutReadPict(p.file, p.info, p.pixels); },
};

// Null when nobody can, or the run stops.
const PictureReader* FindReader(Picture& picture, bool hasToneCurve) {
  const uint32_t type = AnioGetTypeCode(picture.file);
  const struct {
    bool applies;
    const PictureReader& reader;
  } candidates[] = {
      {hasToneCurve, kExr},
      {hasToneCurve, kRadiance},
      {true, kIffTga},
      {type == FourCC(".MOV"), kMovie},
      {run.choice.importersFirst, kImportedImage},
      {type == FourCC(".PIC") || type == FourCC(".PCT"), kPict},
  };
  for (const auto& [applies, reader] : candidates) {
    if (!applies) continue;
    picture.info = {};
    const bool isOpen = reader.open(picture);
    if (errors.AbortFlag) return nullptr;
    if (isOpen) return &reader;
  }
  return nullptr;
}

// ---- Pixels ----

// Light beyond white in the format that has a place for the alpha of a matte.
void MakeRoomForAlpha(Picture& picture) {
  constexpr float kLargestHalf = 65504;
  PictureInfo info = picture.info;
  info.depthCode = 65;
  auto* pixels = static_cast<uint8_t*>(EngineAlloc(info.Size()));
  if (!pixels) return ReportOutOfMemory(0, 12, info.Size(), picture.file);
  const uint8_t* from = picture.pixels;
  for (uint8_t* to = pixels; to < pixels + info.Size(); to += BytesPerPixel(info.depthCode)) {
    const auto [red, green, blue] = DecodeHdrTexel(from, picture.info.depthCode).color;
    const half channels[] = {std::min(red, kLargestHalf), std::min(green, kLargestHalf),
                             std::min(blue, kLargestHalf), 1};
    std::memcpy(to, channels, sizeof channels);
    from += BytesPerPixel(picture.info.depthCode);
  }
  EngineFree(picture.pixels);
  picture.pixels = pixels;
  picture.info = info;
}

// A matte goes into, and comes from, pixels of four bytes; readers of deeper ones give them when asked to.
void ReadPixels(const PictureReader& reader, Picture& picture, MapPart part) {
  const bool isHdr = IsFloatDepth(picture.info.depthCode);
  if (part != MapPart::image && !isHdr) picture.info.depthCode = 32;
  const uint64_t size = picture.info.Size(), words = (size + 3) / 4;
  picture.pixels = static_cast<uint8_t*>(EngineAlloc(words * 4));
  if (!picture.pixels) return ReportOutOfMemory(0, 12, size, picture.file);
  ClearBuffer(picture.pixels, words);
  if (!reader.read(picture) && !errors.AbortFlag) {
    ReportInternalError(kModule, 23, int32_t(AnioGetTypeCode(picture.file)), picture.file);
  }
  if (errors.AbortFlag) return;
  if (picture.info.depthCode == 32 && !picture.info.hasAlpha) AlphaFromMaxRGB(picture.info, picture.pixels);
  if (part != MapPart::image && isHdr && picture.info.depthCode != 65) MakeRoomForAlpha(picture);
}

void AllocPages(CachedMapRec& map, const PictureInfo& info, MapPart part) {
  map.opaque = part == MapPart::image && !info.hasAlpha;
  map.depthCode = info.depthCode;
  AllocMapPages(map, info.width, info.height, 21);
}

// A picture of another size than the map is cut, or leaves zeros beside it.
void StorePixels(CachedMapRec& map, uint32_t face, const Picture& picture, MapPart part) {
  const uint64_t rowBytes = picture.info.RowBytes();
  const uint64_t mapRowBytes = uint64_t(map.imageRect.width) * BytesPerPixel(picture.info.depthCode);
  const uint8_t* from = picture.pixels;
  int32_t rowsLeft = picture.info.height;
  StoreMapRows(map, face, part, [&](uint8_t* rows, int32_t rowCount) {
    for (; rowCount > 0 && rowsLeft > 0; --rowCount, --rowsLeft) {
      std::memcpy(rows, from, std::min(rowBytes, mapRowBytes));
      from += rowBytes;
      rows += mapRowBytes;
    }
  });
}

}  // namespace

bool TrtnReadMapFile(CachedMapRec& map, FileSpec* file, MapPart part, const ToneCurveRec* toneCurve) {
  Picture source{.file = file};
  const PictureReader* reader = FindReader(source, toneCurve);
  if (errors.AbortFlag) return false;
  if (!reader) return TrtnReadNativeMap(map, file, part);
  if (!source.info.IsValid()) {
    ReportInternalError(kModule, 23, int32_t(AnioGetTypeCode(file)), file);
    return false;
  }
  const int64_t firstFrame = int64_t{map.faceCount} * map.frameNumber;
  Picture picture;
  for (uint32_t face = 0; face < map.faceCount && !errors.AbortFlag; ++face) {
    if (face == 0 || source.info.isMovie) {
      EngineFree(picture.pixels);
      picture = source;
      picture.time = double(firstFrame + face) * map.frameDuration;
      ReadPixels(*reader, picture, part);
    }
    if (face == 0 && part != MapPart::matte && !errors.AbortFlag) AllocPages(map, picture.info, part);
    if (!errors.AbortFlag) StorePixels(map, face, picture, part);
  }
  EngineFree(picture.pixels);
  return !source.info.isMovie;
}

}  // namespace engine
