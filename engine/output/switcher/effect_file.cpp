#include "engine/output/switcher/effect_file.h"

#include <algorithm>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "engine/output/pictures/pixel_kinds.h"
#include "engine/output/switcher/effect_curves.h"
#include "engine/output/switcher/effect_planes.h"

// A file of effect data, in little-endian numbers: a header of 64 bytes, a table with room for so many
// frames, then the frames.
namespace engine {

constexpr uint32_t kTag = FourCC("WRTI");
constexpr uint32_t kVersion = 1, kTableStart = 64, kEntrySize = 16, kWord16 = 48;
constexpr uint32_t kLineTableStart = 24;  // in a frame
constexpr int64_t kFrameCountPosition = 4;

// The frame being written.
static struct EffectFrame {
  uint32_t number = 1;  // in its file, from 1
  int64_t fileEnd = 0;  // before it
  int64_t start = 0;
} current;

// Planes hold pairs of pixels.
static int32_t StoredWidth() { return frame.settings.raster.imageRect.width & ~1; }

static uint32_t TypeWord() {
  const EffectOutput& effects = run.effects;
  return effects.effectType + (effects.coloredMasks ? 0x10 : 0) + (effects.channel1Used ? 0x20 : 0) +
         (effects.keyOutput ? 0x40 : 0);
}

static void WriteLong64LE(FileSpec* file, uint64_t value) {
  BfioWriteLongLE64(file, uint32_t(value), uint32_t(value >> 32));
}

// ---- Opening ----

struct StoredHeader {
  uint32_t frameCount = 0;
  uint64_t tableSize = 0;  // in frames
};

// False for a file that is none of ours. One without frames may end before its table.
static bool ReadHeader(FileSpec* file, StoredHeader& header) {
  uint8_t bytes[kTableStart + kEntrySize] = {};
  const int64_t length = AnioGetFileLength(file);
  if (length < kTableStart) return false;
  AnioRead(file, bytes, std::min<uint64_t>(uint64_t(length), sizeof bytes));
  const auto version = LoadLittleEndian<uint32_t>(bytes), word16 = LoadLittleEndian<uint32_t>(bytes + 16);
  const auto tableStart = LoadLittleEndian<uint64_t>(bytes + 8);
  if (version != kVersion || tableStart != kTableStart || word16 != kWord16) return false;
  header.frameCount = LoadLittleEndian<uint32_t>(bytes + kFrameCountPosition);
  if (header.frameCount == 0) return true;
  const auto firstFrame = LoadLittleEndian<uint64_t>(bytes + kTableStart);  // it follows the table
  header.tableSize = (firstFrame - kTableStart) / kEntrySize;
  return firstFrame > kTableStart && firstFrame <= uint64_t(length) && header.frameCount <= header.tableSize;
}

// Whoever looks for the frame finds it by its entry.
static void CheckEntry(FileSpec* file, uint64_t tableSize) {
  if (current.number > tableSize) ReportInternalError(kTag, 6, int32_t(current.number), file);
}

static void CreateFile(FileSpec* file) {
  const uint32_t tableSize = run.animation.effectFrameTableSize;
  CheckEntry(file, tableSize);
  if (!BfioCreateWrite(file)) return;
  BfioWriteLongLE64(file, kVersion, 0);  // only complete frames count
  WriteLong64LE(file, kTableStart);
  BfioWriteLongLE64(file, kWord16, uint32_t(StoredWidth()));
  BfioWriteLongLE64(file, uint32_t(frame.settings.raster.imageRect.height), TypeWord());
  BfioWriteZeros(file, 16);
  BfioWriteDoubleLE(file, 1 / frame.duration);
  BfioWriteDoubleLE(file, frame.camera.projection.aspect);
  // A gap reads as zeros and takes no room.
  BfioSeekWrite(file, kTableStart + int64_t{tableSize} * kEntrySize);
}

// A person's file that got in the way stays as it is.
static OldFile LookForFrames(FileSpec* file) {
  const int64_t length = AnioGetFileLength(file);
  StoredHeader header;
  if (length > 0 && !ReadHeader(file, header)) ReportInternalError(kTag, 7, 0, file);
  if (errors.AbortFlag || header.frameCount == 0) return {OldFile::nothing};
  current = {.number = header.frameCount + 1, .fileEnd = length};
  CheckEntry(file, header.tableSize);
  return {OldFile::frames, length};
}

static void EFXFileOpen(FileSpec* file) {
  current = EffectFrame();
  if (!OpenToAppend(file, LookForFrames) && !errors.AbortFlag) CreateFile(file);
}

static void WriteFrameHeader(FileSpec* file) {
  const auto width = uint32_t(StoredWidth()), height = uint32_t(frame.settings.raster.imageRect.height);
  BfioWriteLongLE64(file, width, height);
  BfioWriteLongLE64(file, 0, 0);
  BfioWriteLongLE64(file, width, height);
  BfioWriteZeros(file, uint64_t{height} * sizeof(uint64_t));
}

// The sink reads lines as long as its settings say, but a picture made of finished ones has their size.
static void CheckWidthForSink(FileSpec* file) {
  const auto width = uint32_t(frame.settings.raster.imageRect.width);
  if (width < run.effects.width) ReportInternalError(kTag, 8, int32_t(width), file);
}

void EFXFileBeginFrame(FileSpec* file) {
  if (run.effects.active) CheckWidthForSink(file);
  if (!errors.AbortFlag) AllocEffectPlanes();
  if (run.effects.active || errors.AbortFlag) return;
  EFXFileOpen(file);
  if (!file->open) return;
  current.start = BfioWriteLength(file);
  WriteFrameHeader(file);
}

// ---- Lines ----

// Stands before the first line: which planes each line has, by their numbers.
static void WriteLineFormat(FileSpec* file) {
  const EffectPlanes& planes = effectPlanes;
  BfioWriteLongLE64(file, TypeWord(), 12);
  uint32_t number = 0;
  const auto write = [&](const void* plane) { BfioWriteLongLE(file, ++number * (plane != nullptr)); };
  for (const uint8_t* plane : {planes.keyA, planes.keyB, planes.fill}) write(plane);
  for (const EffectPlanes::Warp& warp : planes.warps) {
    write(warp.mask);
    write(warp.v);
    write(warp.u);
  }
}

// Every plane begins with packets of its own.
template <class UnitAt>
static void WriteRuns(FileSpec* file, PutUnits& put, int32_t count, UnitAt unitAt) {
  PutInRuns(file, put, count, unitAt);
  put(file, 0, 0);
}

static void WriteBytes(FileSpec* file, const uint8_t* plane) {
  WriteRuns(file, PutRun8, StoredWidth(), [=](int32_t i) { return plane[i]; });
}

static void WriteColors(FileSpec* file, const uint8_t* plane) {
  WriteRuns(file, PutRun24, StoredWidth(), [=](int32_t i) {
    const uint8_t* pixel = plane + 3 * i;
    return WordOfColor({255, pixel[2], pixel[1], pixel[0]});
  });
}

// Two pixels share their colour, as video has it.
static uint32_t VideoWord(const uint8_t* pixels) {
  const auto brightness = [](const uint8_t* t) {
    return uint8_t(((t[0] * 16829 + t[1] * 33039 + t[2] * 6416) >> 16) + 16);
  };
  const int32_t first = pixels[0] + pixels[3], second = pixels[1] + pixels[4], third = pixels[2] + pixels[5];
  const int32_t red = (first * 28772 - second * 24092 - third * 4860 + 65536) / 131072 + 128;
  const int32_t blue = (third * 28766 - first * 9706 - second * 19060 + 65536) / 131072 + 128;
  return WordOfColor({brightness(pixels), uint8_t(red), brightness(pixels + 3), uint8_t(blue)});
}

static void WriteVideo(FileSpec* file, const uint8_t* plane) {
  WriteRuns(file, PutRun32, StoredWidth() / 2, [=](int32_t i) { return VideoWord(plane + 6 * i); });
}

static void WriteLine(FileSpec* file, int32_t line) {
  const EffectPlanes& planes = effectPlanes;
  BfioWriteLong64LEAt(file, uint64_t(BfioWriteLength(file) - current.start),
                      current.start + kLineTableStart + int64_t{line} * int64_t{sizeof(uint64_t)});
  if (line == 0) WriteLineFormat(file);
  if (planes.keyA) WriteBytes(file, planes.keyA);
  if (planes.keyB) WriteBytes(file, planes.keyB);
  if (planes.fill) planes.coloredMasks ? WriteColors(file, planes.fill) : WriteVideo(file, planes.fill);
  for (const EffectPlanes::Warp& warp : planes.warps) {
    if (!warp.mask) continue;
    planes.coloredMasks ? WriteColors(file, warp.mask) : WriteBytes(file, warp.mask);
    WriteCurve(file, warp.u, StoredWidth());
    WriteCurve(file, warp.v, StoredWidth());
  }
}

void CompileEFX(FileSpec* file, const FinishedBand& band) {
  int32_t line = band.rect.top;
  WriteRows<Color32>(
      band,
      [&](uint32_t* row, int32_t width, const auto&) {
        FillEffectPlanes(row, width, line - band.rect.top);
        if (run.effects.active)
          EFXSinkWriteLine(effectPlanes.line);
        else
          WriteLine(file, line);
        if (!band.hasPixels) std::fill_n(row, width, WordOfColor(kOpaqueBlack));  // in the preview
        ++line;
      },
      "Compiling EFX");
}

// ---- Closing ----

// The frame counts once it is on disk whole.
static void CompleteFrame(FileSpec* file) {
  BfioWriteZeros(file, uint64_t(-BfioWriteLength(file) & 3));
  BfioFlush(file);
  if (!errors.AbortFlag) AnioFlush(file);
  const int64_t entry = kTableStart + int64_t{current.number - 1} * kEntrySize;
  BfioWriteLong64LEAt(file, uint64_t(current.start), entry);
  BfioWriteLong64LEAt(file, uint64_t(BfioWriteLength(file) - current.start), entry + 8);
  BfioWriteLongLEAt(file, current.number, kFrameCountPosition);
}

void EFXFileEndFrame(FileSpec* file) {
  FreeEffectPlanes();
  if (!file->open) return;
  CompleteFrame(file);
  CloseOutputFile(file);
  if (errors.AbortFlag) RemoveFrame(file, current.fileEnd);
}

}  // namespace engine
