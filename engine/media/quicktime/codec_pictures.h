#pragma once

#include "engine/media/file_bytes.h"
#include "engine/media/picture_info.h"
#include "engine/media/quicktime/ffmpeg_library.h"

// Still pictures whose files a decoder takes whole. Of several pictures in a file the first counts.
namespace engine {

bool CodecPictureInfo(AVCodecID codec, Bytes file, PictureInfo& info);
bool ReadCodecPicture(AVCodecID codec, Bytes file, const PictureInfo& info, uint8_t* pixels,
                      AVColorRange range = AVCOL_RANGE_UNSPECIFIED);  // for files that tell none

}  // namespace engine
