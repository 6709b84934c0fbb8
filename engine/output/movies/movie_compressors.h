#pragma once

#include "engine/output/movies/movie_file.h"

// How pictures become the samples of a movie.
namespace engine {

struct MovieSettingsRec;

// Stops the run when the settings ask for a codec that can't be written, or not in that size. Width 0: any.
void CheckCodec(const MovieSettingsRec& settings, int32_t width, int32_t height, const FileSpec* movie);

// Codec, depth and palette as the settings ask for them, after that check.
void SetCodec(MovieTrackRec& track, const MovieSettingsRec& settings, const FileSpec* movie);

// Whether a movie with these settings has transparent pixels.
bool KeepsAlpha(const MovieSettingsRec& settings);

// From 0 to 1024. Where a sample has a limit, the best gives way, down to the worst one.
struct SampleQuality {
  uint32_t best, worst = 0;
  uint64_t mostBytes = UINT64_MAX;
};

// Changes the pixels, which are colour words.
void AppendPicture(FileSpec* movie, MovieTrackRec& track, uint32_t* pixels, const SampleQuality& quality);

// The same with units of the movie's depth, as pixel_kinds.h has them.
void AppendUnits(FileSpec* movie, MovieTrackRec& track, uint32_t* units, const SampleQuality& quality);

}  // namespace engine
