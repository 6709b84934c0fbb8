#include "engine/media/codecs/decoded_frames.h"

namespace engine {

static AVCodecID IdOf(StillCodec codec) {
  switch (codec) {
    case StillCodec::bmp:
      return AV_CODEC_ID_BMP;
    case StillCodec::gif:
      return AV_CODEC_ID_GIF;
    case StillCodec::jpeg2000:
      return AV_CODEC_ID_JPEG2000;
    case StillCodec::sgi:
      return AV_CODEC_ID_SGI;
  }
  return AV_CODEC_ID_NONE;
}

// Null unless the whole picture is sound.
static Ffmpeg<AVFrame> Decode(StillCodec codec, Bytes file) {
  const FfmpegLog log;
  const Ffmpeg<AVCodecContext> decoder = OpenDecoder(IdOf(codec), nullptr);
  const Ffmpeg<AVPacket> packet(av_packet_alloc());
  Ffmpeg<AVFrame> decoded(av_frame_alloc());
  if (!decoder || !packet || !decoded || file.size() > INT32_MAX - AV_INPUT_BUFFER_PADDING_SIZE)
    return nullptr;
  packet->data = const_cast<uint8_t*>(file.data());
  packet->size = int(file.size());
  if (avcodec_send_packet(decoder.get(), packet.get()) < 0) return nullptr;
  avcodec_send_packet(decoder.get(), nullptr);  // nothing follows
  if (avcodec_receive_frame(decoder.get(), decoded.get()) < 0 || log.HasErrors()) return nullptr;
  return decoded;
}

// Some formats keep what we ask for behind the pixels, so the picture is decoded to describe it.
bool StillInfo(StillCodec codec, Bytes file, PictureInfo& info) {
  const FfmpegMemory memory;
  const Ffmpeg<AVFrame> decoded = Decode(codec, file);
  if (decoded) info = InfoOfFrame(*decoded, IdOf(codec));
  return decoded != nullptr;
}

bool ReadStill(StillCodec codec, Bytes file, const PictureInfo& info, uint8_t* pixels) {
  const FfmpegMemory memory;
  const Ffmpeg<AVFrame> decoded = Decode(codec, file);
  return decoded && CopyFrame(*decoded, info, pixels);
}

}  // namespace engine
