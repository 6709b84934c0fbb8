#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Whole parts of a map at once, for those who convert or measure it, past the frames of the page cache. They
// see the image's cached map.
namespace engine {

struct MapImageRec;

// A part of one face, null for all of it, in new memory of the general heap; null when that fails or the face
// has no pages.
uint8_t* TcnvReadRect(const MapImageRec& image, uint32_t face, const Rect* rect);

bool TcnvWriteRect(const MapImageRec& image, uint32_t face, const uint8_t* pixels);  // the whole face

}  // namespace engine
