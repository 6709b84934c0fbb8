#include "framework/foundation/text/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <locale>
#include <string>

#include "common/text_encoding.h"
#include "framework/foundation/text/desktop_hooks.h"

// ---- Comparison ----

bool FWStringsEqual(std::string_view a, std::string_view b) { return a == b; }
bool FWStringLess(std::string_view a, std::string_view b) {
  return std::strcoll(std::string(a).c_str(), std::string(b).c_str()) < 0;
}

// ---- Characters ----

static size_t FirstCharacterSize(std::string_view text) {
  std::string_view rest = text;
  TakeCharacter(rest);
  return text.size() - rest.size();
}

size_t FWWholeCharacters(std::string_view text, size_t most) {
  if (most >= text.size()) return text.size();
  constexpr size_t kMostFurtherBytes = 3;
  for (size_t start = most - std::min(most, kMostFurtherBytes); start < most; ++start) {
    if (start + FirstCharacterSize(text.substr(start)) > most) return start;
  }
  return most;
}

int32_t FWCharByteType(std::string_view text, int64_t index) {
  if (index < 0 || index >= int64_t(text.size())) return 0;
  const size_t place = size_t(index), start = FWWholeCharacters(text, place);
  if (start == place) return FirstCharacterSize(text.substr(start)) == 1 ? 1 : 2;
  return place == start + 1 ? 3 : 4;
}

bool FWHasMultiByteChars(std::string_view text) {
  while (!text.empty()) {
    const size_t size = FirstCharacterSize(text);
    if (size > 1) return true;
    text.remove_prefix(size);
  }
  return false;
}

bool FWIsPrintableChar(char character) {
  std::string_view text(&character, 1);
  const char32_t code = TakeCharacter(text);
  return code >= ' ' && (code < 0x7F || code > 0x9F);
}

// ---- Capitals ----

using Letters = std::ctype<wchar_t>;

// The tables are the same in every language.
static void ChangeLetters(FWString& text, wchar_t (Letters::*change)(wchar_t) const) {
  static const std::locale locale("C.UTF-8");
  const auto& letters = std::use_facet<Letters>(locale);
  std::string changed;
  for (std::string_view rest = text; !rest.empty();)
    AppendCharacter(changed, char32_t((letters.*change)(wchar_t(TakeCharacter(rest)))));
  text = changed;
}

void FWUpperCase(FWString& text) { ChangeLetters(text, &Letters::toupper); }
void FWLowerCase(FWString& text) { ChangeLetters(text, &Letters::tolower); }

// ---- UTF-16 ----

// Characters from 0x10000 on are pairs, whose halves have 10 bits each behind these.
static constexpr char32_t kFirstInPair = 0xD800, kSecondInPair = 0xDC00, kFirstPaired = 0x10000;
static bool IsHalf(char16_t unit, char32_t half) { return (unit & 0xFC00) == half; }

bool FWWideToAnsi(const char16_t* wide, int32_t wideLength, char* out, int32_t* outLength, int32_t room) {
  std::string text;
  const char16_t* const end = wide + wideLength / 2;
  while (wide < end) {
    char32_t character = *wide++;
    if (IsHalf(char16_t(character), kSecondInPair)) return false;
    if (IsHalf(char16_t(character), kFirstInPair)) {
      if (wide == end || !IsHalf(*wide, kSecondInPair)) return false;
      character = kFirstPaired + ((character - kFirstInPair) << 10) + (*wide++ - kSecondInPair);
    }
    AppendCharacter(text, character);
  }
  *outLength = int32_t(FWWholeCharacters(text, size_t(std::max(room, 0))));
  std::memcpy(out, text.data(), size_t(*outLength));
  return true;
}

bool FWAnsiToWide(const char* text, int32_t length, char16_t* out, int32_t* outLength, int32_t room) {
  const char16_t* const end = out + std::max(room, 0) / 2;
  char16_t* next = out;
  for (std::string_view rest(text, size_t(length)); !rest.empty();) {
    const char32_t character = TakeCharacter(rest);
    const bool isPair = character >= kFirstPaired;
    if (end - next < 1 + isPair) break;
    if (isPair) *next++ = char16_t(kFirstInPair + ((character - kFirstPaired) >> 10));
    *next++ = char16_t(isPair ? kSecondInPair + (character & 0x3FF) : character);
  }
  *outLength = int32_t(2 * (next - out));
  return true;
}

// ---- Keys ----

bool FWIsArrowKey(int32_t code) { return (code & 255) >= 28 && (code & 255) <= 31; }

bool FWIsNavigationKey(int32_t code) {
  constexpr uint8_t kHome = 1, kEnd = 4, kPageUp = 11, kPageDown = 12;
  const int32_t key = code & 255;
  return FWIsArrowKey(key) || key == kHome || key == kEnd || key == kPageUp || key == kPageDown;
}

bool FWIsCharKeyDown(char key) { return fwDesktop.isKeyPressed(fwDesktop.charToVirtualKey(uint8_t(key))); }

// ---- International text ----

static struct { int16_t international = 0; } textState;

void FWSetInternationalText(int16_t flag) { textState.international = flag; }
int16_t FWGetInternationalText() { return textState.international; }

// ---- Buffers ----

uint32_t FWHashString(const char* text, uint32_t modulus) {
  uint32_t hash = 0;
  for (; *text; ++text) {
    hash = (hash << 4) + uint32_t(int32_t{int8_t(*text)});
    const uint32_t high = hash & 0xF0000000;
    hash ^= high ^ high >> 24;
  }
  return modulus ? hash % modulus : hash;
}

void FWDeleteChars(char* buffer, int32_t length, int32_t count) {
  std::memmove(buffer, buffer + count, size_t(std::max(length, 0)));
}

void FWInsertChars(char* buffer, int32_t length, const char* text, int32_t count) {
  std::memmove(buffer + count, buffer, size_t(length));
  std::memcpy(buffer, text, size_t(count));
}

bool FWReplaceFirst(char* buffer, int32_t* length, const char* text, int32_t count, const char* pattern,
                    int32_t patternLength) {
  std::string whole(buffer, size_t(*length));
  const size_t found = whole.find(std::string_view(pattern, size_t(patternLength)));
  if (found == std::string::npos) return false;
  whole.replace(found, size_t(patternLength), text, size_t(count));
  *length = int32_t(whole.size());
  std::memcpy(buffer, whole.c_str(), whole.size() + 1);
  return true;
}

bool FWBytesEqual(const char* a, const char* b, int32_t count) {
  return std::equal(a, a + std::max(count, 0), b);
}

void FWReverseText(char* buffer, int32_t length) {
  char* const end = buffer + length;
  for (char *from = buffer, *to; from < end; from = to) {
    to = from + FirstCharacterSize({from, end});
    std::reverse(from, to);
  }
  std::reverse(buffer, end);
}

void FWSwapShort(int16_t* value) { *value = int16_t(__builtin_bswap16(uint16_t(*value))); }

// ---- System ----

int64_t FWTicksOf(double milliseconds) { return int64_t(milliseconds / 16.666666); }
int64_t FWTickCount() { return FWTicksOf(fwDesktop.runningMilliseconds()); }

void FWGetTempPath(FWString& out) {
  std::error_code error;
  out = std::filesystem::temp_directory_path(error).string();
}
