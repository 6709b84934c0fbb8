#pragma once

#include <gtest/gtest.h>
#include <zlib.h>

#include <bit>
#include <cmath>
#include <string>
#include <vector>

#include "common/byte_order.h"
#include "engine/media/codecs/ffmpeg_library.h"
#include "tests/support/picture.h"
#include "tests/support/stored_bytes.h"

// Movies as another program reads and writes them.
namespace test_support {

struct MovieTrack {
  bool isSound = false;
  std::string codec;  // as the file has it
  int depth = 0;
  double seconds = 0;
  std::vector<std::string> samples = {};
  std::vector<Picture> pictures = {};

  std::string AllSamples() const {
    std::string all;
    for (const std::string& sample : samples) all += sample;
    return all;
  }
};

inline Picture PictureOfFrame(const AVFrame& frame) {
  Picture picture = {frame.width, frame.height, {}};
  picture.pixels.resize(size_t(frame.width) * frame.height);
  const engine::Ffmpeg<SwsContext> converter(
      sws_getContext(frame.width, frame.height, AVPixelFormat(frame.format), frame.width, frame.height,
                     AV_PIX_FMT_ARGB, SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
  uint8_t* rows[] = {reinterpret_cast<uint8_t*>(picture.pixels.data())};
  const int stride[] = {frame.width * 4};
  sws_scale(converter.get(), frame.data, frame.linesize, 0, frame.height, rows, stride);
  return picture;
}

inline std::vector<MovieTrack> ReadMovie(const std::string& path) {
  const engine::FfmpegLog quiet;
  AVFormatContext* context = nullptr;
  std::vector<MovieTrack> tracks;
  if (avformat_open_input(&context, path.c_str(), av_find_input_format("mov"), nullptr) < 0) return tracks;
  const engine::Ffmpeg<AVFormatContext> movie(context);
  std::vector<engine::Ffmpeg<AVCodecContext>> decoders;
  for (unsigned i = 0; i < movie->nb_streams; ++i) {
    const AVStream& stream = *movie->streams[i];
    const AVCodecParameters& format = *stream.codecpar;
    char codec[4];
    StoreLittleEndian(codec, format.codec_tag);
    tracks.push_back({format.codec_type == AVMEDIA_TYPE_AUDIO, std::string(codec, 4),
                      format.bits_per_coded_sample, double(stream.duration) * av_q2d(stream.time_base)});
    const AVCodec* decoder = avcodec_find_decoder(format.codec_id);
    decoders.emplace_back(decoder ? avcodec_alloc_context3(decoder) : nullptr);
    if (!decoder) continue;  // neither pictures nor sound
    avcodec_parameters_to_context(decoders.back().get(), &format);
    EXPECT_EQ(avcodec_open2(decoders.back().get(), decoder, nullptr), 0);
  }
  const engine::Ffmpeg<AVPacket> packet(av_packet_alloc());
  const engine::Ffmpeg<AVFrame> frame(av_frame_alloc());
  for (; av_read_frame(movie.get(), packet.get()) >= 0; av_packet_unref(packet.get())) {
    MovieTrack& track = tracks[packet->stream_index];
    AVCodecContext* decoder = decoders[packet->stream_index].get();
    track.samples.emplace_back(reinterpret_cast<const char*>(packet->data), packet->size);
    if (track.isSound || !decoder) continue;
    EXPECT_EQ(avcodec_send_packet(decoder, packet.get()), 0);
    while (avcodec_receive_frame(decoder, frame.get()) >= 0) track.pictures.push_back(PictureOfFrame(*frame));
  }
  EXPECT_FALSE(quiet.HasErrors()) << path;
  return tracks;
}

// The same movie with its header packed, as other programs can write it. What that saves is free space.
inline std::string WithPackedMoov(const std::string& movie) {
  const size_t start = movie.find("moov") - 4;
  const auto size = LoadBigEndian<uint32_t>(&movie[start]);
  uLongf packedSize = compressBound(size);
  std::string packed(packedSize, 0);
  compress(reinterpret_cast<Bytef*>(packed.data()), &packedSize,
           reinterpret_cast<const Bytef*>(&movie[start]), size);
  packed.resize(packedSize);
  const auto atom = [](const char* type, const std::string& content) {
    return StoredBytes().Put(uint32_t(8 + content.size())).Raw(type).Raw(content).bytes;
  };
  const std::string moov = atom(
      "moov", atom("cmov", atom("dcom", "zlib") + atom("cmvd", StoredBytes().Put(size).Raw(packed).bytes)));
  return movie.substr(0, start) + moov + atom("free", std::string(size - moov.size() - 8, 0)) +
         movie.substr(start + size);
}

// A second of a tone in two channels, beside the pictures of another movie.
inline std::string WriteTone(const std::string& path, const std::string& pictures) {
  constexpr int kRate = 22050, kPieces = 10;
  const engine::FfmpegLog quiet;
  AVFormatContext* source = nullptr;
  AVFormatContext* movie = nullptr;
  EXPECT_EQ(avformat_open_input(&source, pictures.c_str(), nullptr, nullptr), 0);
  avformat_alloc_output_context2(&movie, nullptr, "mov", path.c_str());
  AVStream* const video = avformat_new_stream(movie, nullptr);
  avcodec_parameters_copy(video->codecpar, source->streams[0]->codecpar);
  video->time_base = source->streams[0]->time_base;
  AVStream* const sound = avformat_new_stream(movie, nullptr);
  sound->codecpar->codec_type = AVMEDIA_TYPE_AUDIO;
  sound->codecpar->codec_id = AV_CODEC_ID_PCM_S16BE;
  sound->codecpar->sample_rate = kRate;
  sound->codecpar->ch_layout = AV_CHANNEL_LAYOUT_STEREO;
  sound->codecpar->bits_per_coded_sample = 16;
  sound->codecpar->block_align = 4;
  sound->time_base = {1, kRate};
  EXPECT_EQ(avio_open(&movie->pb, path.c_str(), AVIO_FLAG_WRITE), 0);
  EXPECT_EQ(avformat_write_header(movie, nullptr), 0);

  std::string tone;
  AVPacket* packet = av_packet_alloc();
  for (int piece = 0; piece < kPieces; ++piece) {
    if (av_read_frame(source, packet) >= 0) {
      av_packet_rescale_ts(packet, source->streams[0]->time_base, video->time_base);
      packet->stream_index = 0;
      packet->pos = -1;
      EXPECT_EQ(av_write_frame(movie, packet), 0);
      av_packet_unref(packet);
    }
    constexpr int kLength = kRate / kPieces;
    av_new_packet(packet, kLength * 4);
    for (int i = 0; i < kLength; ++i) {
      const double angle = (piece * kLength + i) * 440 * 6.283185307 / kRate;
      StoreBigEndian(packet->data + i * 4, int16_t(20000 * std::sin(angle)));
      StoreBigEndian(packet->data + i * 4 + 2, int16_t(10000 * std::cos(angle)));
    }
    tone.append(reinterpret_cast<const char*>(packet->data), packet->size);
    packet->stream_index = 1;
    packet->pts = packet->dts = piece * kLength;
    packet->duration = kLength;
    EXPECT_EQ(av_write_frame(movie, packet), 0);
    av_packet_unref(packet);
  }
  av_packet_free(&packet);
  EXPECT_EQ(av_write_trailer(movie), 0);
  avio_closep(&movie->pb);
  avformat_free_context(movie);
  avformat_close_input(&source);
  return tone;
}

}  // namespace test_support
