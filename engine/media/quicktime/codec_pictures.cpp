#include "engine/media/quicktime/codec_pictures.h"

#include "engine/media/quicktime/decoded_frames.h"

namespace engine {

// Null unless the whole picture is sound.
static Ffmpeg<AVFrame> Decode(AVCodecID codec, Bytes file, AVColorRange range) {
  const FfmpegLog log;
  const Ffmpeg<AVCodecContext> decoder = OpenDecoder(codec, nullptr);
  const Ffmpeg<AVPacket> packet(av_packet_alloc());
  Ffmpeg<AVFrame> decoded(av_frame_alloc());
  if (!decoder || !packet || !decoded || file.size() > INT32_MAX - AV_INPUT_BUFFER_PADDING_SIZE)
    return nullptr;
  decoder->color_range = range;
  packet->data = const_cast<uint8_t*>(file.data());
  packet->size = int(file.size());
  if (avcodec_send_packet(decoder.get(), packet.get()) < 0) return nullptr;
  avcodec_send_packet(decoder.get(), nullptr);  // nothing follows
  if (avcodec_receive_frame(decoder.get(), decoded.get()) < 0 || log.HasErrors()) return nullptr;
  return decoded;
}

// Some formats keep what we ask for behind the pixels, so the picture is decoded to describe it.
bool CodecPictureInfo(AVCodecID codec, Bytes file, PictureInfo& info) {
  const Ffmpeg<AVFrame> decoded = Decode(codec, file, AVCOL_RANGE_UNSPECIFIED);
  if (decoded) info = InfoOfFrame(*decoded, codec);
  return decoded != nullptr;
}

bool ReadCodecPicture(AVCodecID codec, Bytes file, const PictureInfo& info, uint8_t* pixels,
                      AVColorRange range) {
  const Ffmpeg<AVFrame> decoded = Decode(codec, file, range);
  return decoded && CopyFrame(*decoded, info, pixels);
}

}  // namespace engine
