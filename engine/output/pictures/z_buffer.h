#pragma once

#include "engine/output/pictures/row_writer.h"

// Renders for shadow buffers make no file: their depths go into the page cache, under the name of the output.
namespace engine {

void ZBufferBegin(FileSpec* file);
void WriteZBufferRows(FileSpec* file, const FinishedBand& band);
void ZBufferEnd(FileSpec* file);

}  // namespace engine
