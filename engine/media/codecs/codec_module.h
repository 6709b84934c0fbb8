#pragma once

#include <cstdint>
#include <vector>

#include "common/byte_reader.h"
#include "engine/media/picture_info.h"
#include "engine/runtime/math_types.h"

// FFmpeg brings more than a hundred libraries along. So what needs it is a library of its own, built from
// this folder: "libPellixCodecs.so" beside the engine, which loads it with the first file that asks for it.
//
// The sources here know the engine's plain records. Its state is out of their reach, as they would only see a
// copy of their own: whatever they need of it goes through the functions of a CodecHost.
namespace engine {

struct FileSpec;

struct CodecHost {
  uint64_t (*largestBlock)();          // that a file may ask for
  bool (*allows)(uint64_t size);       // reports a block that is larger
  bool (*showProgress)(double share);  // false when the run stops
};

// ---- What the library offers ----

// Still pictures whose files a decoder takes whole. Of several pictures in a file the first counts.
enum class StillCodec { bmp, gif, jpeg2000, sgi };
bool StillInfo(StillCodec codec, Bytes file, PictureInfo& info);
bool ReadStill(StillCodec codec, Bytes file, const PictureInfo& info, uint8_t* pixels);

struct MovieSource {
  FileSpec* file;
  int64_t length;
  bool (*read)(FileSpec* file, int64_t position, uint8_t* bytes, int64_t count);
};
enum class MovieResult { done, noMovie, noPicture };
MovieResult MovieInfo(const MovieSource& source, PictureInfo& info);
MovieResult ReadMovieFrame(const MovieSource& source, const PictureInfo& info, double seconds,
                           uint8_t* pixels);

// Its rows have the units of a movie of that depth: indexes into a palette, 5 bits a channel, or colour
// words. Each picture is compressed by itself, with a quality from 0 to 1024.
struct MoviePicture {
  uint32_t codec;
  int32_t width, height;
  int32_t depth = 24;  // or -8, 16, 32
  const uint32_t* units = nullptr;
  const ColorARGB* palette = nullptr;
};
bool CanCompress(uint32_t codec, int32_t width, int32_t height);  // width 0: whether some size can be
std::vector<uint8_t> CompressPicture(const MoviePicture& picture, uint32_t quality);  // empty when it fails

// The same for the engine, which can't link it.
struct CodecModule {
  decltype(&StillInfo) stillInfo;
  decltype(&ReadStill) readStill;
  decltype(&MovieInfo) movieInfo;
  decltype(&ReadMovieFrame) readMovieFrame;
  decltype(&CanCompress) canCompress;
  decltype(&CompressPicture) compressPicture;
};

}  // namespace engine

// The library's only export.
extern "C" __attribute__((visibility("default"))) const engine::CodecModule* OpenCodecModule(
    const engine::CodecHost* host);
