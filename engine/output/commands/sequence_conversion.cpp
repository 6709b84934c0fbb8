#include <array>
#include <vector>

#include "common/four_char_code.h"
#include "engine/maps/images/native_frame.h"
#include "engine/output/commands/frame_effects.h"
#include "engine/output/commands/sequence_palette.h"
#include "engine/output/movies/movie_file.h"
#include "engine/output/movies/movies.h"
#include "engine/output/pictures/native_image.h"
#include "engine/output/pictures/pict_compression.h"
#include "engine/output/pictures/pict_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/run_coding.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/temporary_file.h"

// Turns frames of 24 bits, which have waited for this in the engine's own format, into pictures of one
// palette in the format of the run.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("CVTI");

struct Sequence {
  FileSpec* file = nullptr;
  uint32_t frameCount = 0;
  int32_t width = 0, height = 0;  // of every frame; 0 until the first one is read
  bool isDithered = false;
  std::array<std::array<uint8_t, 4>, 256> ditherTable = {};  // by row and column, counted from the end
  SequencePalette palette = {};
  std::vector<uint32_t> row = {};
};

// ---- Dithering ----

// Levels of 5 bits, of which the four pixels of a square share the two next to a value.
void CvtiBuildDitherTable(Sequence& sequence) {
  for (int32_t value = 0; value < 256; ++value) {
    const int32_t quarters = (128 + 124 * value) / 255, level = quarters >> 2, higherPixels = quarters & 3;
    const auto low = uint8_t(level * 255 / 31), high = uint8_t((level + 1) * 255 / 31);
    const auto pixel = [=](int32_t pixels) { return higherPixels >= pixels ? high : low; };
    sequence.ditherTable[value] = {pixel(1), pixel(3), pixel(4), pixel(2)};
  }
}

uint32_t Dither(const Sequence& sequence, uint32_t word, int32_t rowsLeft, int32_t columnsLeft) {
  if (!sequence.isDithered || word == WordOfColor(kOpaqueBlack) || word == WordOfColor(kOpaqueWhite) ||
      word == sequence.palette.background) {
    return word;
  }
  const int32_t place = 2 * (rowsLeft & 1) + (columnsLeft & 1);
  const ColorARGB color = ColorOfWord(word);
  const auto& table = sequence.ditherTable;
  return WordOfColor({255, table[color.red][place], table[color.green][place], table[color.blue][place]});
}

// ---- Reading ----

void CheckFrame(const Sequence& sequence, const NativeFrame& picture) {
  const ImageInfoRec& info = picture.info;
  const HeaderCheck checks[] = {
      {info.depth == 24, 3, info.depth},
      {info.alphaBits == 0, 4, info.alphaBits},
      {info.runLengthCoded == 1, 5, info.runLengthCoded},
      {info.colorKind == 0, 6, info.colorKind},
      {info.paletteCount == 1, 7, info.paletteCount},
      {info.backgroundIndex == 0, 8, info.backgroundIndex},
      {picture.width > 0 && picture.height > 0, 14, picture.width},
      {sequence.width == 0 || picture.width == sequence.width, 16, picture.width},
      {sequence.height == 0 || picture.height == sequence.height, 17, picture.height},
  };
  ReportUnsound(sequence.file, kModule, checks);
}

struct Pass {
  int32_t errorNumber;  // of a wrong version; the next is that of no frames
  std::array<uint32_t, 4> colors;
};
constexpr Pass kCounting = {1, {128, 255, 0, 255}}, kWriting = {9, {0, 128, 0, 255}};

// Calls the function with each frame's header, its number from 0, and the file at its pixels.
template <class UseFrame>
void ReadFrames(Sequence& sequence, const Pass& pass, uint32_t mostFrames, UseFrame useFrame) {
  FileSpec* const file = sequence.file;
  if (!BfioOpenRead(file)) return;
  sequence.frameCount = ReadFrameCount(file, kModule, pass.errorNumber);
  const int32_t first = run.animation.firstFrame;
  BeginProgress2(TempPString("Converting"), TempPString("Frame"), first,
                 int32_t(first + sequence.frameCount - 1), first,
                 {.total1 = 256, .total2 = 1, .segmentEnd = 1, .colorWords = pass.colors});
  for (uint32_t i = 0; i < std::min(sequence.frameCount, mostFrames) && !errors.AbortFlag; ++i) {
    const NativeFrame picture = ReadNativeFrame(file);
    if (!errors.AbortFlag) CheckFrame(sequence, picture);
    if (!errors.AbortFlag) useFrame(picture, i);
    BfioSeek(file, picture.end);
  }
  EndProgress();
  BfioCloseRead(file);
}

// The function may change the row; it is told how many are left with it.
template <class UseRow>
void ReadRows(Sequence& sequence, const NativeFrame& picture, uint32_t number, UseRow useRow) {
  const auto showRow = [&](int32_t rowsDone) {
    const double framesDone = number + double(rowsDone) / sequence.height;
    return WorkStep(uint32_t(framesDone * 256 / sequence.frameCount),
                    int32_t(run.animation.firstFrame + number));
  };
  for (int32_t y = 0; y < sequence.height && showRow(y); ++y) {
    ReadNativeRow(sequence.file, picture, false, sequence.row.data());
    useRow(sequence.row.data(), sequence.height - y);
  }
  // The bytes of the next frame are no pixels.
  if (BfioTell(sequence.file) > picture.end) {
    ReportInternalError(kModule, 15, int32_t(picture.info.bodyLength), sequence.file);
  }
}

// ---- Counting ----

void BeginSequence(Sequence& sequence, const NativeFrame& first) {
  sequence.width = first.width;
  sequence.height = first.height;
  sequence.row.resize(first.width);
  SetSequenceBackground(sequence.palette, first.Background());
}

// Equal neighbours are counted together: every second of them has the same place in the dither.
void CountRow(Sequence& sequence, const uint32_t* row, int32_t rowsLeft) {
  const uint32_t* const end = row + sequence.width;
  while (row < end) {
    const uint32_t word = *row;
    const auto columnsLeft = int32_t(end - row);
    const auto copies = int32_t(std::find_if(row, end, [=](uint32_t next) { return next != word; }) - row);
    const int32_t odd = sequence.isDithered ? copies / 2 : 0;
    CvtiCountColour(sequence.palette, Dither(sequence, word, rowsLeft, columnsLeft), copies - odd);
    if (odd > 0) CvtiCountColour(sequence.palette, Dither(sequence, word, rowsLeft, columnsLeft - 1), odd);
    row += copies;
  }
}

void CvtiCountFrame(Sequence& sequence, const NativeFrame& picture, uint32_t number) {
  ReadRows(sequence, picture, number,
           [&](const uint32_t* row, int32_t rowsLeft) { CountRow(sequence, row, rowsLeft); });
}

void CvtiReadHistogram(Sequence& sequence) {
  ReadFrames(sequence, kCounting, UINT32_MAX, [&](const NativeFrame& picture, uint32_t number) {
    if (number == 0) BeginSequence(sequence, picture);
    CvtiCountFrame(sequence, picture, number);
  });
}

// ---- Writing ----

// Pixels become entries of the palette. Most are equal to one of the two before them.
void IndexRow(const Sequence& sequence, uint32_t* row, int32_t rowsLeft) {
  struct {
    uint32_t word = 0, index = 0;
  } last[2];
  for (int32_t x = 0; x < sequence.width; ++x) {
    auto& [word, index] = last[x & 1];
    if (row[x] != word) {
      word = row[x];
      index = CvtiPaletteIndex(sequence.palette, Dither(sequence, word, rowsLeft, sequence.width - x));
    }
    row[x] = index;
  }
}

template <class PutRow>
void PutIndexedRows(Sequence& sequence, const NativeFrame& picture, uint32_t number, PutRow putRow) {
  ReadRows(sequence, picture, number, [&](uint32_t* row, int32_t rowsLeft) {
    IndexRow(sequence, row, rowsLeft);
    putRow(row);
  });
}

void CvtiWriteNativeFrame(Sequence& sequence, const NativeFrame& picture, uint32_t number, float time,
                          FileSpec* output) {
  const SequencePalette& palette = sequence.palette;
  BeginIndexedFrame(output, time, sequence.width, sequence.height, palette.colors,
                    CvtiPaletteIndex(palette, palette.background));
  PutIndexedRows(sequence, picture, number, [&](const uint32_t* row) {
    PutInRuns(output, PutRun8, sequence.width, [=](int32_t x) { return row[x]; });
  });
  EndIndexedFrame(output);
}

void WriteNativeFrames(Sequence& sequence, FileSpec* output) {
  CreateNativeImage(output);
  ReadFrames(sequence, kWriting, UINT32_MAX, [&](const NativeFrame& picture, uint32_t number) {
    CvtiWriteNativeFrame(sequence, picture, number, picture.info.frameTime, output);
  });
  BfioCloseWrite(output);
}

// Each frame waits in a file of its own for the compressor.
void WriteCompressedMovie(Sequence& sequence, FileSpec* output) {
  ReadFrames(sequence, kWriting, UINT32_MAX, [&](const NativeFrame& picture, uint32_t number) {
    const TemporaryFile frameFile("Frame");
    CreateNativeImage(frameFile);
    CvtiWriteNativeFrame(sequence, picture, number, 0, frameFile);
    BfioCloseWrite(frameFile);
    if (!errors.AbortFlag) {
      QtutCompressMovieFrame(run.choice.movieSettings, frameFile, output,
                             [](double) { CheckHostCallback(); });
    }
  });
}

void CvtiWriteMovieFrame(Sequence& sequence, const NativeFrame& picture, uint32_t number, FileSpec* output,
                         MovieTrackRec& track) {
  BeginMovieSample(output, track);
  PutIndexedRows(sequence, picture, number, [&](uint32_t* row) { PutMovieRow(output, track, row); });
  EndMovieSample(output, track);
}

void WriteMovie(Sequence& sequence, FileSpec* output) {
  MovieTrackRec track = {.width = sequence.width, .height = sequence.height, .depth = -8};
  track.palette = sequence.palette.colors;
  if (run.choice.rawMovie) track.codec = FourCC("raw ");
  SetMovieTime(track, frame.duration);
  if (!OpenMovie(output, track)) return;
  ReadFrames(sequence, kWriting, UINT32_MAX, [&](const NativeFrame& picture, uint32_t number) {
    CvtiWriteMovieFrame(sequence, picture, number, output, track);
  });
  CloseMovie(output, track);
}

// Holds the first frame only.
void CvtiWritePict(Sequence& sequence, FileSpec* output) {
  const PictFormat format = {sequence.width, sequence.height, 8, sequence.palette.colors};
  BeginPictFile(output, format);
  ReadFrames(sequence, kWriting, 1, [&](const NativeFrame& picture, uint32_t number) {
    PutIndexedRows(sequence, picture, number, [&](const uint32_t* row) { PutPictRow(output, format, row); });
  });
  EndPictFile(output);
  if (run.choice.hasMovieSettings && !errors.AbortFlag) {
    QtutCompressPict(run.choice.movieSettings, output, [](double) { CheckHostCallback(); });
  }
}

void CvtiWriteSequence(Sequence& sequence) {
  TemporaryFile output("Sequence", sequence.file);
  const auto write = run.choice.movie  ? run.choice.hasMovieSettings ? WriteCompressedMovie : WriteMovie
                     : run.choice.pict ? CvtiWritePict
                                       : WriteNativeFrames;
  write(sequence, output);
  output.Replace(sequence.file);
}

}  // namespace

void CvtiConvertSequence(FileSpec* file) {
  constexpr uint32_t kDitheredColors = 2;
  Sequence sequence = {.file = file, .isDithered = frame.settings.colorType == kDitheredColors};
  if (sequence.isDithered) CvtiBuildDitherTable(sequence);
  if (AllocSequencePalette(sequence.palette)) CvtiReadHistogram(sequence);
  if (!errors.AbortFlag) ChoosePalette(sequence.palette);
  if (!errors.AbortFlag) CvtiWriteSequence(sequence);
  FreeSequencePalette(sequence.palette);
}

}  // namespace engine
