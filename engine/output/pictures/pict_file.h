#pragma once

#include <cstdint>
#include <string_view>

#include "engine/runtime/math_types.h"

// Pictures as PICT files: version 2, with all pixels in one packed pixel map.
namespace engine {

struct FileSpec;

struct PictFormat {
  int32_t width = 0, height = 0;
  uint32_t depth = 24;                 // 1, 8, 16, 24, or 32 with alpha
  const ColorARGB* palette = nullptr;  // of 256 colours for depth 8; none: greys from white to black
};

// The rows go between the two, from the top. Their units are
//   1        bytes of 8 pixels, the leftmost in the highest bit       8   indexes into the palette
//   16       0RRRRRGGGGGBBBBB                                        24, 32   colour words
void BeginPictFile(FileSpec* file, const PictFormat& format);
void PutPictRow(FileSpec* file, const PictFormat& format, const uint32_t* units);
void EndPictFile(FileSpec* file);

// What all files of this version have there.
inline constexpr int64_t kPictMarkPosition = 522;
inline constexpr std::string_view kPictMark{"\0\x11\2\xFF", 4};

// The same up to what draws the pixels, which the caller writes in another way.
void BeginPictDrawing(FileSpec* file, int32_t width, int32_t height);

}  // namespace engine
