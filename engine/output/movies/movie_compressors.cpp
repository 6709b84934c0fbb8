#include "engine/output/movies/movie_compressors.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "engine/media/quicktime.h"
#include "engine/media/quicktime/codec_library.h"
#include "engine/output/movies/codec_table.h"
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

// ---- Rows ----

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

// ---- Compressors ----

void PutRows(FileSpec* movie, const MovieTrackRec& track, uint32_t* units) {
  for (int32_t y = 0; y < track.height; ++y, units += track.width) PutMovieRow(movie, track, units);
}

void PutPng(FileSpec* movie, const MovieTrackRec& track, uint32_t* pixels) {
  BeginPng(movie, track.width, track.height, track.depth == 32);
  for (int32_t y = 0; y < track.height; ++y, pixels += track.width) PutPngRow(pixels);
  EndPng();
}

// Empty when it fails.
std::vector<uint8_t> Compress(const Codec& codec, const MovieTrackRec& track, const uint32_t* units,
                              uint32_t quality) {
  if (codec.compressor == Compressor::jpeg) return CompressJpeg(units, track.width, track.height, quality);
  return LoadCodecs()->compressPicture(
      {track.codec, track.width, track.height, track.depth, units, track.palette}, quality);
}

// As good as the size allows. Most frames are like the last one, so that its quality comes first, and stays
// while it leaves little room.
std::vector<uint8_t> CompressWithin(const SampleQuality& wanted, const Codec& codec,
                                    const MovieTrackRec& track, const uint32_t* units) {
  constexpr uint32_t kStep = 32;  // nobody sees a smaller one
  const uint64_t most = wanted.mostBytes;
  const uint32_t worst = std::min(wanted.worst, wanted.best);
  uint32_t tooGood = wanted.best + kStep;
  uint32_t& quality = run.animation.movieQuality;
  quality = std::clamp(quality, worst, wanted.best);
  std::vector<uint8_t> sample = Compress(codec, track, units, quality);
  if (sample.size() <= most && sample.size() > most / 10 * 7) return sample;

  // Some codecs hardly shrink with less quality: where one step down is not enough, the next is the last.
  for (bool isFirst = true; sample.size() > most && quality > worst; isFirst = false) {
    const double share = double(most) / double(sample.size());
    tooGood = std::exchange(quality, isFirst ? std::max(uint32_t(quality * share), worst) : worst);
    sample = Compress(codec, track, units, quality);
  }
  // Up again: to the middle of what is left, but in small steps at first when all had room.
  uint32_t step = tooGood > wanted.best ? kStep : tooGood;
  for (; sample.size() <= most && tooGood - quality > kStep; step *= 2) {
    const uint32_t better = std::min({quality + step, (quality + tooGood) / 2, wanted.best});
    std::vector<uint8_t> larger = Compress(codec, track, units, better);
    if (larger.size() > most) {
      tooGood = better;
    } else {
      quality = better;
      sample = std::move(larger);
    }
  }
  return sample;
}

void PutCompressed(FileSpec* movie, const Codec& codec, const MovieTrackRec& track, const uint32_t* units,
                   const SampleQuality& quality) {
  const bool isLimited = codec.hasQuality && quality.mostBytes != UINT64_MAX;
  const std::vector<uint8_t> sample =
      isLimited ? CompressWithin(quality, codec, track, units) : Compress(codec, track, units, quality.best);
  if (sample.empty()) return ReportSystemError(FourCC("QTUT"), 72, 1, movie);
  BfioWriteBytes(movie, sample.data(), sample.size());
}

// Settings know 8 as colours of a palette, greys as 32 more than their bits, and leave the choice with 0.
int32_t DepthOfMovie(const Codec& codec, uint32_t depth) {
  if (depth > 32 && codec.smallestDepth == 1) return 8;
  const int32_t wanted = depth == 0 || depth > 32 ? 24 : int32_t(depth);
  const int32_t bits = std::clamp(wanted, codec.smallestDepth, codec.largestDepth);
  if (bits == 1) return 1;
  if (bits <= 8) return -8;
  return bits <= 16 ? 16 : bits <= 24 ? 24 : 32;
}

}  // namespace

void CheckCodec(const MovieSettingsRec& settings, int32_t width, int32_t height, const FileSpec* movie) {
  const Codec* const codec = FindCodec(settings.codec);
  const bool isInstalled = codec && codec->compressor == Compressor::installed;
  if (codec && (!isInstalled || LoadCodecs()->canCompress(codec->code, width, height))) return;
  std::string missing = NameOfCodec(settings.codec);
  if (width > 0) missing += " for " + std::to_string(width) + " x " + std::to_string(height);
  ReportInternalError(0, 5, missing, movie);
}

bool KeepsAlpha(const MovieSettingsRec& settings) {
  const Codec* const codec = FindCodec(settings.codec);
  return codec && DepthOfMovie(*codec, settings.depth) == 32;
}

void SetCodec(MovieTrackRec& track, const MovieSettingsRec& settings, const FileSpec* movie) {
  CheckCodec(settings, track.width, track.height, movie);
  if (errors.AbortFlag) return;
  track.codec = settings.codec;
  track.depth = DepthOfMovie(*FindCodec(settings.codec), settings.depth);
  track.palette = kPalette.data();
}

void AppendPicture(FileSpec* movie, MovieTrackRec& track, uint32_t* pixels, const SampleQuality& quality) {
  for (int32_t y = 0; y < track.height; ++y) {
    MakeUnits(pixels + int64_t{y} * track.width, track.width, track.depth);
  }
  AppendUnits(movie, track, pixels, quality);
}

void AppendUnits(FileSpec* movie, MovieTrackRec& track, uint32_t* units, const SampleQuality& quality) {
  BeginMovieSample(movie, track);
  if (errors.AbortFlag) return;
  const Codec& codec = *FindCodec(track.codec);
  switch (codec.compressor) {
    case Compressor::rows:
      PutRows(movie, track, units);
      break;
    case Compressor::png:
      PutPng(movie, track, units);
      break;
    default:
      PutCompressed(movie, codec, track, units, quality);
  }
  EndMovieSample(movie, track);
}

}  // namespace engine
