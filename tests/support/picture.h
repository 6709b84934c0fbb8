#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/runtime/math_types.h"

namespace test_support {

struct Picture {
  int width = 0, height = 0;
  std::vector<engine::ColorARGB> pixels;  // row by row from the top

  const engine::ColorARGB& At(int column, int row) const { return pixels[size_t(row) * width + column]; }
};

// Read by the reference library, not by ours. An unreadable file gives an empty picture.
Picture ReadPng(const std::string& path);

// One frame of the engine's own format.
Picture ReadNativeImage(const std::string& bytes);

}  // namespace test_support

namespace engine {
void PrintTo(const ColorARGB& color, std::ostream* out);
}
