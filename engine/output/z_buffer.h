#pragma once

#include "engine/output/row_writer.h"

// Renders for shadow buffers make no file: their depths go into the page cache, under the name of the output.
namespace engine {

void ZBufferBegin(FileSpec* file);
void WriteZBufferRows(const FinishedBand& band);
void ZBufferEnd();

}  // namespace engine
