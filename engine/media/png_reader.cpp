#include "engine/media/png_reader.h"

#include <png.h>

#include <cstring>

#include "engine/runtime/map_progress.h"

namespace engine {
namespace {

struct PngFile {
  explicit PngFile(Bytes file) : rest(file) {}
  ~PngFile() { png_destroy_read_struct(&reader, &info, nullptr); }
  PngFile(const PngFile&) = delete;

  png_structp reader = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
  png_infop info = reader ? png_create_info_struct(reader) : nullptr;
  Bytes rest;

 private:
  [[noreturn]] static void Fail(png_structp reader, png_const_charp) { png_longjmp(reader, 1); }
  static void Ignore(png_structp, png_const_charp) {}  // or warnings go to the terminal
};

void TakeBytes(png_structp reader, png_bytep bytes, size_t count) {
  Bytes& rest = static_cast<PngFile*>(png_get_io_ptr(reader))->rest;
  if (count > rest.size()) png_error(reader, "the file ends early");
  std::memcpy(bytes, rest.data(), count);
  rest = rest.subspan(count);
}

// The library leaves a failed call by a jump to here: nothing on its way may need a destructor.
template <class Calls>
bool CallPng(PngFile& png, Calls calls) {
  if (!png.info || setjmp(png_jmpbuf(png.reader)) != 0) return false;
  return calls();
}

PictureInfo ReadHeader(PngFile& png) {
  png_set_read_fn(png.reader, &png, TakeBytes);
  // The library unpacks texts and profiles of any size. None but the chunks of the pixels are of use here.
  constexpr int kAllOthers = -1;
  png_set_keep_unknown_chunks(png.reader, PNG_HANDLE_CHUNK_NEVER, nullptr, kAllOthers);
  png_read_info(png.reader, png.info);
  const int colors = png_get_color_type(png.reader, png.info);
  PictureInfo info;
  info.width = int32_t(png_get_image_width(png.reader, png.info));
  info.height = int32_t(png_get_image_height(png.reader, png.info));
  info.hasAlpha = (colors & PNG_COLOR_MASK_ALPHA) || png_get_valid(png.reader, png.info, PNG_INFO_tRNS);
  if (png_get_bit_depth(png.reader, png.info) == 16) {
    info.depthCode = DepthCodeOfWords(!(colors & PNG_COLOR_MASK_COLOR), info.hasAlpha);
  }
  return info;
}

void ConvertTo(const PictureInfo& info, PngFile& png) {
  png_set_expand(png.reader);  // palettes, less than 8 bits, transparent colours
  if (info.depthCode == 32) {
    png_set_strip_16(png.reader);
    png_set_gray_to_rgb(png.reader);
    if (!info.hasAlpha) png_set_add_alpha(png.reader, 255, PNG_FILLER_BEFORE);
  }
  png_set_swap_alpha(png.reader);
}

// An interlaced picture comes in passes, each of which adds pixels to the rows of the last.
bool ReadRows(PngFile& png, const PictureInfo& info, uint8_t* pixels) {
  const int passes = png_set_interlace_handling(png.reader);
  png_read_update_info(png.reader, png.info);
  if (png_get_rowbytes(png.reader, png.info) != info.RowBytes()) return false;
  for (int pass = 0; pass < passes; ++pass) {
    for (int32_t row = 0; row < info.height; ++row) {
      png_read_row(png.reader, pixels + row * info.RowBytes(), nullptr);
      if (!RfrmMapProgress((pass + double(row + 1) / info.height) / passes)) return false;
    }
  }
  return true;
}

}  // namespace

bool PngInfo(Bytes file, PictureInfo& info) {
  PngFile png(file);
  return CallPng(png, [&] {
    info = ReadHeader(png);
    return true;
  });
}

bool ReadPng(Bytes file, const PictureInfo& info, uint8_t* pixels) {
  PngFile png(file);
  return CallPng(png, [&] {
    const PictureInfo found = ReadHeader(png);
    if (found.width != info.width || found.height != info.height) return false;
    ConvertTo(info, png);
    return ReadRows(png, info, pixels);
  });
}

}  // namespace engine
