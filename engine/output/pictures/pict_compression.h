#pragma once

#include "engine/output/movies/movies.h"

namespace engine {

// Compresses a PICT file in place.
void QtutCompressPict(const MovieSettingsRec& settings, FileSpec* pict, ShowCompressed* show);

}  // namespace engine
