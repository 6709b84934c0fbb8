#include "engine/media/quicktime/jpeg_reader.h"

#include <csetjmp>
#include <cstdio>

// In this order: the first needs FILE, the second what the first says of the library.
#include <jpeglib.h>

#include <jerror.h>

#include "engine/runtime/map_progress.h"

namespace engine {
namespace {

struct JpegFile {
  explicit JpegFile(Bytes bytes) : file(bytes) {
    reader.err = jpeg_std_error(&errors);
    errors.error_exit = Fail;
    errors.emit_message = JudgeWarning;
    progress.progress_monitor = LimitScans;
    reader.client_data = this;
  }
  ~JpegFile() { jpeg_destroy_decompress(&reader); }
  JpegFile(const JpegFile&) = delete;

  Bytes file;
  jpeg_decompress_struct reader = {};
  jpeg_error_mgr errors;
  jpeg_progress_mgr progress = {};
  jmp_buf failure;

  [[noreturn]] static void Fail(j_common_ptr reader) {
    longjmp(static_cast<JpegFile*>(reader->client_data)->failure, 1);
  }

  // The library goes on with grey where a picture's data are damaged or missing. Other oddities do no harm.
  static void JudgeWarning(j_common_ptr reader, int level) {
    if (level >= 0) return;
    switch (reader->err->msg_code) {
      case JWRN_HIT_MARKER:
      case JWRN_HUFF_BAD_CODE:
      case JWRN_ARITH_BAD_CODE:
      case JWRN_MUST_RESYNC:
        Fail(reader);
    }
  }

  // Every scan passes over the whole picture, and a small file could hold millions of them.
  static void LimitScans(j_common_ptr reader) {
    constexpr int kMostScans = 500;
    if (reinterpret_cast<j_decompress_ptr>(reader)->input_scan_number > kMostScans) Fail(reader);
  }
};

// The library leaves a failed call by a jump to here: nothing on its way may need a destructor.
template <class Calls>
bool CallJpeg(JpegFile& jpeg, Calls calls) {
  if (setjmp(jpeg.failure) != 0) return false;
  return calls();
}

PictureInfo ReadHeader(JpegFile& jpeg) {
  jpeg_create_decompress(&jpeg.reader);
  jpeg.reader.progress = &jpeg.progress;
  jpeg_mem_src(&jpeg.reader, jpeg.file.data(), jpeg.file.size());
  jpeg_read_header(&jpeg.reader, true);
  PictureInfo info;
  info.width = int32_t(jpeg.reader.image_width);
  info.height = int32_t(jpeg.reader.image_height);
  info.hasAlpha = false;
  return info;
}

// Cyan, magenta, yellow and black as amounts of ink, or of light when the file has the marker of the maker
// whose programs store them so.
void InkToColor(uint8_t* pixel, bool isLight) {
  const uint8_t flip = isLight ? 0 : 255;
  const uint32_t black = pixel[3] ^ flip;
  for (int i = 3; i > 0; --i) pixel[i] = uint8_t(((pixel[i - 1] ^ flip) * black + 127) / 255);
  pixel[0] = 255;
}

bool ReadRows(JpegFile& jpeg, const PictureInfo& info, uint8_t* pixels) {
  jpeg_decompress_struct& reader = jpeg.reader;
  const bool isInk = reader.jpeg_color_space == JCS_CMYK || reader.jpeg_color_space == JCS_YCCK;
  reader.out_color_space = isInk ? JCS_CMYK : JCS_EXT_ARGB;
  jpeg_start_decompress(&reader);
  for (int32_t row = 0; row < info.height; ++row, pixels += info.RowBytes()) {
    jpeg_read_scanlines(&reader, &pixels, 1);
    for (int32_t i = 0; isInk && i < info.width; ++i) InkToColor(pixels + i * 4, reader.saw_Adobe_marker);
    if (!RfrmMapProgress(double(row + 1) / info.height)) return false;
  }
  return true;
}

}  // namespace

bool JpegInfo(Bytes file, PictureInfo& info) {
  JpegFile jpeg(file);
  return CallJpeg(jpeg, [&] {
    info = ReadHeader(jpeg);
    return true;
  });
}

bool ReadJpeg(Bytes file, const PictureInfo& info, uint8_t* pixels) {
  JpegFile jpeg(file);
  return CallJpeg(jpeg, [&] {
    const PictureInfo found = ReadHeader(jpeg);
    return info.depthCode == 32 && found.width == info.width && found.height == info.height &&
           ReadRows(jpeg, info, pixels);
  });
}

}  // namespace engine
