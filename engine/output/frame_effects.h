#pragma once

#include <cstdint>

// Commands that work on finished frames.
namespace engine {

struct FileSpec;

void MblrBlurFrames(FileSpec* source, FileSpec* output, uint32_t subFrames);
void MblrGlowFrame(FileSpec* source, FileSpec* glowSource, FileSpec* output, float amount, float size);
void CvtiConvertSequence(FileSpec* file);

}  // namespace engine
