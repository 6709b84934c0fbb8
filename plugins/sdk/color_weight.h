#pragma once

#include <cstdint>

#include "plugins/sdk/vectors.h"

namespace plugins {

// How much a colour weighs, from 0 to 1, by what a person has chosen: its brightness (1), red (3), green (5)
// or blue (7), or what lacks to 1 (2, 4, 6, 8).
inline float ColorWeight(int32_t choice, const Vector3& color, float brightness) {
  if (choice < 1 || choice > 8) return 1;
  const float parts[] = {brightness, color.x, color.y, color.z};
  const float part = parts[(choice - 1) / 2];
  return choice % 2 == 0 ? 1 - part : part;
}

}  // namespace plugins
