#pragma once

#include <cstdint>

namespace engine {

// For pictures without anything behind their pixels: turns what passes through a pixel into transparency of
// the pixel itself. Takes and gives colour words; a pixel through which everything passes becomes empty.
uint32_t AdjustPixelAlpha(uint32_t color, uint32_t transmission);

}  // namespace engine
