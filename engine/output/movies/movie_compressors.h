#pragma once

#include "engine/output/movies/movie_file.h"

// How pictures become the samples of a movie.
namespace engine {

struct MovieSettingsRec;

// Codec, depth and palette as the settings ask for them. An unknown codec stops the run.
void SetCodec(MovieTrackRec& track, const MovieSettingsRec& settings, const FileSpec* movie);

// Whether a movie with these settings has transparent pixels.
bool KeepsAlpha(const MovieSettingsRec& settings);

// Changes the pixels, which are colour words.
void AppendPicture(FileSpec* movie, MovieTrackRec& track, uint32_t* pixels, uint32_t quality);

}  // namespace engine
