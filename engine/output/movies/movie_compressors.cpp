#include "engine/output/movies/movie_compressors.h"

#include <algorithm>
#include <array>

#include "engine/media/quicktime.h"
#include "engine/output/pictures/png_writer.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/run_state.h"

namespace engine {
namespace {

// ---- 256 colours ----

// Six levels of each channel, and forty greys.
constexpr int32_t kLevels = 6, kColors = kLevels * kLevels * kLevels, kGreys = 256 - kColors;

uint32_t IndexOfColor(ColorARGB color) {
  const auto nearest = [](uint32_t channel, uint32_t levels) { return (channel * (levels - 1) + 127) / 255; };
  if (color.red == color.green && color.green == color.blue) return kColors + nearest(color.red, kGreys);
  return (nearest(color.red, kLevels) * kLevels + nearest(color.green, kLevels)) * kLevels +
         nearest(color.blue, kLevels);
}

constexpr std::array<ColorARGB, 256> kPalette = [] {
  std::array<ColorARGB, 256> palette = {};
  const auto level = [](int32_t i) { return uint8_t(i % kLevels * 255 / (kLevels - 1)); };
  for (int32_t i = 0; i < kColors; ++i) {
    palette[i] = {255, level(i / kLevels / kLevels), level(i / kLevels), level(i)};
  }
  for (int32_t i = 0; i < kGreys; ++i) {
    const auto grey = uint8_t(i * 255 / (kGreys - 1));
    palette[kColors + i] = {255, grey, grey, grey};
  }
  return palette;
}();

// ---- Compressors ----

// Turns a row of colour words into the units that a movie of that depth takes, in their place.
void MakeUnits(uint32_t* row, int32_t width, int32_t depth) {
  const auto convert = [=](auto unitOf) {
    std::transform(row, row + width, row, [=](uint32_t word) { return uint32_t(unitOf(ColorOfWord(word))); });
  };
  switch (depth) {
    case 1:
      for (int32_t x = 0; x < width; x += 8) {
        uint32_t bits = 0;
        for (int32_t i = x; i < std::min(x + 8, width); ++i) {
          if (GreyOfColor(ColorOfWord(row[i])) < 128) bits |= 0x80u >> (i - x);
        }
        row[x / 8] = bits;
      }
      return;
    case 8:
      return convert([](ColorARGB color) { return 255 - GreyOfColor(color); });
    case -8:
      return convert(IndexOfColor);
    case 16:
      return convert(
          [](ColorARGB color) { return color.red >> 3 << 10 | color.green >> 3 << 5 | color.blue >> 3; });
  }
}

void PutUncompressed(FileSpec* movie, const MovieTrackRec& track, uint32_t* pixels, uint32_t) {
  for (int32_t y = 0; y < track.height; ++y, pixels += track.width) {
    MakeUnits(pixels, track.width, track.depth);
    PutMovieRow(movie, track, pixels);
  }
}

void PutJpeg(FileSpec* movie, const MovieTrackRec& track, uint32_t* pixels, uint32_t quality) {
  const std::vector<uint8_t> file = CompressJpeg(pixels, track.width, track.height, quality);
  if (file.empty()) return ReportSystemError(FourCC("QTUT"), 72, 1, movie);
  BfioWriteBytes(movie, file.data(), file.size());
}

void PutPng(FileSpec* movie, const MovieTrackRec& track, uint32_t* pixels, uint32_t) {
  BeginPng(movie, track.width, track.height, track.depth == 32);
  for (int32_t y = 0; y < track.height; ++y, pixels += track.width) PutPngRow(pixels);
  EndPng();
}

struct Compressor {
  uint32_t codec;
  int32_t smallestDepth, largestDepth;
  void (*put)(FileSpec* movie, const MovieTrackRec& track, uint32_t* pixels, uint32_t quality);
};
constexpr Compressor kCompressors[] = {
    {FourCC("rle "), 1, 32, PutUncompressed},
    {FourCC("raw "), 1, 32, PutUncompressed},
    {FourCC("jpeg"), 24, 24, PutJpeg},
    {FourCC("png "), 24, 32, PutPng},
};

// Settings know 8 as colours of a palette, greys as 32 more than their bits, and leave the choice with 0.
int32_t DepthOfMovie(const Compressor& compressor, uint32_t depth) {
  if (depth > 32 && compressor.smallestDepth == 1) return 8;
  if (depth == 0 || depth > 32) return 24;
  const int32_t bits = std::clamp(int32_t(depth), compressor.smallestDepth, compressor.largestDepth);
  if (bits == 1) return 1;
  if (bits <= 8) return -8;
  return bits <= 16 ? 16 : bits <= 24 ? 24 : 32;
}

const Compressor* FindCompressor(uint32_t codec) {
  const auto* compressor = std::ranges::find(kCompressors, codec, &Compressor::codec);
  return compressor == std::end(kCompressors) ? nullptr : compressor;
}

}  // namespace

bool KeepsAlpha(const MovieSettingsRec& settings) {
  const Compressor* compressor = FindCompressor(settings.codec);
  return compressor && DepthOfMovie(*compressor, settings.depth) == 32;
}

void SetCodec(MovieTrackRec& track, const MovieSettingsRec& settings, const FileSpec* movie) {
  const Compressor* compressor = FindCompressor(settings.codec);
  if (!compressor) {
    return ReportInternalError(0, 5, int32_t(settings.codec), movie);
  }
  track.codec = settings.codec;
  track.depth = DepthOfMovie(*compressor, settings.depth);
  track.palette = kPalette.data();
}

void AppendPicture(FileSpec* movie, MovieTrackRec& track, uint32_t* pixels, uint32_t quality) {
  BeginMovieSample(movie, track);
  if (!errors.AbortFlag) FindCompressor(track.codec)->put(movie, track, pixels, quality);
  EndMovieSample(movie, track);
}

}  // namespace engine
