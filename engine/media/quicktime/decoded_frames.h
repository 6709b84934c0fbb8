#pragma once

#include "engine/media/picture_info.h"
#include "engine/media/quicktime/ffmpeg_library.h"

// What the decoders of pictures and of movies have in common.
namespace engine {

// Null when there is no such decoder. Parameters may be null.
Ffmpeg<AVCodecContext> OpenDecoder(AVCodecID codec, const AVCodecParameters* parameters);

// Not valid when the frame can't be copied.
PictureInfo InfoOfFrame(const AVFrame& decoded, AVCodecID codec);

// Converts to the depth that is asked for.
bool CopyFrame(const AVFrame& decoded, const PictureInfo& info, uint8_t* pixels);

}  // namespace engine
