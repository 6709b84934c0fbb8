#include <algorithm>
#include <cstring>
#include <vector>

#include "common/four_char_code.h"
#include "engine/maps/images/map_readers.h"
#include "engine/maps/images/map_storage.h"
#include "engine/maps/images/native_frame.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/map_progress.h"

// Maps in the engine's own image format, which are read row by row. An animation serves the faces of a cube
// with one frame each.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("TRTN");
constexpr int64_t kFirstFrame = 6;  // behind the file's version and its number of frames

// ---- Headers ----

void CheckIndexes(const ImageInfoRec& info, FileSpec* file) {
  const HeaderCheck checks[] = {
      {info.alphaBits == 0, 12, info.alphaBits},
      {info.colorKind == 1, 13, info.colorKind},
      {info.paletteCount == 1 << info.depth, 14, info.paletteCount},
  };
  ReportUnsound(file, kModule, checks);
}

void CheckColors(const ImageInfoRec& info, FileSpec* file) {
  const HeaderCheck checks[] = {
      {info.alphaBits == 0 || (info.alphaBits == 8 && info.depth == 24), 15, info.alphaBits},
      {info.colorKind == 0, 16, info.colorKind},
  };
  ReportUnsound(file, kModule, checks);
}

void CheckHeader(const NativeFrame& picture, FileSpec* file) {
  const ImageInfoRec& info = picture.info;
  const HeaderCheck checks[] = {
      {info.runLengthCoded <= 1, 11, info.runLengthCoded},
      {picture.width > 0 && picture.height > 0, 23, picture.width},
  };
  ReportUnsound(file, kModule, checks);
  switch (info.depth) {
    case 1:
    case 2:
    case 4:
    case 8:
      return CheckIndexes(info, file);
    case 16:
    case 24:
      return CheckColors(info, file);
    default:
      return ReportInternalError(kModule, 17, info.depth, file);
  }
}

void TrtnSkipNativeFrames(int64_t count, FileSpec* file) {
  for (; count > 0 && !errors.AbortFlag; --count) BfioSeek(file, ReadNativeFrame(file).end);
}

// ---- The map ----

ColorARGB WithBrightestAsAlpha(ColorARGB color) {
  color.alpha = std::max(std::max(color.red, color.green), color.blue);
  return color;
}

AlphaColor DecodeOpaque(ColorARGB opaque) {
  const ColorARGB color = WithBrightestAsAlpha(opaque);
  const float(&decode)[256] = gammaTables.mapDecode;
  return {decode[color.alpha], {decode[color.red], decode[color.green], decode[color.blue]}};
}

void AllocMap(CachedMapRec& map, const NativeFrame& picture, MapPart part) {
  map.background = DecodeOpaque(picture.Background());
  map.opaque = part == MapPart::image && picture.BitsPerPixel() <= 24;
  map.depthCode = part == MapPart::image && picture.IsIndexed() ? 8 : 32;
  AllocMapPages(map, picture.width, picture.height, 18);
}

// For the indexes of one face.
void SetPalette(AlphaColor*& palette, const NativeFrame& picture) {
  constexpr uint64_t kSize = sizeof(AlphaColor) * std::size(decltype(picture.palette){});
  palette = static_cast<AlphaColor*>(CacheAlloc(kSize));
  if (!palette) return ReportOutOfMemory(kModule, 19, kSize);
  std::ranges::transform(picture.palette, palette, DecodeOpaque);
}

// ---- Rows ----

void TrtnConvertIndexedToIndex(FileSpec* file, const NativeFrame& picture, uint32_t* row) {
  ReadNativeIndexes(file, picture, row);
  auto* indexes = reinterpret_cast<uint8_t*>(row);
  for (int32_t i = 0; i < picture.width; ++i) indexes[i] = uint8_t(row[i]);
}

void TrtnConvertColorRow(FileSpec* file, const NativeFrame& picture, uint32_t* row) {
  ReadNativeRow(file, picture, false, row);
  if (picture.info.alphaBits > 0) return;
  std::transform(row, row + picture.width, row,
                 [](uint32_t word) { return WordOfColor(WithBrightestAsAlpha(ColorOfWord(word))); });
}

// A row that is wider than the map loses its end.
void StoreFrame(CachedMapRec& map, uint32_t face, FileSpec* file, const NativeFrame& picture, MapPart part) {
  const int64_t texelBytes = map.depthCode == 8 ? 1 : 4;
  const int64_t rowBytes = map.imageRect.width * texelBytes;
  const int64_t keptBytes = std::min(picture.width * texelBytes, rowBytes);
  std::vector<uint32_t> row(picture.width);
  int32_t rowsDone = 0;
  StoreMapRows(map, face, part, [&](uint8_t* rows, int32_t rowCount) {
    for (; rowCount > 0 && rowsDone < picture.height; --rowCount, rows += rowBytes) {
      const auto convert = map.depthCode == 8 ? TrtnConvertIndexedToIndex : TrtnConvertColorRow;
      convert(file, picture, row.data());
      std::memcpy(rows, row.data(), keptBytes);
      if (!RfrmMapProgress(double(++rowsDone) / picture.height)) return;
    }
  });
}

// ---- TrtnReadNativeMap ----

void ReadFace(CachedMapRec& map, uint32_t face, FileSpec* file, const NativeFrame& picture, MapPart part) {
  CheckHeader(picture, file);
  if (errors.AbortFlag) return;
  if (part != MapPart::matte) {
    if (face == 0) AllocMap(map, picture, part);
    if (map.depthCode == 8 && !picture.IsIndexed())
      ReportInternalError(kModule, 17, picture.info.depth, file);
    if (map.depthCode == 8 && !errors.AbortFlag) SetPalette(map.palettes[face], picture);
  }
  if (!errors.AbortFlag) StoreFrame(map, face, file, picture, part);
}

bool ReadFaces(CachedMapRec& map, FileSpec* file, MapPart part) {
  const uint32_t frameCount = ReadFrameCount(file, kModule, 9);
  if (errors.AbortFlag) return false;
  int64_t frameNumber = int64_t{map.faceCount} * map.frameNumber % frameCount;
  if (frameNumber < 0) frameNumber += frameCount;
  TrtnSkipNativeFrames(frameNumber, file);
  for (uint32_t face = 0; face < map.faceCount && !errors.AbortFlag; ++face) {
    const NativeFrame picture = ReadNativeFrame(file);
    ReadFace(map, face, file, picture, part);
    const bool wasLast = ++frameNumber == frameCount;
    if (wasLast) frameNumber = 0;
    BfioSeek(file, wasLast ? kFirstFrame : picture.end);
  }
  return frameCount == 1;
}

}  // namespace

bool TrtnReadNativeMap(CachedMapRec& map, FileSpec* file, MapPart part) {
  if (!BfioOpenRead(file)) return false;
  const bool isStill = ReadFaces(map, file, part);
  BfioCloseRead(file);
  return isStill;
}

}  // namespace engine
