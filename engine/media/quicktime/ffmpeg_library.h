#pragma once

#include <algorithm>
#include <climits>
#include <memory>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace engine {

struct FileSpec;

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

// A few bytes can claim millions of frames or pixels. While the library works on a file, none of its blocks
// is larger than the budget. What is left of that does not count: the engine's own pixels may have taken most
// of it, and cached maps give back theirs only to the heaps.
class FfmpegMemory {
 public:
  explicit FfmpegMemory(const FileSpec* file) {
    constexpr uint64_t kForItself = 1 << 24;  // without which it opens nothing
    fileAtWork = file;
    av_max_alloc(size_t(std::clamp<uint64_t>(LargestBlock(), kForItself, INT_MAX)));
  }
  ~FfmpegMemory() {
    fileAtWork = nullptr;
    av_max_alloc(INT_MAX);
  }
  FfmpegMemory(const FfmpegMemory&) = delete;

  // Reports a block that is too large.
  static bool Allows(uint64_t size) {
    if (size <= LargestBlock()) return true;
    ReportOutOfMemory(0, 12, size, fileAtWork);
    return false;
  }

 private:
  static uint64_t LargestBlock() { return HeapGetStats().budget; }

  static inline thread_local const FileSpec* fileAtWork = nullptr;
};

}  // namespace engine
