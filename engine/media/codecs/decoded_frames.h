#pragma once

#include "engine/media/codecs/codec_module.h"
#include "engine/media/codecs/ffmpeg_library.h"

// What the decoders of pictures and of movies have in common.
namespace engine {

inline CodecHost codecHost;

// While this lives, no block of the library is larger than a file may ask for.
class FfmpegMemory {
 public:
  FfmpegMemory();
  ~FfmpegMemory();
  FfmpegMemory(const FfmpegMemory&) = delete;
};

// Null when there is no such decoder. Parameters may be null.
Ffmpeg<AVCodecContext> OpenDecoder(AVCodecID codec, const AVCodecParameters* parameters);

// Not valid when the frame can't be copied.
PictureInfo InfoOfFrame(const AVFrame& decoded, AVCodecID codec);

// Converts to the depth that is asked for.
bool CopyFrame(const AVFrame& decoded, const PictureInfo& info, uint8_t* pixels);

}  // namespace engine
