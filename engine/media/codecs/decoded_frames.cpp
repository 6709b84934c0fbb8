#include "engine/media/codecs/decoded_frames.h"

#include <algorithm>
#include <climits>
#include <vector>

#include "engine/media/texel_rows.h"

extern "C" {
#include <libavutil/pixdesc.h>
}

namespace engine {

FfmpegMemory::FfmpegMemory() {
  constexpr uint64_t kForItself = 1 << 24;  // without which it opens nothing
  av_max_alloc(size_t(std::clamp<uint64_t>(codecHost.largestBlock(), kForItself, INT_MAX)));
}
FfmpegMemory::~FfmpegMemory() { av_max_alloc(INT_MAX); }

// Stands in front of the library's own function, to say which file is too large.
static int TakeFrameMemory(AVCodecContext* decoder, AVFrame* decoded, int flags) {
  const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(decoded->format));
  const int bits = format ? av_get_padded_bits_per_pixel(format) : 0;
  const uint64_t size = uint64_t(decoded->width) * uint64_t(decoded->height) * uint64_t(bits) / 8;
  return codecHost.allows(size) ? avcodec_default_get_buffer2(decoder, decoded, flags) : AVERROR(ENOMEM);
}

Ffmpeg<AVCodecContext> OpenDecoder(AVCodecID codec, const AVCodecParameters* parameters) {
  constexpr int64_t kMostPixels = int64_t(1) << 30;
  const AVCodec* kind = avcodec_find_decoder(codec);
  Ffmpeg<AVCodecContext> decoder(kind ? avcodec_alloc_context3(kind) : nullptr);
  if (!decoder || (parameters && avcodec_parameters_to_context(decoder.get(), parameters) < 0))
    return nullptr;
  decoder->max_pixels = kMostPixels;
  decoder->get_buffer2 = TakeFrameMemory;
  decoder->thread_count = 1;
  if (avcodec_open2(decoder.get(), kind, nullptr) < 0) return nullptr;
  return decoder;
}

namespace {

// ---- Channels ----

const AVPixFmtDescriptor& FormatOf(const AVFrame& decoded) {
  return *av_pix_fmt_desc_get(AVPixelFormat(decoded.format));
}

// Floating point is left to the readers of its own formats.
bool IsKnown(const AVFrame& decoded) { return FormatOf(decoded).comp[0].depth <= 16; }

// The channels of a frame of greys, of red, green and blue, or of a palette's colours.
class FrameChannels {
 public:
  explicit FrameChannels(const AVFrame& source) : frame(source), line(source.width) {}

  static bool HasColors(const AVFrame& decoded) {
    const AVPixFmtDescriptor& format = FormatOf(decoded);
    return format.nb_components <= 2 ||
           (format.flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_BAYER)) == AV_PIX_FMT_FLAG_RGB;
  }

  // A row's values in 16 bits, valid until the next call.
  std::span<const uint16_t> Row(Channel channel, int32_t row) {
    if (channel == kAlpha && !(format.flags & AV_PIX_FMT_FLAG_ALPHA)) {
      std::ranges::fill(line, 0xFFFF);
    } else if (format.flags & AV_PIX_FMT_FLAG_PAL) {
      Read(0, row);
      const auto* palette = reinterpret_cast<const uint32_t*>(frame.data[1]);
      const int shift = channel == kAlpha ? 24 : 16 - 8 * channel;
      for (uint16_t& value : line) value = WidenTo16Bits(palette[value] >> shift & 255, 8);
    } else {
      const int component = format.nb_components > 2 ? channel : channel == kAlpha ? 1 : 0;
      Read(component, row);
      const int bits = format.comp[component].depth;
      const uint32_t flip = frame.format == AV_PIX_FMT_MONOWHITE ? 1 : 0;
      for (uint16_t& value : line) value = WidenTo16Bits(value ^ flip, bits);
    }
    return line;
  }

 private:
  void Read(int component, int32_t row) {
    av_read_image_line2(line.data(), const_cast<const uint8_t**>(frame.data), frame.linesize, &format, 0, row,
                        component, frame.width, 0, sizeof line[0]);
  }

  const AVFrame& frame;
  const AVPixFmtDescriptor& format = FormatOf(frame);
  std::vector<uint16_t> line;
};

bool HasTransparentPixels(const AVFrame& decoded) {
  FrameChannels channels(decoded);
  for (int32_t row = 0; row < decoded.height; ++row) {
    if (std::ranges::any_of(channels.Row(kAlpha, row), [](uint16_t alpha) { return alpha != 0xFFFF; })) {
      return true;
    }
  }
  return false;
}

}  // namespace

PictureInfo InfoOfFrame(const AVFrame& decoded, AVCodecID codec) {
  const AVPixFmtDescriptor& format = FormatOf(decoded);
  PictureInfo info;
  if (!IsKnown(decoded)) return info;
  info.width = decoded.width;
  info.height = decoded.height;
  info.hasAlpha = format.flags & AV_PIX_FMT_FLAG_ALPHA;
  if (format.comp[0].depth > 8) info.depthCode = DepthCodeOfWords(format.nb_components <= 2, info.hasAlpha);
  // These have an alpha channel even if the file has none.
  if (codec == AV_CODEC_ID_GIF || codec == AV_CODEC_ID_BMP || decoded.format == AV_PIX_FMT_PAL8) {
    info.hasAlpha = HasTransparentPixels(decoded);
  }
  return info;
}

// ---- Copying ----

// From the colours of video to red, green and blue.
static Ffmpeg<AVFrame> ConvertColors(const AVFrame& decoded) {
  const AVPixFmtDescriptor& format = FormatOf(decoded);
  Ffmpeg<AVFrame> colors(av_frame_alloc());
  if (!colors) return nullptr;
  colors->format = format.comp[0].depth > 8 ? AV_PIX_FMT_RGB48 : AV_PIX_FMT_RGB24;
  colors->width = decoded.width;
  colors->height = decoded.height;
  const Ffmpeg<SwsContext> converter(
      sws_getContext(decoded.width, decoded.height, AVPixelFormat(decoded.format), decoded.width,
                     decoded.height, AVPixelFormat(colors->format),
                     SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP | SWS_BITEXACT,
                     nullptr, nullptr, nullptr));
  if (!converter || av_frame_get_buffer(colors.get(), 0) < 0) return nullptr;
  constexpr int kNeutral = 1 << 16;
  sws_setColorspaceDetails(converter.get(), sws_getCoefficients(decoded.colorspace),
                           decoded.color_range == AVCOL_RANGE_JPEG, sws_getCoefficients(SWS_CS_DEFAULT), true,
                           0, kNeutral, kNeutral);
  const int rows = sws_scale(converter.get(), decoded.data, decoded.linesize, 0, decoded.height, colors->data,
                             colors->linesize);
  return rows == decoded.height ? std::move(colors) : nullptr;
}

bool CopyFrame(const AVFrame& decoded, const PictureInfo& info, uint8_t* pixels) {
  if (!IsKnown(decoded) || decoded.width != info.width || decoded.height != info.height) return false;
  const Ffmpeg<AVFrame> converted = FrameChannels::HasColors(decoded) ? nullptr : ConvertColors(decoded);
  if (!FrameChannels::HasColors(converted ? *converted : decoded)) return false;
  FrameChannels colors(converted ? *converted : decoded), alpha(decoded);
  for (int32_t row = 0; row < info.height; ++row, pixels += info.RowBytes()) {
    StoreTexels(info.depthCode, pixels,
                [&](Channel channel) { return (channel == kAlpha ? alpha : colors).Row(channel, row); });
    if (!codecHost.showProgress(double(row + 1) / info.height)) return false;
  }
  return true;
}

}  // namespace engine
