#include <algorithm>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "engine/media/codecs/codec_module.h"
#include "engine/media/codecs/ffmpeg_library.h"

extern "C" {
#include <libavcodec/bsf.h>
}

namespace engine {
namespace {

// The library has encoders of its own for all that movies of the engine may hold. It prefers them to those of
// others, some of which exist under the GPL only.
const AVCodec* FindEncoder(uint32_t codec) {
  const AVCodecTag* const tags[] = {avformat_get_mov_video_tags(), nullptr};
  return avcodec_find_encoder(av_codec_get_id(tags, SwappedWord(codec)));
}

// Sorenson Video has colours for squares of four pixels, and packs blocks of 16 of them. The encoder leaves
// out the block that begins with a cut square, which turns green.
bool LeavesEdgeOut(const AVCodec& encoder, int32_t side) {
  constexpr int32_t kSquare = 4, kBlock = 16 * kSquare;
  const int32_t rest = side % kBlock;
  return encoder.id == AV_CODEC_ID_SVQ1 && rest > 0 && rest < kSquare;
}

// ---- Pixels ----

// Some store whole blocks, and leave it to the movie to say how much of them is seen.
int32_t SideInBlocks(int32_t side, const AVCodec& encoder) {
  constexpr int32_t kBlock = 4;
  const bool hasBlocks =
      encoder.id == AV_CODEC_ID_CINEPAK || encoder.id == AV_CODEC_ID_RPZA || encoder.id == AV_CODEC_ID_SMC;
  return hasBlocks ? (side + kBlock - 1) / kBlock * kBlock : side;
}

AVPixelFormat FormatOfUnits(int32_t depth) {
  switch (depth) {
    case -8:
      return AV_PIX_FMT_PAL8;
    case 16:
      return AV_PIX_FMT_RGB555;
    case 24:
      return AV_PIX_FMT_0RGB;
    default:
      return AV_PIX_FMT_ARGB;
  }
}

// The most usual one comes first.
const AVPixelFormat* FormatsOf(const AVCodec& encoder) {
#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(61, 13, 100)
  const void* formats = nullptr;
  avcodec_get_supported_config(nullptr, &encoder, AV_CODEC_CONFIG_PIX_FORMAT, 0, &formats, nullptr);
  return static_cast<const AVPixelFormat*>(formats);
#else
  return encoder.pix_fmts;
#endif
}

AVPixelFormat FormatForEncoder(const AVCodec& encoder, const MoviePicture& picture) {
  if (picture.depth == 32) {
    return avcodec_find_best_pix_fmt_of_list(FormatsOf(encoder), AV_PIX_FMT_ARGB, true, nullptr);
  }
  switch (picture.codec) {
    case FourCC("dvcp"):
      return AV_PIX_FMT_YUV420P;
    case FourCC("mjpa"):
      return AV_PIX_FMT_YUVJ422P;
    default:
      return FormatsOf(encoder)[0];
  }
}

Ffmpeg<AVFrame> NewFrame(AVPixelFormat format, int32_t width, int32_t height) {
  Ffmpeg<AVFrame> frame(av_frame_alloc());
  if (!frame) return nullptr;
  frame->format = format;
  frame->width = width;
  frame->height = height;
  return av_frame_get_buffer(frame.get(), 0) < 0 ? nullptr : std::move(frame);
}

template <class Unit>
void CopyUnits(const MoviePicture& picture, AVFrame& frame) {
  for (int32_t y = 0; y < frame.height; ++y) {
    const uint32_t* const from = picture.units + int64_t{std::min(y, picture.height - 1)} * picture.width;
    auto* const to = reinterpret_cast<Unit*>(frame.data[0] + int64_t{y} * frame.linesize[0]);
    std::copy_n(from, picture.width, to);
    std::fill(to + picture.width, to + frame.linesize[0] / sizeof(Unit), Unit(from[picture.width - 1]));
  }
}

// The library looks behind the rows of a frame, which have room there: their last pixels go on.
Ffmpeg<AVFrame> FrameOfUnits(const MoviePicture& picture, int32_t width, int32_t height) {
  Ffmpeg<AVFrame> frame = NewFrame(FormatOfUnits(picture.depth), width, height);
  if (!frame) return nullptr;
  switch (picture.depth) {
    case -8:
      CopyUnits<uint8_t>(picture, *frame);
      for (int i = 0; i < 256; ++i) {
        const ColorARGB color = picture.palette[i];
        const uint32_t word = 0xFF000000 | color.red << 16 | color.green << 8 | color.blue;
        reinterpret_cast<uint32_t*>(frame->data[1])[i] = word;
      }
      break;
    case 16:
      CopyUnits<uint16_t>(picture, *frame);
      break;
    default:
      CopyUnits<uint32_t>(picture, *frame);
  }
  return frame;
}

Ffmpeg<AVFrame> Convert(Ffmpeg<AVFrame> frame, AVPixelFormat format) {
  if (!frame || frame->format == format) return frame;
  const int32_t width = frame->width, height = frame->height;
  Ffmpeg<AVFrame> converted = NewFrame(format, width, height);
  const Ffmpeg<SwsContext> converter(
      sws_getContext(width, height, AVPixelFormat(frame->format), width, height, format,
                     SWS_BILINEAR | SWS_ACCURATE_RND | SWS_BITEXACT, nullptr, nullptr, nullptr));
  if (!converted || !converter) return nullptr;
  sws_scale(converter.get(), frame->data, frame->linesize, 0, height, converted->data, converted->linesize);
  return converted;
}

// ---- Compression ----

Ffmpeg<AVCodecContext> OpenEncoder(const AVCodec& encoder, AVPixelFormat format, int32_t width,
                                   int32_t height, int quality) {
  Ffmpeg<AVCodecContext> context(avcodec_alloc_context3(&encoder));
  if (!context) return nullptr;
  context->width = SideInBlocks(width, encoder);
  context->height = SideInBlocks(height, encoder);
  context->pix_fmt = format;
  context->time_base = {1, 25};  // one frame tells no time, but some must have it
  context->thread_count = 1;
  context->flags |= AV_CODEC_FLAG_QSCALE;
  context->global_quality = quality;
  AVDictionary* options = nullptr;
  if (encoder.id == AV_CODEC_ID_CINEPAK) {
    // Each strip has its own colours. To look for the best number of strips takes three times as long, and
    // finds worse pictures.
    const int strips = std::clamp(context->height / 16, 1, 16);
    av_dict_set_int(&options, "min_strips", strips, 0);
    av_dict_set_int(&options, "max_strips", strips, 0);
  }
  const int result = avcodec_open2(context.get(), &encoder, &options);
  av_dict_free(&options);
  return result < 0 ? nullptr : std::move(context);
}

// Motion JPEG A tells where the parts of each picture lie.
bool AddPlacesOfParts(const AVCodecContext& encoder, AVPacket& packet) {
  AVBSFContext* filter = nullptr;
  const bool isDone = av_bsf_alloc(av_bsf_get_by_name("mjpegadump"), &filter) >= 0 &&
                      avcodec_parameters_from_context(filter->par_in, &encoder) >= 0 &&
                      av_bsf_init(filter) >= 0 && av_bsf_send_packet(filter, &packet) >= 0 &&
                      av_bsf_receive_packet(filter, &packet) >= 0;
  av_bsf_free(&filter);
  return isDone;
}

}  // namespace

bool CanCompress(uint32_t codec, int32_t width, int32_t height) {
  const FfmpegLog log;
  const AVCodec* const encoder = FindEncoder(codec);
  if (!encoder || width == 0) return encoder;
  if (LeavesEdgeOut(*encoder, width) || LeavesEdgeOut(*encoder, height)) return false;
  const MoviePicture picture = {.codec = codec, .width = width, .height = height};
  return OpenEncoder(*encoder, FormatForEncoder(*encoder, picture), width, height, 0) != nullptr;
}

std::vector<uint8_t> CompressPicture(const MoviePicture& picture, uint32_t quality) {
  constexpr uint32_t kBest = 1024, kCoarsest = 31;  // steps between the values that are left
  const FfmpegLog log;
  const AVCodec* const encoder = FindEncoder(picture.codec);
  if (!encoder) return {};
  const auto step = int(FF_QP2LAMBDA * (1 + (kBest - std::min(quality, kBest)) * (kCoarsest - 1) / kBest));
  const AVPixelFormat format = FormatForEncoder(*encoder, picture);
  const Ffmpeg<AVCodecContext> context = OpenEncoder(*encoder, format, picture.width, picture.height, step);
  const Ffmpeg<AVFrame> frame =
      context ? Convert(FrameOfUnits(picture, context->width, context->height), format) : nullptr;
  const Ffmpeg<AVPacket> packet(av_packet_alloc());
  if (!frame || !packet) return {};
  frame->quality = step;
  if (avcodec_send_frame(context.get(), frame.get()) < 0) return {};
  avcodec_send_frame(context.get(), nullptr);  // nothing follows
  if (avcodec_receive_packet(context.get(), packet.get()) < 0) return {};
  if (picture.codec == FourCC("mjpa") && !AddPlacesOfParts(*context, *packet)) return {};
  return {packet->data, packet->data + packet->size};
}

}  // namespace engine
