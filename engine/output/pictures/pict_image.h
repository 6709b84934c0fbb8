#pragma once

#include "engine/output/pictures/row_writer.h"

// Frames as PICT files, each in one of its own.
namespace engine {

void PictBegin(FileSpec* file);
void WritePictRows(FileSpec* file, const FinishedBand& band);
void PictEnd(FileSpec* file);

}  // namespace engine
