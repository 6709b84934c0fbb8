#pragma once

#include "engine/media/picture_info.h"

// Pictures with light beyond white, known by the ends of their names. Readers of files that are not theirs
// answer false and report nothing.
namespace engine {

struct FileSpec;

bool ExrOpenMap(FileSpec* file, PictureInfo& info);  // OpenEXR, depths 49 and 65
bool ExrReadMap(FileSpec* file, const PictureInfo& info, uint8_t* pixels);

// Radiance pictures, depth 34.
struct RadianceHeader {
  int64_t dataOffset = 0;
  bool isXyz = false;  // colours are in the space of the eye, not of the screen
  float exposure = 1;
};
bool ReadRadianceHeader(FileSpec* file, PictureInfo& info, RadianceHeader& header);
bool ReadRadianceRows(FileSpec* file, const PictureInfo& info, const RadianceHeader& header, uint8_t* pixels);

}  // namespace engine
