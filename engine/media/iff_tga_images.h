#pragma once

#include "engine/media/picture_info.h"

namespace engine {

struct FileSpec;

// IFF ILBM and Targa pictures, known by ".IFF" or ".TGA" anywhere in their names. Depth 32.
bool OpenIffTgaMap(FileSpec* file, PictureInfo& info);
bool ReadIffTgaMap(FileSpec* file, const PictureInfo& info, uint8_t* pixels);

// The two formats, whatever the name.
bool ReadIlbmHeader(FileSpec* file, PictureInfo& info);
bool ReadIlbmBody(FileSpec* file, const PictureInfo& info, uint8_t* pixels);
bool ReadTargaHeader(FileSpec* file, PictureInfo& info);
bool ReadTargaBody(FileSpec* file, const PictureInfo& info, uint8_t* pixels);

}  // namespace engine
