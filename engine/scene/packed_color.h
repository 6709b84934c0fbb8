#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Colours of any brightness up to 32767 in four bytes: 9 bits for each channel and a common exponent.
//   byte 0     highest bit of red, green and blue, then exponent + 16 in five bits; 0 is black
//   bytes 1-3  the other eight bits of red, green and blue
namespace engine {

void PackColorExp(uint8_t* packed, float red, float green, float blue);
Color3 UnpackColorExp(const uint8_t* packed);

// The same in the bytes of a record.
inline ColorARGB PackColorExp(const Color3& color) {
  ColorARGB packed;
  PackColorExp(&packed.alpha, color.red, color.green, color.blue);
  return packed;
}
inline Color3 UnpackColorExp(const ColorARGB& packed) { return UnpackColorExp(&packed.alpha); }

}  // namespace engine
