#include "engine/media/codecs/codec_module.h"

#include "engine/media/codecs/decoded_frames.h"

const engine::CodecModule* OpenCodecModule(const engine::CodecHost* host) {
  using namespace engine;
  static constexpr CodecModule kModule = {StillInfo,      ReadStill,   MovieInfo,
                                          ReadMovieFrame, CanCompress, CompressPicture};
  codecHost = *host;
  return &kModule;
}
