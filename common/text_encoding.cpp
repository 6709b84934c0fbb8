#include "common/text_encoding.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace {

struct Character {
  char32_t code = 0;
  size_t size = 0;  // in bytes; 0 when the text begins with none
};

Character FirstCharacter(std::string_view text) {
  constexpr char32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};  // of each size
  const auto first = uint8_t(text[0]);
  if (first < 0x80) return {first, 1};
  const auto size = size_t(std::countl_one(first));
  if (size < 2 || size > 4 || size > text.size()) return {};
  char32_t code = first & (0x7Fu >> size);
  for (const char next : text.substr(1, size - 1)) {
    if ((uint8_t(next) & 0xC0) != 0x80) return {};
    code = code << 6 | (uint8_t(next) & 0x3F);
  }
  const bool isSurrogate = code >= 0xD800 && code <= 0xDFFF;
  return code >= kLeast[size] && code <= 0x10FFFF && !isSurrogate ? Character{code, size} : Character{};
}

char32_t FromWindows1252(uint8_t byte) {
  // From 0x80 on; the bytes that stand for nothing, and all from 0xA0 on, are the characters of their number.
  constexpr uint16_t kCharacters[32] = {
      0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,  //
      0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,    //
      0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,  //
      0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178,
  };
  return byte >= 0x80 && byte < 0xA0 ? kCharacters[byte - 0x80] : byte;
}

}  // namespace

char32_t TakeCharacter(std::string_view& text) {
  const Character character = FirstCharacter(text);
  const char32_t code = character.size == 0 ? FromWindows1252(uint8_t(text[0])) : character.code;
  text.remove_prefix(std::max<size_t>(character.size, 1));
  return code;
}

void AppendCharacter(std::string& text, char32_t character) {
  if (character < 0x80) {
    text += char(character);
    return;
  }
  const int further = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;  // bytes, of 6 bits each
  text += char(0xFF00 >> (further + 1) | character >> 6 * further);
  for (int left = further - 1; left >= 0; --left) text += char(0x80 | (character >> 6 * left & 0x3F));
}

bool IsUtf8(std::string_view text) {
  while (!text.empty()) {
    const size_t size = FirstCharacter(text).size;
    if (size == 0) return false;
    text.remove_prefix(size);
  }
  return true;
}

std::string Utf8FromWindows1252(std::string_view text) {
  std::string converted;
  for (const char byte : text) AppendCharacter(converted, FromWindows1252(uint8_t(byte)));
  return converted;
}
