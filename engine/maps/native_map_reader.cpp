#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/maps/map_readers.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/run_coding.h"
#include "engine/scene/record_codecs.h"

// Maps in the engine's own image format, which are read row by row. An animation serves the faces of a cube
// with one frame each.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("TRTN");
constexpr int64_t kFirstFrame = 6;  // behind the file's version and its number of frames
constexpr int64_t kColorSize = 3;   // of an entry in the file

struct NativeFrame {
  ImageInfoRec info;
  int64_t end = 0;  // in the file
  int32_t width = 0, height = 0;
  ColorARGB palette[256] = {};

  int32_t BitsPerTexel() const { return info.depth + info.alphaBits; }
  bool IsIndexed() const { return info.depth <= 8; }
};

// ---- Headers ----

ColorARGB WithBrightestAsAlpha(ColorARGB color) {
  color.alpha = std::max({color.red, color.green, color.blue});
  return color;
}

struct HeaderCheck {
  bool isSound;
  int32_t errorNumber, value;
};

void CheckAll(std::initializer_list<HeaderCheck> checks, const FileSpec* file) {
  for (const HeaderCheck& check : checks) {
    if (!check.isSound) ReportInternalError(kModule, check.errorNumber, check.value, file);
  }
}

void CheckHeader(const NativeFrame& frame, const FileSpec* file) {
  const ImageInfoRec& info = frame.info;
  const bool hasTexels = frame.width > 0 && frame.height > 0;
  CheckAll({{info.runLengthCoded <= 1, 11, info.runLengthCoded}, {hasTexels, 23, frame.width}}, file);
  switch (info.depth) {
    case 1:
    case 2:
    case 4:
    case 8:
      return CheckAll({{info.alphaBits == 0, 12, info.alphaBits},
                       {info.colorKind == 1, 13, info.colorKind},
                       {info.paletteCount == 1 << info.depth, 14, info.paletteCount}},
                      file);
    case 16:
    case 24:
      return CheckAll({{info.alphaBits == 0 || (info.alphaBits == 8 && info.depth == 24), 15, info.alphaBits},
                       {info.colorKind == 0, 16, info.colorKind}},
                      file);
    default:
      return ReportInternalError(kModule, 17, info.depth, file);
  }
}

void ReadPalette(FileSpec* file, NativeFrame& frame) {
  const int32_t kept = std::min<int32_t>(frame.info.paletteCount, std::size(frame.palette));
  for (int32_t i = 0; i < kept; ++i) {
    ColorARGB& color = frame.palette[i];
    for (uint8_t* channel : {&color.red, &color.green, &color.blue}) *channel = BfioReadByte(file);
    color = WithBrightestAsAlpha(color);
  }
  BfioSkip(file, (frame.info.paletteCount - kept) * kColorSize);
}

NativeFrame ReadFrameHeader(FileSpec* file) {
  NativeFrame frame;
  frame.info = ReadImageInfo(file);
  const Rect16& rect = frame.info.frameRect;
  frame.width = rect.right - rect.left;
  frame.height = rect.bottom - rect.top;
  frame.end = BfioTell(file) + frame.info.paletteCount * kColorSize + frame.info.bodyLength;
  return frame;
}

void TrtnSkipNativeFrames(uint64_t count, FileSpec* file) {
  for (; count > 0 && !errors.AbortFlag; --count) BfioSeek(file, ReadFrameHeader(file).end);
}

// ---- The map ----

AlphaColor Decode(ColorARGB color) {
  const float(&decode)[256] = gammaTables.mapDecode;
  return {decode[color.alpha], {decode[color.red], decode[color.green], decode[color.blue]}};
}

void AllocMap(CachedMapRec& map, const NativeFrame& frame, MapPart part) {
  const uint16_t background = frame.info.backgroundIndex;
  const bool hasBackground = background < std::min<size_t>(frame.info.paletteCount, std::size(frame.palette));
  map.background = hasBackground ? Decode(frame.palette[background]) : AlphaColor();
  map.opaque = part == MapPart::image && frame.BitsPerTexel() <= 24;
  map.depthCode = part == MapPart::image && frame.IsIndexed() ? 8 : 32;
  AllocMapPages(map, frame.width, frame.height, 18);
}

// For the indexes of one face.
void SetPalette(AlphaColor*& palette, const NativeFrame& frame) {
  constexpr uint64_t kSize = sizeof(AlphaColor) * std::size(decltype(frame.palette){});
  palette = static_cast<AlphaColor*>(CacheAlloc(kSize));
  if (!palette) return ReportOutOfMemory(kModule, 19, kSize);
  std::ranges::transform(frame.palette, palette, Decode);
}

// ---- Rows ----

// Indexes of 1, 2, 4 or 8 bits. Each row begins with a new byte, from its high bits on.
class IndexReader {
 public:
  IndexReader(FileSpec* file, const NativeFrame& frame) : file(file), bits(frame.info.depth) {}
  uint8_t Next() {
    if (left == 0) {
      byte = NextRunValue8(file);
      left = 8;
    }
    left -= bits;
    return uint8_t(byte >> left & ((1u << bits) - 1));
  }

 private:
  FileSpec* file;
  int32_t bits, left = 0;
  uint32_t byte = 0;
};

class PaletteReader {
 public:
  PaletteReader(FileSpec* file, const NativeFrame& frame) : indexes(file, frame), palette(frame.palette) {}
  ColorARGB Next() { return palette[indexes.Next()]; }

 private:
  IndexReader indexes;
  const ColorARGB* palette;
};

uint8_t WidenChannel(uint32_t value) { return uint8_t(value << 3 | value >> 2); }

ColorARGB Texel16(uint32_t value) {
  return WithBrightestAsAlpha(
      {0, WidenChannel(value >> 10 & 31), WidenChannel(value >> 5 & 31), WidenChannel(value & 31)});
}
ColorARGB Texel24(uint32_t value) { return WithBrightestAsAlpha(ColorOfWord(value)); }

template <NextUnit next, ColorARGB (*texelOf)(uint32_t)>
class ColorReader {
 public:
  ColorReader(FileSpec* file, const NativeFrame&) : file(file) {}
  ColorARGB Next() { return texelOf(next(file)); }

 private:
  FileSpec* file;
};

// Decodes one row of the frame; its first texels go to the map.
template <class Reader>
void ConvertRow(FileSpec* file, const NativeFrame& frame, uint8_t* to, int32_t mapWidth) {
  Reader reader(file, frame);
  const int32_t kept = std::min(frame.width, mapWidth);
  for (int32_t i = 0; i < kept; ++i) {
    const auto texel = reader.Next();
    std::memcpy(to, &texel, sizeof texel);
    to += sizeof texel;
  }
  for (int32_t i = kept; i < frame.width; ++i) reader.Next();
}

using RowConverter = void(FileSpec*, const NativeFrame&, uint8_t* to, int32_t mapWidth);
constexpr RowConverter& TrtnConvertIndexedToIndex = ConvertRow<IndexReader>;
constexpr RowConverter& TrtnConvertIndexedRows = ConvertRow<PaletteReader>;
constexpr RowConverter& TrtnConvert16Rows = ConvertRow<ColorReader<NextRunValue16, Texel16>>;
constexpr RowConverter& TrtnConvert24Rows = ConvertRow<ColorReader<NextRunValue24, Texel24>>;
constexpr RowConverter& TrtnConvert32Rows = ConvertRow<ColorReader<NextRunValue32, ColorOfWord>>;

RowConverter& ConverterFor(const NativeFrame& frame, bool toIndexes) {
  if (toIndexes) return TrtnConvertIndexedToIndex;
  if (frame.IsIndexed()) return TrtnConvertIndexedRows;
  return frame.BitsPerTexel() == 16   ? TrtnConvert16Rows
         : frame.BitsPerTexel() == 24 ? TrtnConvert24Rows
                                      : TrtnConvert32Rows;
}

void StoreFrame(CachedMapRec& map, uint32_t face, FileSpec* file, const NativeFrame& frame, MapPart part) {
  const bool toIndexes = map.depthCode == 8;
  RowConverter& convert = ConverterFor(frame, toIndexes);
  const int32_t mapWidth = map.imageRect.width;
  const int64_t rowBytes = int64_t{mapWidth} * (toIndexes ? 1 : 4);
  file->buffer->run.count = frame.info.runLengthCoded ? 0 : INT32_MAX;
  int32_t row = 0;
  StoreMapRows(map, face, part, [&](uint8_t* rows, int32_t rowCount) {
    for (; rowCount > 0 && row < frame.height; --rowCount, rows += rowBytes) {
      convert(file, frame, rows, mapWidth);
      if (!RfrmMapProgress(double(++row) / frame.height)) return;
    }
  });
}

// ---- TrtnReadNativeMap ----

void ReadFace(CachedMapRec& map, uint32_t face, FileSpec* file, NativeFrame& frame, MapPart part) {
  CheckHeader(frame, file);
  ReadPalette(file, frame);
  if (errors.AbortFlag) return;
  if (part != MapPart::matte) {
    if (face == 0) AllocMap(map, frame, part);
    if (map.depthCode == 8 && !frame.IsIndexed()) ReportInternalError(kModule, 17, frame.info.depth, file);
    if (map.depthCode == 8 && !errors.AbortFlag) SetPalette(map.palettes[face], frame);
  }
  if (!errors.AbortFlag) StoreFrame(map, face, file, frame, part);
}

bool ReadFaces(CachedMapRec& map, FileSpec* file, MapPart part) {
  const auto [version, frameCount] = ReadShortLong(file);
  CheckAll({{version == 5, 9, version}, {frameCount != 0, 10, 0}}, file);
  if (errors.AbortFlag) return false;
  uint64_t frameNumber = uint64_t(map.faceCount) * map.frameNumber % frameCount;
  TrtnSkipNativeFrames(frameNumber, file);
  for (uint32_t face = 0; face < map.faceCount && !errors.AbortFlag; ++face) {
    NativeFrame frame = ReadFrameHeader(file);
    ReadFace(map, face, file, frame, part);
    const bool wasLast = ++frameNumber == frameCount;
    if (wasLast) frameNumber = 0;
    BfioSeek(file, wasLast ? kFirstFrame : frame.end);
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
