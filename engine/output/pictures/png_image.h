#pragma once

#include "engine/output/pictures/row_writer.h"

// Frames of 24 or 32 bits as PNG files.
namespace engine {

void PngImageOpen(FileSpec* file);
void PngRowWriter(FileSpec* file, const FinishedBand& band);
void PngImageClose(FileSpec* file);

}  // namespace engine
