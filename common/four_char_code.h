#pragma once

#include <cstdint>

// A code spelled by four characters, the first one in the high byte: chunk ids, commands, module tags.
consteval uint32_t FourCC(const char (&text)[5]) {
  return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
         uint32_t(uint8_t(text[2])) << 8 | uint32_t(uint8_t(text[3]));
}
