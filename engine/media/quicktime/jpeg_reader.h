#pragma once

#include "engine/media/file_bytes.h"
#include "engine/media/picture_info.h"

namespace engine {

bool JpegInfo(Bytes file, PictureInfo& info);
bool ReadJpeg(Bytes file, const PictureInfo& info, uint8_t* pixels);

}  // namespace engine
