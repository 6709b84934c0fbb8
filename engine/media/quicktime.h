#pragma once

#include <cstdint>
#include <vector>

// What installed libraries do for movies and pictures that the engine writes.
namespace engine {

struct FileSpec;

// Loads them the first time. Where they are missing it is an error to ask.
bool QtutStartQuickTime();

// Colour words, without their alpha, as a JPEG file. Quality goes from 0 to 1024. Empty when it fails.
std::vector<uint8_t> CompressJpeg(const uint32_t* pixels, int32_t width, int32_t height, uint32_t quality);

}  // namespace engine
