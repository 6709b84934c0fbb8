#pragma once

#include <span>
#include <string_view>

#include "engine/output/movies/movie_file.h"
#include "engine/runtime/buffered_file.h"

// The 'moov' of a movie, a tree of atoms: u32 size with these 8 bytes, u32 type, content.
namespace engine {

// An atom that holds all that is written while it lives.
class MovieAtom {
 public:
  MovieAtom(FileSpec* file, uint32_t type);
  ~MovieAtom() { BfioWriteLongAt(file, uint32_t(BfioWriteLength(file) - start), start); }
  MovieAtom(const MovieAtom&) = delete;

 private:
  FileSpec* file;
  int64_t start;
};

// PICT files hold this too.
void WritePictureDescription(FileSpec* file, const MovieTrackRec& track, uint32_t dataSize = 0);

// What a track is when it is not the only one, of pictures.
struct TrackKind {
  uint32_t number = 1;
  bool enabled = true;
  uint32_t mediaType = FourCC("vide");
  std::string_view handler = "Apple Video Media Handler";
  std::span<const uint8_t> description = {};  // of the samples, whole; none: they are pictures
};

// Samples are given by the track record, whose sizes and time also count for a track without pictures.
void WriteMovieHeader(FileSpec* file, const MovieTrackRec& track, uint32_t nextTrack = 2);
void WriteMovieTrack(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind = {});

// The 'moov' of a movie with one track.
void WriteMovieAtoms(FileSpec* file, const MovieTrackRec& track);

// ---- What a reader expects again ----

inline constexpr uint32_t kMovieMatrix[] = {0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000};

struct StoredMovieDepth {
  uint16_t depth, colorTable;
};
constexpr StoredMovieDepth DepthInMovie(int32_t depth) {
  if (depth == -8) return {8, 0};  // the colours follow
  if (depth == 8) return {40, 40};
  if (depth == 1) return {1, 1};
  return {uint16_t(depth), 0xFFFF};
}

constexpr uint16_t ChannelInMovie(uint8_t channel) {
  return channel == 255 ? 0xFFFF : uint16_t(channel << 8);
}

}  // namespace engine
