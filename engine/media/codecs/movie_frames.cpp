#include <algorithm>
#include <cmath>
#include <span>

#include "engine/media/codecs/decoded_frames.h"

namespace engine {
namespace {

// The library's way to the bytes of a movie.
class MovieInput {
 public:
  explicit MovieInput(const MovieSource& movie) : source(movie) {
    constexpr int kBufferSize = 65536;
    auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
    context.reset(avio_alloc_context(buffer, kBufferSize, 0, this, Read, nullptr, Seek));
  }
  MovieInput(const MovieInput&) = delete;

  AVIOContext* Context() const { return context.get(); }

 private:
  static int Read(void* opaque, uint8_t* bytes, int size) {
    auto& input = *static_cast<MovieInput*>(opaque);
    if (input.position >= input.source.length) return AVERROR_EOF;
    const auto count = int(std::min<int64_t>(size, input.source.length - input.position));
    if (!input.source.read(input.source.file, input.position, bytes, count)) return AVERROR_EXIT;
    input.position += count;
    return count;
  }

  static int64_t Seek(void* opaque, int64_t position, int whence) {
    auto& input = *static_cast<MovieInput*>(opaque);
    if (whence == AVSEEK_SIZE) return input.source.length;
    if (whence != SEEK_SET || position < 0) return AVERROR(EINVAL);
    return input.position = position;
  }

  const MovieSource& source;
  int64_t position = 0;
  Ffmpeg<AVIOContext> context;
};

class Movie {
 public:
  explicit Movie(const MovieSource& source) : input(source) { Open(); }

  bool IsOpen() const { return container != nullptr; }
  AVCodecID Codec() const { return track->codecpar->codec_id; }

  // The picture shown at a time, null when there is none.
  Ffmpeg<AVFrame> FrameAt(double seconds);

 private:
  void Open();
  void ChooseTrack();
  double Length() const;
  int64_t TimeOf(double seconds) const;
  void SeekBefore(int64_t time);
  bool IsLast(int64_t packetPosition) const;

  FfmpegLog log;
  FfmpegMemory memory;
  MovieInput input;
  Ffmpeg<AVFormatContext> container;
  AVStream* track = nullptr;  // its time base counts all times here
};

void Movie::Open() {
  AVFormatContext* context = input.Context() ? avformat_alloc_context() : nullptr;
  if (!context) return;
  context->pb = input.Context();
  // A movie may name other files for its data: they stay closed.
  context->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
    return AVERROR(EPERM);
  };
  if (avformat_open_input(&context, "", av_find_input_format("mov"), nullptr) < 0) return;  // frees it too
  container.reset(context);
  ChooseTrack();
}

// The largest one with moving pictures. Some tell their size only to the decoder and come last.
void Movie::ChooseTrack() {
  int64_t largest = -1;
  for (AVStream* stream : std::span(container->streams, container->nb_streams)) {
    const AVCodecParameters& format = *stream->codecpar;
    const int64_t size = int64_t(format.width) * format.height;
    stream->discard = AVDISCARD_ALL;
    if (format.codec_type != AVMEDIA_TYPE_VIDEO || stream->disposition & AV_DISPOSITION_ATTACHED_PIC)
      continue;
    if (size > largest) {
      largest = size;
      track = stream;
    }
  }
  if (track) track->discard = AVDISCARD_DEFAULT;
}

// Of the longest track.
double Movie::Length() const {
  double length = 0;
  for (const AVStream* stream : std::span(container->streams, container->nb_streams)) {
    if (stream->duration == AV_NOPTS_VALUE) continue;
    const double start = stream->start_time == AV_NOPTS_VALUE ? 0 : double(stream->start_time);
    const double unit = av_q2d(stream->time_base) / av_q2d(track->time_base);
    length = std::max(length, std::round((start + double(stream->duration)) * unit));
  }
  return length;
}

int64_t Movie::TimeOf(double seconds) const {
  const double length = Length();
  const double time = std::fmod(std::floor(seconds / av_q2d(track->time_base) + 0.5), length);
  if (!std::isfinite(time)) return 0;
  return int64_t(time < 0 ? time + length : time);
}

// Decoding begins with a picture that needs no other. Where codecs store pictures in another order than they
// are shown, those around such a picture may still need some before it, so it begins one earlier.
void Movie::SeekBefore(int64_t time) {
  if (avcodec_descriptor_get(Codec())->props & AV_CODEC_PROP_REORDER) {
    const AVIndexEntry* start = avformat_index_get_entry_from_timestamp(track, time, AVSEEK_FLAG_BACKWARD);
    if (start) time = start->timestamp - 1;
  }
  av_seek_frame(container.get(), track->index, time, AVSEEK_FLAG_BACKWARD);
}

// A movie that was cut short ends before its last packet.
bool Movie::IsLast(int64_t packetPosition) const {
  const AVIndexEntry* last = avformat_index_get_entry(track, avformat_index_get_entries_count(track) - 1);
  return !last || last->pos == packetPosition;
}

Ffmpeg<AVFrame> Movie::FrameAt(double seconds) {
  const Ffmpeg<AVCodecContext> decoder = track ? OpenDecoder(Codec(), track->codecpar) : nullptr;
  const Ffmpeg<AVPacket> packet(av_packet_alloc());
  Ffmpeg<AVFrame> shown, next(av_frame_alloc());
  if (!decoder || !packet || !next) return nullptr;
  const int64_t time = TimeOf(seconds);
  SeekBefore(time);
  int64_t position = 0;
  for (bool atEnd = false; !atEnd && codecHost.showProgress(0);) {
    av_packet_unref(packet.get());
    atEnd = av_read_frame(container.get(), packet.get()) < 0;
    if (!atEnd && packet->stream_index != track->index) continue;
    if (atEnd ? !IsLast(position) : packet->flags & AV_PKT_FLAG_CORRUPT) return nullptr;
    if (avcodec_send_packet(decoder.get(), atEnd ? nullptr : packet.get()) < 0) return nullptr;
    position = packet->pos;
    while (avcodec_receive_frame(decoder.get(), next.get()) >= 0) {
      if (shown && next->best_effort_timestamp > time) return shown;
      std::swap(shown, next);
      if (!next) next.reset(av_frame_alloc());
    }
  }
  return shown;
}

}  // namespace

MovieResult MovieInfo(const MovieSource& source, PictureInfo& info) {
  Movie movie(source);
  if (!movie.IsOpen()) return MovieResult::noMovie;
  const Ffmpeg<AVFrame> decoded = movie.FrameAt(0);
  if (!decoded) return MovieResult::noPicture;
  info = InfoOfFrame(*decoded, movie.Codec());
  info.isMovie = true;
  return MovieResult::done;
}

MovieResult ReadMovieFrame(const MovieSource& source, const PictureInfo& info, double seconds,
                           uint8_t* pixels) {
  Movie movie(source);
  if (!movie.IsOpen()) return MovieResult::noMovie;
  const Ffmpeg<AVFrame> decoded = movie.FrameAt(seconds);
  return decoded && CopyFrame(*decoded, info, pixels) ? MovieResult::done : MovieResult::noPicture;
}

}  // namespace engine
