#include "tests/support/picture.h"

#include <png.h>

#include <ostream>

#include "common/byte_order.h"

namespace test_support {

Picture ReadPng(const std::string& path) {
  Picture picture;
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_file(&image, path.c_str())) return picture;
  image.format = PNG_FORMAT_ARGB;
  picture.pixels.resize(size_t(image.width) * image.height);
  if (!png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr)) return {};
  picture.width = int(image.width);
  picture.height = int(image.height);
  return picture;
}

// A file of version 5 with 32-bit pixels in packets: a header below 128 repeats one pixel, another leads that
// many single ones.
Picture ReadNativeImage(const std::string& bytes) {
  constexpr size_t kFileHeader = 6, kBottom = 8, kRight = 10, kFrameHeader = 32, kOneColor = 3;
  Picture picture;
  if (bytes.size() < kFileHeader + kFrameHeader + kOneColor) return picture;
  const char* frame = bytes.data() + kFileHeader;
  picture.height = LoadBigEndian<uint16_t>(frame + kBottom);
  picture.width = LoadBigEndian<uint16_t>(frame + kRight);

  const auto* next = reinterpret_cast<const uint8_t*>(frame) + kFrameHeader + kOneColor;
  const auto* end = reinterpret_cast<const uint8_t*>(bytes.data()) + bytes.size();
  while (next < end) {
    const int header = *next++;
    const bool repeats = header < 128;
    for (int i = 0; i < (repeats ? header + 1 : header - 127) && next + 4 <= end; ++i) {
      picture.pixels.push_back({next[0], next[1], next[2], next[3]});
      if (!repeats) next += 4;
    }
    if (repeats) next += 4;
  }
  return picture;
}

}  // namespace test_support

namespace engine {
void PrintTo(const ColorARGB& color, std::ostream* out) {
  *out << '(' << int(color.alpha) << "; " << int(color.red) << ", " << int(color.green) << ", "
       << int(color.blue) << ')';
}
}  // namespace engine
