#pragma once

#include <cstring>
#include <functional>
#include <string>

#include "tests/support/stored_bytes.h"

namespace test_support {

// The depths that a light sees, as other programs hand them over. The parts of its header can be anything.
struct ShadowBufferFile {
  uint16_t version = 2;
  uint32_t format = 1;
  int16_t left = 0, top = 0, right = 1, bottom = 1;
  double matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  double nearDistance = 0.1, perspective = 1, scale = 1, centerX = 0, centerY = 0, xFactor = 1, yFactor = 1;
  float nearest = -10, farthest = 0;
  std::function<float(int column, int row)> depthAt = [](int, int) { return 0.0f; };
  int missingBytes = 0;  // at the end, though the header counts them

  std::string Content() const {
    std::string depths;
    for (int row = 0; row < bottom - top; ++row) {
      for (int column = 0; column < right - left; ++column) {
        const float depth = depthAt(column, row);
        char bytes[sizeof depth];
        std::memcpy(bytes, &depth, sizeof depth);
        depths.append(bytes, sizeof bytes);
      }
    }
    StoredBytes file;
    file.Put(version, format, uint32_t(depths.size()), top, left, bottom, right);
    for (const double element : matrix) file.Put(element);
    if (version == 1) file.Repeat(16, 7.0);
    file.Put(nearDistance, perspective, scale, centerX, centerY, xFactor, yFactor, nearest, farthest);
    return file.bytes + depths.substr(0, depths.size() - size_t(missingBytes));
  }
};

}  // namespace test_support
