#include "engine/output/native_image.h"

#include <filesystem>

#include "engine/output/pixel_kinds.h"
#include "engine/runtime/buffered_file.h"

namespace engine {

constexpr uint16_t kVersion = 5;
constexpr int64_t kFrameCountPosition = 2;

// The frame being written.
static struct NativeFrame {
  uint32_t number = 1;  // in its file, from 1
  int64_t start = 0;    // where the file ended before it
  int64_t bodyLengthPosition = 0;
  int64_t depthRangePosition = 0;
  int64_t bodyStart = 0;
} current;

static bool IsDepthImage() { return frame.settings.singleSample; }

// ---- Opening ----

// Leaves the file open when it holds frames.
static bool OpenToAppend(FileSpec* file) {
  constexpr int64_t kSmallestFile = 6 + 32 + 3;
  if (!AnioOutputExists(file) || !AnioOpenReadWrite(file)) return false;
  const int64_t length = AnioGetFileLength(file);
  if (length >= kSmallestFile) {
    uint16_t version;
    uint32_t frameCount;
    AnioReadReversed(file, &version, sizeof version);
    AnioReadReversed(file, &frameCount, sizeof frameCount);
    if (version == kVersion && frameCount > 0 && BfioAttachWriteBuffer(file)) {
      current.number = frameCount + 1;
      current.start = length;
      BfioSeekWrite(file, length);
      return true;
    }
  }
  AnioClose(file);
  return false;
}

static void NativeImageOpen(FileSpec* file) {
  current = NativeFrame();
  if (OpenToAppend(file) || !BfioCreateWrite(file)) return;
  BfioWriteShort(file, kVersion);
  BfioWriteLong(file, 0);  // only complete frames count
}

// ---- The frame's header ----

struct StoredDepth {
  uint8_t depth, kind, alphaBits;
};

static StoredDepth DepthOfFrame() {
  if (IsDepthImage()) return {32, 2, 0};
  switch (frame.settings.bitsPerPixel) {
    case 1:
    case 8:
      return {uint8_t(frame.settings.bitsPerPixel), 1, 0};
    case 16:
    case 24:
      return {uint8_t(frame.settings.bitsPerPixel), 0, 0};
    default:
      return {24, 0, 8};
  }
}

static void WriteImageRect(FileSpec* file) {
  const Rect& image = frame.settings.imageRect;
  for (const int32_t edge : {0, 0, image.height, image.width}) BfioWriteShort(file, uint16_t(edge));
}

static void WriteColor(FileSpec* file, ColorARGB color) {
  for (const uint8_t channel : {color.red, color.green, color.blue}) BfioWriteByte(file, channel);
}

// From white down to black.
static void WriteGreyPalette(FileSpec* file, int32_t entries, uint8_t backgroundEntry) {
  BfioWriteShort(file, uint16_t(entries));
  BfioWriteShort(file, backgroundEntry);
  for (int32_t i = 0; i < entries; ++i) {
    const auto grey = uint8_t(255 - 255 * i / (entries - 1));
    WriteColor(file, {255, grey, grey, grey});
  }
}

static void WriteDepthRange(FileSpec* file) {
  samplingState.minimumDepth = 0;
  samplingState.maximumDepth = -std::numeric_limits<float>::infinity();
  BfioWriteShort(file, 4);
  BfioWriteShort(file, 0);
  BfioWriteFloat(file, 0);
  current.depthRangePosition = BfioWriteLength(file);
  BfioWriteFloat(file, samplingState.minimumDepth);  // both change until the frame is complete
  BfioWriteFloat(file, samplingState.maximumDepth);
}

static void WritePalette(FileSpec* file) {
  const uint8_t grey = frame.environment.backgroundGrey;
  if (IsDepthImage()) return WriteDepthRange(file);
  if (frame.settings.bitsPerPixel == 1) return WriteGreyPalette(file, 2, grey != 255);
  if (frame.settings.bitsPerPixel == 8) return WriteGreyPalette(file, 256, uint8_t(255 - grey));
  BfioWriteShort(file, 1);
  BfioWriteShort(file, 0);
  WriteColor(file, frame.environment.background);
}

void NativeImageBeginFrame(FileSpec* file) {
  NativeImageOpen(file);
  const StoredDepth stored = DepthOfFrame();
  BfioWriteFloat(file, float(frame.time));
  WriteImageRect(file);
  BfioWriteByte(file, stored.depth);
  BfioWriteByte(file, stored.kind);
  WriteImageRect(file);
  BfioWriteByte(file, 1);
  BfioWriteByte(file, stored.alphaBits);
  current.bodyLengthPosition = BfioWriteLength(file);
  BfioWriteLong(file, 0);
  WritePalette(file);
  current.bodyStart = BfioWriteLength(file);
}

// ---- Rows ----

template <class Pixels>
static void WriteRuns(FileSpec* file, const FinishedBand& band) {
  WriteRows<Pixels>(band, [=](uint32_t*, int32_t count, auto unitAt) {
    uint32_t unit = unitAt(0);
    int32_t copies = 1;
    for (int32_t i = 1; i < count; ++i, ++copies) {
      const uint32_t next = unitAt(i);
      if (next == unit) continue;
      Pixels::Put(file, unit, copies);
      unit = next;
      copies = 0;
    }
    Pixels::Put(file, unit, copies);
  });
  Pixels::Put(file, 0, 0);
}

constexpr auto WriteNativeRows1 = WriteRuns<Line1>;
constexpr auto WriteNativeRows8 = WriteRuns<Grey8>;
constexpr auto WriteNativeRows16 = WriteRuns<Color16>;
constexpr auto WriteNativeRows24 = WriteRuns<Color24>;
constexpr auto WriteNativeRows32 = WriteRuns<Color32>;
constexpr auto WriteNativeRowsFloat = WriteRuns<Depth>;

void WriteNativeRows(FileSpec* file, const FinishedBand& band) {
  if (IsDepthImage()) return WriteNativeRowsFloat(file, band);
  switch (frame.settings.bitsPerPixel) {
    case 1:
      return WriteNativeRows1(file, band);
    case 8:
      return WriteNativeRows8(file, band);
    case 16:
      return WriteNativeRows16(file, band);
    case 24:
      return WriteNativeRows24(file, band);
    default:
      return WriteNativeRows32(file, band);
  }
}

// ---- Closing ----

static void PatchDepthRange(FileSpec* file) {
  int64_t position = current.depthRangePosition;
  for (const float depth : {samplingState.minimumDepth, samplingState.maximumDepth}) {
    BfioWriteLongAt(file, std::bit_cast<uint32_t>(depth), position);
    position += sizeof depth;
  }
}

// The frame counts once it is on disk whole.
static void NativeImageEndFrame(FileSpec* file) {
  const int64_t length = BfioWriteLength(file);
  BfioWriteLongAt(file, uint32_t(length - current.bodyStart), current.bodyLengthPosition);
  if (IsDepthImage()) PatchDepthRange(file);
  BfioFlush(file);
  if (!errors.AbortFlag) AnioFlush(file);
  BfioWriteLongAt(file, current.number, kFrameCountPosition);
}

static void RemoveFrame(FileSpec* file) {
  if (current.number == 1 || run.animation.temporaryRender) {
    AnioDelete(file);
  } else {
    std::error_code error;  // the run has its first error already, and the file its old number of frames
    std::filesystem::resize_file(file->path, uintmax_t(current.start), error);
  }
}

void NativeImageClose(FileSpec* file) {
  if (!file->open) return;
  NativeImageEndFrame(file);
  CloseOutputFile(file);
  if (errors.AbortFlag) RemoveFrame(file);
}

}  // namespace engine
