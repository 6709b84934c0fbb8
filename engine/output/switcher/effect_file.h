#pragma once

#include "engine/output/pictures/row_writer.h"

// Frames as data for a video switcher, which tell it line by line how to key, fill and warp its live
// pictures. They go to the sink of effect_sink.h when there is one, otherwise into a file.
namespace engine {

void EFXFileBeginFrame(FileSpec* file);
void CompileEFX(FileSpec* file, const FinishedBand& band);
void EFXFileEndFrame(FileSpec* file);

}  // namespace engine
