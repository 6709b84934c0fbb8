#pragma once

#include "engine/output/pictures/row_writer.h"

// Frames as samples of a movie.
namespace engine {

void MovieBeginFrame(FileSpec* file);
void WriteMovieRows(FileSpec* file, const FinishedBand& band);
void MovieEndFrame(FileSpec* file);

}  // namespace engine
