#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// The finished picture on its way to disk: opened once a frame, then written band by band from the top. A
// frame that fails leaves no new file, and no new frame in an animation that was there before.
namespace engine {

struct FileSpec;

void OpenOutputImage(FileSpec* file);

// Rows of colour words, or of floats for depth pictures; they are not kept. Where nothing was drawn it does
// not matter what they hold, except in line drawings.
void WriteOutputRows(FileSpec* file, uint32_t** rows, const Rect& band, bool hasPixels, bool showProgress);
void CloseOutputImage(FileSpec* file);

}  // namespace engine
