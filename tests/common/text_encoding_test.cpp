#include "common/text_encoding.h"

#include <gtest/gtest.h>
#include <iconv.h>

// By the system's own converter, which refuses bytes that stand for nothing.
static std::string Converted(const char* to, const char* from, std::string text) {
  const iconv_t converter = iconv_open(to, from);
  std::string result(4 * text.size(), '\0');
  char *in = text.data(), *out = result.data();
  size_t inLeft = text.size(), outLeft = result.size();
  const bool good = iconv(converter, &in, &inLeft, &out, &outLeft) != size_t(-1);
  iconv_close(converter);
  result.resize(result.size() - outLeft);
  return good ? result : "";
}

TEST(TextEncoding, ReadsWindows1252AsTheSystemDoes) {
  int characters = 0;
  for (int byte = 1; byte < 256; ++byte) {
    const std::string text(1, char(byte)), expected = Converted("UTF-8", "WINDOWS-1252", text);
    if (expected.empty()) continue;
    EXPECT_EQ(Utf8FromWindows1252(text), expected) << byte;
    ++characters;
  }
  EXPECT_EQ(characters, 250);
  EXPECT_EQ(Utf8FromWindows1252("T\xFCr 5 \x80"), "Tür 5 €");
}

TEST(TextEncoding, KnowsUtf8AsTheSystemDoes) {
  for (uint32_t first = 0x7F; first < 256; ++first) {
    for (uint32_t second : {0x00, 0x41, 0x7F, 0x80, 0x8F, 0x90, 0x9F, 0xA0, 0xBF, 0xC0}) {
      for (const char* rest : {"", "\x80", "\x80\x80", "\x80\x80\x80", "a"}) {
        const std::string text = std::string{char(first), char(second)} + rest;
        EXPECT_EQ(IsUtf8(text), !Converted("UTF-32LE", "UTF-8", text).empty()) << first << ' ' << second;
      }
    }
  }
}

TEST(TextEncoding, TakesCharactersOfMixedText) {
  std::u32string characters;
  for (std::string_view text = "a\xFCü€\x80😀\xE2\x82"; !text.empty();) characters += TakeCharacter(text);
  EXPECT_EQ(characters, U"aüü€€😀â‚");
}
