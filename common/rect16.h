#pragma once

#include <cstdint>

// A rectangle as files store it. Bottom and right are exclusive.
struct Rect16 {
  int16_t top = 0, left = 0, bottom = 0, right = 0;
};
