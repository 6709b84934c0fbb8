#pragma once

#include <cstdint>

#include "engine/runtime/run_state.h"

namespace engine {

struct FileSpec;

MovieSettingsRec DefaultMovieSettings(bool uncompressed);

// Gives the second movie the sound of the first.
void QtutAssembleMovie(FileSpec* soundSource, FileSpec* movie, uint32_t options);
void QtutStopQuickTime();

struct ObjectMovieRec {
  uint32_t words[5] = {};
  float values[5] = {};
};
void QvrwMakeObjectMovie(FileSpec* output, const ObjectMovieRec& settings);
void QvrwWarpPanorama(FileSpec* source, FileSpec* output);

}  // namespace engine
