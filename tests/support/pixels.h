#pragma once

#include <vector>

#include "framework/desktop/desktop.h"

namespace test_support {

// To compare a picture with what becomes of it.
inline std::vector<uint32_t> CopyPixels(const ImageBuffer& picture) {
  std::vector<uint32_t> pixels;
  pixels.reserve(size_t(picture.GetWidth()) * size_t(picture.GetHeight()));
  for (int32_t y = 0; y < picture.GetHeight(); ++y) {
    const uint32_t* const row = picture.Row<uint32_t>(y);
    pixels.insert(pixels.end(), row, row + picture.GetWidth());
  }
  return pixels;
}

// The frame with all its windows, as they are now.
inline std::vector<uint32_t> CopyFrame() {
  desktop::WindowTree& windows = desktop::Get().windows;
  windows.Compose();
  return CopyPixels(windows.FramePicture());
}

}  // namespace test_support
