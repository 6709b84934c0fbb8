#pragma once

#include <array>

#include "engine/maps/page_cache.h"

namespace engine {

// The depths that a light sees, in pages of 32-bit numbers.
struct ShadowBufferRec {
  ShadowBufferRec *previous = nullptr, *next = nullptr;
  PageRun* run = nullptr;
  PageDesc* pages = nullptr;
  Matrix4d matrix;
  std::array<double, 7> values{};
  std::array<float, 2> depths{};
  PathHash file;
  uint32_t fileStamp = 0;
  Rect rect;
  uint32_t tilesAcross = 0;
  uint32_t frameStamp = 0, runStamp = 0;  // last use; 0 for one of an earlier run
};

}  // namespace engine
