#include "examples/scene_writer/targa.h"

namespace scene_writer {

// Targa numbers begin with their lowest byte.
static void AddNumber(std::string& out, int number) {
  out += char(number & 255);
  out += char(number >> 8);
}

std::string Targa(int width, int height, const std::function<Color(int column, int row)>& colorAt) {
  constexpr char kTrueColor = 2, kBitsPerPixel = 24, kBottomRowFirst = 0;
  std::string file(12, '\0');
  file[2] = kTrueColor;
  AddNumber(file, width);
  AddNumber(file, height);
  file += kBitsPerPixel;
  file += kBottomRowFirst;
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column) {
      const Color color = colorAt(column, row);
      for (const uint8_t channel : {color.blue, color.green, color.red}) file += char(channel);
    }
  }
  return file;
}

}  // namespace scene_writer
