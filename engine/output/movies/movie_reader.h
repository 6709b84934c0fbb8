#pragma once

#include "engine/output/movies/movie_file.h"

namespace engine {

// Answers where the samples of a movie end, with their tables and the 'moov' in the record, which stay empty
// when it has no frame. Reports a movie of another kind than the record's. The file is open. Errors carry the
// tag 'QTIO'.
uint32_t ReadMovieTables(FileSpec* file, MovieTrackRec& track);

}  // namespace engine
