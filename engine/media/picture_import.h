#pragma once

#include "engine/media/picture_info.h"

// Pictures and movies in formats that installed libraries know. Whoever wants depth 32 of a deeper one
// changes the depth between the two calls. Errors carry the tag 'QTUT'.
namespace engine {

struct FileSpec;

// Still pictures: depth 32, or 16, 33, 48 and 64 for those with 16 bits in a channel. These too are read in
// depth 32 when a caller sets it.
bool QtutImageInfo(FileSpec* file, PictureInfo& info);  // false, and nothing reported, when none knows it
bool QtutReadImage(FileSpec* file, const PictureInfo& info, uint8_t* pixels);

// PICT files, depth 32.
bool QtutPictInfo(FileSpec* file, PictureInfo& info);
bool QtutReadPict(FileSpec* file, const PictureInfo& info, uint8_t* pixels);

// The same depths. Movies go round: a time beyond the end counts on from the start, and one before it back
// from the end.
bool QtutMovieInfo(FileSpec* file, PictureInfo& info);
bool QtutReadMovieFrame(FileSpec* file, const PictureInfo& info, double seconds, uint8_t* pixels);

}  // namespace engine
