#pragma once

#include "engine/media/file_bytes.h"
#include "engine/media/picture_info.h"

// Photoshop documents. Their layers are not read, but the picture that these make up together.
namespace engine {

bool PsdInfo(Bytes file, PictureInfo& info);
bool ReadPsd(Bytes file, const PictureInfo& info, uint8_t* pixels);  // in its own depth or in 32

}  // namespace engine
