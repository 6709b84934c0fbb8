#pragma once

// What the engine and its plug-ins agree on. These headers serve both sides and include nothing else of the
// tree. Records hold native pointers and numbers in the processor's order; their size is their sizeof.

#include <cstdint>

namespace plugin_protocol {

consteval uint32_t Code(const char (&text)[5]) {
  return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
         uint32_t(uint8_t(text[2])) << 8 | uint32_t(uint8_t(text[3]));
}

constexpr uint32_t kEngineCreator = Code("ZqAR");
constexpr uint32_t kEngineVersion = 3;

struct Text {  // a length byte, then the characters
  uint8_t length = 0;
  char characters[255] = {};
};

}  // namespace plugin_protocol
