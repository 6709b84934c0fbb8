#pragma once

#include <functional>

#include "engine/maps/images/native_frame.h"

// For commands that make a picture of finished frames, which earlier ones have left. Errors carry the tag
// 'MBLR'.
namespace engine {

// What frames have in common; 0 where any will do.
struct FrameFormat {
  int32_t width = 0, height = 0, bitsPerPixel = 0;
};

// Up to the frame's rows. The format takes from it what was open; a frame that differs stops the run.
NativeFrame ReadFinishedFrame(FileSpec* file, FrameFormat& format);

// The same of a file's first frame; the result says how many there are.
uint32_t ReadBlurHeader(FileSpec* file, FrameFormat& format, NativeFrame& frame);

// The command's picture, of the same kind as this one. `writeRows` puts its rows into the file that it gets.
void WriteResult(FileSpec* output, const NativeFrame& picture,
                 const std::function<void(FileSpec*)>& writeRows);

}  // namespace engine
