#pragma once

#include "engine/media/file_bytes.h"
#include "engine/media/picture_info.h"

namespace engine {

bool JpegInfo(Bytes file, PictureInfo& info);
bool ReadJpeg(Bytes file, const PictureInfo& info, uint8_t* pixels);

// A strip or tile of a TIFF file. Others have its tables, unless there are none of them.
struct JpegPart {
  int32_t width, rows;
  int samples;          // of a pixel
  bool hasVideoColors;  // which become red, green and blue
};
bool UnpackJpeg(Bytes tables, Bytes packed, const JpegPart& part, uint8_t* samples);

}  // namespace engine
