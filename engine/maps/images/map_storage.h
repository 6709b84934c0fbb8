#pragma once

#include <cstdint>
#include <functional>

#include "common/four_char_code.h"
#include "engine/maps/images/map_cache.h"

namespace engine {

// An image may take its alpha from the alpha of a second one, its matte, which is read after it.
enum class MapPart { image, imageWithMatte, matte };

// Makes the map's pages for images of this size. What is missing has been reported, memory for the pages'
// descriptions under the given tag and number.
void AllocMapPages(CachedMapRec& map, int32_t width, int32_t height, int32_t errorNumber,
                   uint32_t moduleTag = FourCC("TRTN"));

// Writes the next rows into a buffer of zeros, in texels of the map, or of a matte: in pixels of four bytes,
// alpha first. Each row takes the width of the map.
using RowSource = std::function<void(uint8_t* rows, int32_t rowCount)>;
void StoreMapRows(CachedMapRec& map, uint32_t face, MapPart part, const RowSource& readRows);

}  // namespace engine
