#include <algorithm>
#include <csetjmp>
#include <cstdio>

// It needs FILE.
#include <jpeglib.h>

#include "engine/media/quicktime.h"
#include "engine/runtime/error_state.h"

namespace engine {
namespace {

struct JpegWriter {
  JpegWriter() {
    writer.err = jpeg_std_error(&errors);
    errors.error_exit = Fail;
    errors.emit_message = [](j_common_ptr, int) {};
    writer.client_data = this;
    target.init_destination = [](j_compress_ptr) {};
    target.empty_output_buffer = TakePiece;
    target.term_destination = [](j_compress_ptr) {};
    BeginPiece();
  }
  ~JpegWriter() { jpeg_destroy_compress(&writer); }
  JpegWriter(const JpegWriter&) = delete;

  jpeg_compress_struct writer = {};
  jpeg_error_mgr errors;
  jpeg_destination_mgr target = {};
  jmp_buf failure;
  uint8_t piece[65536];
  std::vector<uint8_t> file;

  void BeginPiece() {
    target.next_output_byte = piece;
    target.free_in_buffer = sizeof piece;
  }
  void KeepPiece() { file.insert(file.end(), piece, std::end(piece) - target.free_in_buffer); }

  [[noreturn]] static void Fail(j_common_ptr writer) {
    longjmp(static_cast<JpegWriter*>(writer->client_data)->failure, 1);
  }
  // The library asks for this when no byte is left, whatever it says of the free ones.
  static boolean TakePiece(j_compress_ptr writer) {
    JpegWriter& jpeg = *static_cast<JpegWriter*>(writer->client_data);
    jpeg.target.free_in_buffer = 0;
    jpeg.KeepPiece();
    jpeg.BeginPiece();
    return true;
  }
};

void WriteJpeg(JpegWriter& jpeg, const uint32_t* pixels, int32_t width, int32_t height, int quality) {
  constexpr int kFullColors = 90;  // below, four pixels share their colour
  jpeg_compress_struct& writer = jpeg.writer;
  jpeg_create_compress(&writer);
  writer.dest = &jpeg.target;
  writer.image_width = JDIMENSION(width);
  writer.image_height = JDIMENSION(height);
  writer.input_components = 4;
  writer.in_color_space = JCS_EXT_XRGB;
  jpeg_set_defaults(&writer);
  jpeg_set_quality(&writer, quality, true);
  if (quality >= kFullColors) writer.comp_info[0].h_samp_factor = writer.comp_info[0].v_samp_factor = 1;
  jpeg_start_compress(&writer, true);
  for (int32_t y = 0; y < height && CheckHostCallback(); ++y, pixels += width) {
    auto* row = reinterpret_cast<JSAMPROW>(const_cast<uint32_t*>(pixels));
    jpeg_write_scanlines(&writer, &row, 1);
  }
  jpeg_finish_compress(&writer);  // fails when rows are missing
}

// The library leaves a failed call by a jump to here: nothing on its way may need a destructor.
template <class Calls>
bool CallJpeg(JpegWriter& jpeg, Calls calls) {
  if (setjmp(jpeg.failure) != 0) return false;
  calls();
  return true;
}

}  // namespace

std::vector<uint8_t> CompressJpeg(const uint32_t* pixels, int32_t width, int32_t height, uint32_t quality) {
  constexpr uint32_t kBest = 1024;
  const int percent = int(std::min(quality, kBest) * 100 / kBest);
  JpegWriter jpeg;
  if (!CallJpeg(jpeg, [&] { WriteJpeg(jpeg, pixels, width, height, percent); })) return {};
  jpeg.KeepPiece();
  return std::move(jpeg.file);
}

}  // namespace engine
