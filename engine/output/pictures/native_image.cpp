#include "engine/output/pictures/native_image.h"

#include <algorithm>
#include <cstddef>

#include "common/native_frame_header.h"
#include "engine/output/pictures/pixel_kinds.h"
#include "engine/runtime/buffered_file.h"

namespace engine {

constexpr uint16_t kVersion = 5;
constexpr int64_t kFrameCountPosition = 2, kFirstFrame = 6;

// The frame being written.
static struct WrittenFrame {
  uint32_t number = 1;  // in its file, from 1
  int64_t start = 0;    // where those before it end
  int64_t bodyLengthPosition = 0;
  int64_t depthRangePosition = 0;
  int64_t bodyStart = 0;
} current;

static bool IsDepthImage() { return frame.settings.singleSample; }

// ---- Opening ----

// A program that was killed may have left a part of one more behind those that count. To go through them all
// for each new frame would take too long in a long animation, so only a file that others have changed is
// read.
static int64_t EndOfFrames(FileSpec* file, uint32_t frameCount, int64_t length) {
  if (run.animation.nativeFiles[AnioPathHash(file)] == NativeFileState{frameCount, length}) return length;
  constexpr int64_t kHeaderSize = sizeof(ImageInfoRec), kColorSize = 3;
  int64_t end = kFirstFrame;
  for (; frameCount > 0 && end + kHeaderSize <= length && !errors.AbortFlag; --frameCount) {
    uint8_t stored[kHeaderSize];
    AnioReadAt(file, stored, kHeaderSize, end);
    const ImageInfoRec info = DecodeImageInfo(stored);
    end += kHeaderSize + info.paletteCount * kColorSize + info.bodyLength;
  }
  return std::min(end, length);
}

static OldFile LookForFrames(FileSpec* file) {
  constexpr int64_t kSmallestFile = kFirstFrame + 32 + 3;
  const int64_t length = AnioGetFileLength(file);
  if (length < kSmallestFile) return {OldFile::nothing};
  uint16_t version;
  uint32_t frameCount;
  AnioReadReversed(file, &version, sizeof version);
  AnioReadReversed(file, &frameCount, sizeof frameCount);
  if (version != kVersion) return {OldFile::foreign};
  if (frameCount == 0) return {OldFile::nothing};
  current = {.number = frameCount + 1, .start = EndOfFrames(file, frameCount, length)};
  return {OldFile::frames, current.start};
}

void CreateNativeImage(FileSpec* file) {
  current = WrittenFrame();
  if (!BfioCreateWrite(file)) return;
  BfioWriteShort(file, kVersion);
  BfioWriteLong(file, 0);  // only complete frames count
}

// ---- The frame's header ----

constexpr ImageInfoRec kColorsWithAlpha = {.depth = 24, .alphaBits = 8, .paletteCount = 1};

static ImageInfoRec InfoOfFrame() {
  const uint8_t grey = frame.environment.backgroundGrey;
  if (IsDepthImage()) return {.depth = 32, .colorKind = 2, .paletteCount = 4};
  switch (frame.settings.bitsPerPixel) {
    case 1:
      return {.depth = 1, .colorKind = 1, .paletteCount = 2, .backgroundIndex = grey != 255};
    case 8:
      return {.depth = 8, .colorKind = 1, .paletteCount = 256, .backgroundIndex = uint8_t(255 - grey)};
    case 16:
    case 24:
      return {.depth = uint8_t(frame.settings.bitsPerPixel), .paletteCount = 1};
    default:
      return kColorsWithAlpha;
  }
}

static void WriteFrameHeader(FileSpec* file, double time, int32_t width, int32_t height, ImageInfoRec info) {
  info.frameTime = FiniteOrZero(float(time));
  info.imageRect = info.frameRect = {0, 0, int16_t(height), int16_t(width)};
  info.runLengthCoded = 1;
  current.bodyLengthPosition = BfioWriteLength(file) + int64_t(offsetof(ImageInfoRec, bodyLength));
  const std::string stored = EncodeImageInfo(info);
  BfioWriteBytes(file, stored.data(), stored.size());
}

static void WriteColor(FileSpec* file, ColorARGB color) {
  for (const uint8_t channel : {color.red, color.green, color.blue}) BfioWriteByte(file, channel);
}

// From white down to black.
static void WriteGreyPalette(FileSpec* file, int32_t entries) {
  for (int32_t i = 0; i < entries; ++i) {
    const auto grey = uint8_t(255 - 255 * i / (entries - 1));
    WriteColor(file, {255, grey, grey, grey});
  }
}

static void WriteDepthRange(FileSpec* file) {
  samplingState.minimumDepth = 0;
  samplingState.maximumDepth = -std::numeric_limits<float>::infinity();
  BfioWriteFloat(file, 0);
  current.depthRangePosition = BfioWriteLength(file);
  BfioWriteFloat(file, samplingState.minimumDepth);  // both change until the frame is complete
  BfioWriteFloat(file, samplingState.maximumDepth);
}

static void WritePalette(FileSpec* file, const ImageInfoRec& info) {
  if (IsDepthImage()) return WriteDepthRange(file);
  if (info.colorKind == 1) return WriteGreyPalette(file, info.paletteCount);
  WriteColor(file, frame.environment.background);
}

void NativeImageBeginFrame(FileSpec* file) {
  if (!OpenToAppend(file, LookForFrames)) CreateNativeImage(file);
  const Rect& image = frame.settings.raster.imageRect;
  const ImageInfoRec info = InfoOfFrame();
  WriteFrameHeader(file, frame.time, image.width, image.height, info);
  WritePalette(file, info);
  current.bodyStart = BfioWriteLength(file);
}

// ---- Rows ----

template <class Pixels>
static void WriteRuns(FileSpec* file, const FinishedBand& band) {
  WriteRows<Pixels>(
      band, [=](uint32_t*, int32_t count, auto unitAt) { PutInRuns(file, Pixels::Put, count, unitAt); });
  Pixels::Put(file, 0, 0);
}

constexpr RowWriter& WriteNativeRows1 = WriteRuns<Line1>;
constexpr RowWriter& WriteNativeRows8 = WriteRuns<Grey8>;
constexpr RowWriter& WriteNativeRows16 = WriteRuns<Color16>;
constexpr RowWriter& WriteNativeRows24 = WriteRuns<Color24>;
constexpr RowWriter& WriteNativeRows32 = WriteRuns<Color32>;
constexpr RowWriter& WriteNativeRowsFloat = WriteRuns<Depth>;

void WriteNativeRows(FileSpec* file, const FinishedBand& band) {
  if (IsDepthImage()) return WriteNativeRowsFloat(file, band);
  WriterForFrame(WriteNativeRows1, WriteNativeRows8, WriteNativeRows16, WriteNativeRows24, WriteNativeRows32)(
      file, band);
}

// ---- Closing ----

static void PatchDepthRange(FileSpec* file) {
  int64_t position = current.depthRangePosition;
  for (const float depth : {samplingState.minimumDepth, samplingState.maximumDepth}) {
    BfioWriteLongAt(file, std::bit_cast<uint32_t>(depth), position);
    position += sizeof depth;
  }
}

// Noise in the very largest pictures takes more bytes than the header can tell.
static void PatchBodyLength(FileSpec* file) {
  const int64_t length = BfioWriteLength(file) - current.bodyStart;
  if (length > UINT32_MAX) {
    return ReportMessage(FourCC("ZqDI"), 1, TempPString("This picture is too large for its file: "), file);
  }
  BfioWriteLongAt(file, uint32_t(length), current.bodyLengthPosition);
}

// The frame counts once it is on disk whole.
static void NativeImageEndFrame(FileSpec* file) {
  PatchBodyLength(file);
  if (current.depthRangePosition > 0) PatchDepthRange(file);
  BfioFlush(file);
  if (!errors.AbortFlag) AnioFlush(file);
  BfioWriteLongAt(file, current.number, kFrameCountPosition);
}

void NativeImageClose(FileSpec* file) {
  if (!file->open) return;
  NativeImageEndFrame(file);
  run.animation.nativeFiles[AnioPathHash(file)] = {current.number, BfioWriteLength(file)};
  CloseOutputFile(file);
  if (errors.AbortFlag) RemoveFrame(file, current.start);
}

// ---- A single picture ----

void WriteNativeImage(FileSpec* file, const NativePicture& picture) {
  const auto& [width, height, background, pixels] = picture;
  CreateNativeImage(file);
  WriteFrameHeader(file, 0, width, height, kColorsWithAlpha);
  WriteColor(file, background);
  current.bodyStart = BfioWriteLength(file);
  for (int32_t row = 0; row < height && CheckHostCallback(); ++row) {
    PutInRuns(file, PutRun32, width, [first = pixels + size_t(row) * width](int32_t i) { return first[i]; });
  }
  PutRun32(file, 0, 0);
  NativeImageClose(file);
}

// ---- Pictures of palette indexes ----

void BeginIndexedFrame(FileSpec* file, float time, int32_t width, int32_t height,
                       const ColorARGB (&palette)[256], uint8_t backgroundIndex) {
  WriteFrameHeader(file, time, width, height,
                   {.depth = 8, .colorKind = 1, .paletteCount = 256, .backgroundIndex = backgroundIndex});
  for (const ColorARGB color : palette) WriteColor(file, color);
  current.bodyStart = BfioWriteLength(file);
}

void EndIndexedFrame(FileSpec* file) {
  PutRun8(file, 0, 0);
  PatchBodyLength(file);
  BfioWriteLongAt(file, current.number++, kFrameCountPosition);
}

}  // namespace engine
