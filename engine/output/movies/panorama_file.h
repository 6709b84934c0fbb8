#pragma once

#include "engine/output/movies/panorama_warp.h"
#include "engine/runtime/math_types.h"

namespace engine {

struct FileSpec;

struct Panorama {
  PanoramaSize size;
  ColorARGB background;
  uint32_t* pixels = nullptr;  // colour words
};

// Writes a new file in the format that the job asks for, which uses up the pixels.
void WritePanorama(FileSpec* file, const Panorama& panorama);

}  // namespace engine
