#include "engine/output/pictures/png_writer.h"

#include <png.h>

#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"

namespace engine {

// The picture being written.
static struct PngImage {
  png_structp writer = nullptr;
  png_infop info = nullptr;
  void* roomForRows = nullptr;
} image;

// ---- The library's surroundings ----

static void ReportPngError(const char* message) {
  ReportMessage(FourCC("PNG "), -1, TempPString(message && *message ? message : "File write error"));
}

[[noreturn]] static void PngError(png_structp writer, png_const_charp message) {
  ReportPngError(message);
  png_longjmp(writer, 1);
}

static void IgnoreWarning(png_structp, png_const_charp) {}  // or they go to the terminal

static png_voidp PngAlloc(png_structp, png_alloc_size_t size) { return EngineAlloc(size); }
static void PngFree(png_structp, png_voidp block) { EngineFree(block); }

static FileSpec* FileOf(png_structp writer) { return static_cast<FileSpec*>(png_get_io_ptr(writer)); }
static void PngWrite(png_structp writer, png_bytep bytes, size_t count) {
  BfioWriteBytes(FileOf(writer), bytes, count);
}
static void PngFlush(png_structp writer) { AnioFlush(FileOf(writer)); }

// The library leaves a failed call by a jump to here: nothing on its way may need a destructor.
template <class Calls>
static void CallPng(Calls calls) {
  if (setjmp(png_jmpbuf(image.writer)) == 0) calls();
}

// ---- The picture ----

static void WritePngHeader(FileSpec* file, int32_t width, int32_t height, bool hasAlpha) {
  constexpr png_uint_32 kPixelsPerMetre = 5906;  // 150 an inch
  png_set_write_fn(image.writer, file, PngWrite, PngFlush);
  png_set_IHDR(image.writer, image.info, uint32_t(width), uint32_t(height), 8,
               hasAlpha ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_BASE, PNG_FILTER_TYPE_BASE);
  // For rendered pictures, a third of the default's time for files of the same size.
  png_set_compression_level(image.writer, 3);
  png_set_filter(image.writer, PNG_FILTER_TYPE_BASE, PNG_FILTER_SUB | PNG_FILTER_UP);
  png_set_pHYs(image.writer, image.info, kPixelsPerMetre, kPixelsPerMetre, PNG_RESOLUTION_METER);
  png_write_info(image.writer, image.info);
  if (hasAlpha) {
    png_set_swap_alpha(image.writer);  // it comes first in our pixels
  } else {
    png_set_filler(image.writer, 0, PNG_FILLER_BEFORE);
  }
}

// The library allocates its row buffers and the compressor with the first row. By then the bands have taken
// all memory that was left, so a block keeps the room.
static void KeepRoomForRows(int32_t width) {
  constexpr uint64_t kCompressor = 300'000;
  const auto rowBuffer = uint64_t(width) * 4 + 100;
  image.roomForRows = EngineAlloc(kCompressor + 4 * rowBuffer);
}
static void GiveRoomToRows() { EngineFree(std::exchange(image.roomForRows, nullptr)); }

void BeginPng(FileSpec* file, int32_t width, int32_t height, bool hasAlpha) {
  image.writer = png_create_write_struct_2(PNG_LIBPNG_VER_STRING, nullptr, PngError, IgnoreWarning, nullptr,
                                           PngAlloc, PngFree);
  if (image.writer) image.info = png_create_info_struct(image.writer);
  if (!image.info) return ReportPngError("");
  CallPng([=] { WritePngHeader(file, width, height, hasAlpha); });
  KeepRoomForRows(width);
}

void PutPngRow(uint32_t* row) {
  GiveRoomToRows();
  if (!errors.AbortFlag) CallPng([=] { png_write_row(image.writer, reinterpret_cast<png_bytep>(row)); });
}

void EndPng() {
  GiveRoomToRows();
  if (!errors.AbortFlag) CallPng([] { png_write_end(image.writer, image.info); });
  png_destroy_write_struct(&image.writer, &image.info);
}

}  // namespace engine
