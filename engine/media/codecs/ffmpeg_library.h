#pragma once

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace engine {

struct FreeFfmpeg {
  void operator()(AVFrame* decoded) const { av_frame_free(&decoded); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  void operator()(AVCodecContext* decoder) const { avcodec_free_context(&decoder); }
  void operator()(AVFormatContext* container) const { avformat_close_input(&container); }
  void operator()(AVIOContext* input) const {
    av_freep(&input->buffer);
    avio_context_free(&input);
  }
  void operator()(SwsContext* converter) const { sws_freeContext(converter); }
};

template <class T>
using Ffmpeg = std::unique_ptr<T, FreeFfmpeg>;

// Keeps what the library has to say from the terminal, and remembers errors since this was made: they are the
// only sign of damaged data that a decoder has passed over.
class FfmpegLog {
 public:
  FfmpegLog() {
    hasErrors = false;
    av_log_set_callback(
        [](void*, int level, const char*, va_list) { hasErrors = hasErrors || level <= AV_LOG_ERROR; });
  }
  FfmpegLog(const FfmpegLog&) = delete;

  bool HasErrors() const { return hasErrors; }

 private:
  static inline thread_local bool hasErrors = false;
};

}  // namespace engine
