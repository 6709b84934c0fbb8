#pragma once

#include <cstdint>

// Commands that work on finished frames.
namespace engine {

struct FileSpec;

// The mean of all frames of a file, which is used up. The first and last ones, as many as the ramp says, fade
// in and out.
void MblrBlurFrames(FileSpec* source, FileSpec* output, uint32_t ramp);

// Spreads the picture of what glows over `base`, another picture of the same size; null: over nothing.
void MblrGlowFrame(FileSpec* glow, FileSpec* base, FileSpec* output, float size, float intensity);

void CvtiConvertSequence(FileSpec* file);

}  // namespace engine
