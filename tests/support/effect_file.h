#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace test_support {

// A file of effect data as another program reads it. Anything that lies outside the file throws.
struct EffectFile {
  // Planes by their number from 1; empty ones are not in the file.
  //   bytes     a value for each pixel
  //   colours   blue, green, red for each pixel
  //   video     Y, Cr, Y, Cb for each two pixels
  //   curves    a value for each pixel
  using Line = std::array<std::vector<double>, 13>;
  struct Frame {
    uint32_t typeWord;
    uint32_t width, height;
    std::vector<Line> lines;
  };
  uint32_t width, height, typeWord, tableSize;
  double frameRate, aspect;
  std::vector<Frame> frames;
};
EffectFile ReadEffectFile(const std::string& bytes);

}  // namespace test_support
