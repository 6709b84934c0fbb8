#pragma once

#include "engine/runtime/run_state.h"

// What a movie compressor does with finished frames. Errors carry the tag 'QTUT'.
namespace engine {

struct FileSpec;
struct NativeFrame;

MovieSettingsRec DefaultMovieSettings(bool uncompressed);

// The next frame of a file in the engine's own format, up to its rows. It must be a picture.
NativeFrame ReadPictureHeader(FileSpec* file);

// Told how much is done, from 0 to 1.
using ShowCompressed = void(double share);

// Appends all frames of a file in the engine's own format to a movie.
bool QtutCompressMovieFrame(const MovieSettingsRec& settings, FileSpec* frames, FileSpec* movie,
                            ShowCompressed* show);

// Gives the second movie the sound of the first.
void QtutAssembleMovie(FileSpec* soundSource, FileSpec* movie, uint32_t options);

}  // namespace engine
