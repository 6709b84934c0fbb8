#include "engine/media/picture_import.h"

#include <algorithm>
#include <string_view>

#include "common/four_char_code.h"
#include "engine/media/file_at_work.h"
#include "engine/media/png_reader.h"
#include "engine/media/psd_reader.h"
#include "engine/media/quicktime/codec_library.h"
#include "engine/media/quicktime/jpeg_reader.h"
#include "engine/media/quicktime/tiff_reader.h"
#include "engine/runtime/error_state.h"

namespace engine {
namespace {

using namespace std::string_view_literals;

struct StillFormat {
  std::string_view signature;  // the file's first bytes
  bool (*info)(Bytes file, PictureInfo& info);
  bool (*read)(Bytes file, const PictureInfo& info, uint8_t* pixels);
};

template <StillCodec codec>
constexpr StillFormat CodecFormat(std::string_view signature) {
  return {signature,
          [](Bytes file, PictureInfo& info) {
            const CodecModule* const codecs = LoadCodecs();
            return codecs && codecs->stillInfo(codec, file, info);
          },
          [](Bytes file, const PictureInfo& info, uint8_t* pixels) {
            const CodecModule* const codecs = LoadCodecs();
            return codecs && codecs->readStill(codec, file, info, pixels);
          }};
}

// Only formats that begin with a mark of their own: any map is offered here before its own reader sees it.
constexpr StillFormat kFormats[] = {
    {"\x89PNG\r\n\x1A\n"sv, PngInfo, ReadPng},
    {"\xFF\xD8\xFF"sv, JpegInfo, ReadJpeg},
    {"II*\0"sv, TiffInfo, ReadTiff},
    {"MM\0*"sv, TiffInfo, ReadTiff},
    {"II+\0"sv, TiffInfo, ReadTiff},
    {"MM\0+"sv, TiffInfo, ReadTiff},
    {"8BPS"sv, PsdInfo, ReadPsd},
    CodecFormat<StillCodec::gif>("GIF8"sv),
    CodecFormat<StillCodec::bmp>("BM"sv),
    CodecFormat<StillCodec::sgi>("\x01\xDA"sv),
    CodecFormat<StillCodec::jpeg2000>("\0\0\0\x0CjP  \r\n\x87\n"sv),
    CodecFormat<StillCodec::jpeg2000>("\xFF\x4F\xFF\x51"sv),
};

const StillFormat* FormatOf(FileSpec* file) {
  constexpr uint64_t kLongestSignature = 12;
  const FileBytes start(file, kLongestSignature);
  const std::string_view text(reinterpret_cast<const char*>(Bytes(start).data()), Bytes(start).size());
  const auto* format = std::ranges::find_if(
      kFormats, [&](const StillFormat& candidate) { return text.starts_with(candidate.signature); });
  return format == std::end(kFormats) ? nullptr : format;
}

}  // namespace

bool QtutImageInfo(FileSpec* file, PictureInfo& info) {
  const FileAtWork atWork(file);
  const StillFormat* format = FormatOf(file);
  if (!format) return false;
  const FileBytes bytes(file);
  return !errors.AbortFlag && format->info(bytes, info) && info.IsValid();
}

bool QtutReadImage(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  const FileAtWork atWork(file);
  const StillFormat* format = FormatOf(file);
  if (!format) {
    ReportInternalError(0, 4, 0, file);
    return false;
  }
  const FileBytes bytes(file);
  if (!errors.AbortFlag && format->read(bytes, info, pixels)) return true;
  ReportSystemError(FourCC("QTUT"), 22, 1, file);
  return false;
}

}  // namespace engine
