#include "engine/output/movies/panorama_file.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "engine/output/movies/movie_atoms.h"
#include "engine/output/movies/movie_compressors.h"
#include "engine/output/pictures/native_image.h"
#include "engine/output/pictures/pict_compression.h"
#include "engine/output/pictures/pict_file.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/run_state.h"

namespace engine {
namespace {

// ---- Movies ----
//
// The tiles are the frames of a track that only viewers of panoramas look at. What they need to know stands
// in a track of their own.

using Bytes = std::vector<uint8_t>;

template <Number... T>
void Append(Bytes& bytes, T... numbers) {
  const auto append = [&](auto number) {
    bytes.resize(bytes.size() + sizeof number);
    StoreBigEndian(bytes.data() + bytes.size() - sizeof number, number);
  };
  (append(numbers), ...);
}
void AppendZeros(Bytes& bytes, size_t count) { bytes.resize(bytes.size() + count); }

// From the horizon to the upper edge, in degrees with 16 bits behind the point. Viewers know this factor.
uint32_t TopTilt(const PanoramaSize& size) {
  const double angle = std::atan(4.0 * size.columns / size.rows) * 180 / std::numbers::pi;
  return uint32_t(RoundToInt(float(angle * 65535)));
}

Bytes DescribePanorama(const PanoramaSize& size, uint32_t tilesTrack) {
  constexpr uint32_t kSize = 152, kFullTurn = 360 << 16;
  constexpr uint16_t kDepth = 32, kHotSpotDepth = 8, kNone = 0;
  const uint32_t topTilt = TopTilt(size);
  Bytes bytes;
  Append(bytes, kSize, FourCC("pano"));
  AppendZeros(bytes, 12);  // with the versions
  Append(bytes, tilesTrack);
  AppendZeros(bytes, 68);
  Append(bytes, 0, kFullTurn, topTilt, 0 - topTilt, 0, 0);  // pan, tilt, zoom
  Append(bytes, size.columns, size.rows, PanoramaSize::kTiles);
  Append(bytes, kNone, uint16_t(1), uint16_t(PanoramaSize::kTiles), kDepth);  // tiles across and down
  AppendZeros(bytes, 14);                                                     // no hot spots
  Append(bytes, kHotSpotDepth);
  return bytes;
}

// Where the viewer begins: straight ahead.
Bytes PanoramaHeader(const PanoramaSize& size) {
  constexpr uint32_t kSize = 64;
  Bytes bytes;
  Append(bytes, kSize, FourCC("pHdr"), 0, 0, 0, RoundToInt(1.5 * TopTilt(size)));
  AppendZeros(bytes, 40);
  return bytes;
}

void WriteTiles(FileSpec* file, const Panorama& panorama, MovieTrackRec& track) {
  for (int32_t i = 0; i < PanoramaSize::kTiles && CheckHostCallback(); ++i) {
    uint32_t* const tile = panorama.pixels + size_t(i) * track.width * track.height;
    AppendPicture(file, track, tile, {.best = run.choice.movieSettings.spatialQuality});
  }
}

void WriteTracks(FileSpec* file, const PanoramaSize& size, const MovieTrackRec& tiles,
                 const MovieTrackRec& scene) {
  constexpr uint32_t kTilesTrack = 1, kSceneTrack = 2;
  const MovieAtom movie(file, FourCC("moov"));
  WriteMovieHeader(file, tiles, kSceneTrack + 1);
  WriteMovieTrack(file, tiles, {.number = kTilesTrack, .enabled = false});
  WriteMovieTrack(file, scene,
                  {.number = kSceneTrack,
                   .mediaType = FourCC("STpn"),
                   .handler = "",
                   .description = DescribePanorama(size, kTilesTrack)});
  const MovieAtom userData(file, FourCC("udta"));
  const MovieAtom kind(file, FourCC("ctyp"));
  BfioWriteLong(file, FourCC("STpn"));
}

void WriteMovie(FileSpec* file, const Panorama& panorama) {
  constexpr uint32_t kTileDuration = 60;
  const PanoramaSize& size = panorama.size;
  MovieTrackRec tiles = {.width = size.columns, .height = size.TileHeight(), .sampleDuration = kTileDuration};
  MovieTrackRec scene = {.codec = FourCC("pano"),
                         .width = 400,
                         .height = 300,
                         .sampleDuration = PanoramaSize::kTiles * kTileDuration};
  SetCodec(tiles, run.choice.movieSettings, file);
  if (errors.AbortFlag || !OpenMovie(file, tiles)) return;
  scene.wayBack = tiles.wayBack;  // all samples wait in one place
  WriteTiles(file, panorama, tiles);
  BeginMovieSample(file, scene);
  const Bytes header = PanoramaHeader(size);
  BfioWriteBytes(file, header.data(), header.size());
  EndMovieSample(file, scene);
  CloseMovie(file, tiles, [&] { WriteTracks(file, size, tiles, scene); });
  FreeMovieTables(scene);
}

// ---- Pictures ----

void WritePict(FileSpec* file, const Panorama& panorama) {
  const PanoramaSize& size = panorama.size;
  const PictFormat format = {.width = size.columns, .height = size.rows, .depth = 24};
  BeginPictFile(file, format);
  for (int32_t row = 0; row < size.rows && CheckHostCallback(); ++row) {
    PutPictRow(file, format, panorama.pixels + size_t(row) * size.columns);
  }
  EndPictFile(file);
  if (errors.AbortFlag || !run.choice.hasMovieSettings) return;
  QtutCompressPict(run.choice.movieSettings, file, [](double) { CheckHostCallback(); });
}

}  // namespace

void WritePanorama(FileSpec* file, const Panorama& panorama) {
  if (run.choice.movie) return WriteMovie(file, panorama);
  if (run.choice.pict) return WritePict(file, panorama);
  const auto& [size, background, pixels] = panorama;
  if (size.rows > INT16_MAX) return ReportInternalError(FourCC("QVRW"), 48, size.rows, file);
  WriteNativeImage(file, {size.columns, size.rows, background, pixels});
}

}  // namespace engine
