#pragma once

#include "engine/output/movies/movies.h"

namespace engine {

// Stops the run when the settings ask for a codec that PICT files can't have.
void CheckPictCodec(const MovieSettingsRec& settings, const FileSpec* pict);

// Compresses a PICT file in place.
void QtutCompressPict(const MovieSettingsRec& settings, FileSpec* pict, ShowCompressed* show);

}  // namespace engine
