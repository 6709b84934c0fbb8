#include "framework/foundation/text/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <string>

#include "framework/foundation/text/desktop_hooks.h"

// ---- Comparison ----

bool FWStringsEqual(std::string_view a, std::string_view b) { return a == b; }
bool FWStringLess(std::string_view a, std::string_view b) {
  return std::strcoll(std::string(a).c_str(), std::string(b).c_str()) < 0;
}

// ---- Characters ----

static bool IsFurtherByte(char byte) { return (uint8_t(byte) & 0xC0) == 0x80; }

int32_t FWCharByteType(std::string_view text, int64_t index) {
  if (index < 0 || index >= int64_t(text.size())) return 0;
  if (!IsFurtherByte(text[size_t(index)])) return uint8_t(text[size_t(index)]) < 0x80 ? 1 : 2;
  return index > 0 && !IsFurtherByte(text[size_t(index) - 1]) ? 3 : 4;
}

size_t FWWholeCharacters(std::string_view text, size_t most) {
  if (most >= text.size()) return text.size();
  while (most > 0 && IsFurtherByte(text[most])) --most;
  return most;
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
    to = std::find_if_not(from + 1, end, IsFurtherByte);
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
