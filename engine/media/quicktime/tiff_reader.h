#pragma once

#include "engine/media/file_bytes.h"
#include "engine/media/picture_info.h"

namespace engine {

bool TiffInfo(Bytes file, PictureInfo& info);
bool ReadTiff(Bytes file, const PictureInfo& info, uint8_t* pixels);  // in its own depth or in 32

}  // namespace engine
