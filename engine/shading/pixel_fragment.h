#pragma once

#include <cstdint>

#include "engine/runtime/color_math.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rounding.h"

namespace engine {

// Puts a fragment behind what a pixel holds already. Colours lead with their coverage; the last three bytes
// of a transmission say how much of each channel passes.
void MergePixelFragment(uint32_t& color, uint32_t& transmission, uint32_t fragmentColor,
                        uint32_t fragmentTransmission);

// From 0 to 1 on the linear scale, whose end is 16 times that of a byte; and the same as the picture codes
// it.
inline uint32_t LinearValue(float fraction) {
  return uint32_t(RoundToInt(LimitFraction(fraction) * kLinearOne));
}
inline uint32_t CodedValue(float fraction) {
  const uint32_t value = LinearValue(fraction);
  return gammaTables.outputGamma ? gammaTables.SampleFromLinear[value] : value;
}

// Rounds such values to bytes: by chance when the frame dithers. One draw serves all channels of a word.
uint32_t DrawDither();
inline uint8_t RoundedByte(uint32_t value, uint32_t dither) { return uint8_t((value + dither) >> 4); }

}  // namespace engine
