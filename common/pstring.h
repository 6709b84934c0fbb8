#pragma once

#include <cstdint>
#include <ctime>
#include <string_view>

// A length byte and up to 255 characters; what lies behind them is ignored. Positions count from 1.
struct PString {
  uint8_t length = 0;
  char text[255] = {};

  std::string_view View() const { return {text, length}; }
  bool operator==(const PString& other) const { return View() == other.View(); }
};
static_assert(sizeof(PString) == 256);

// Functions that make a string put it into the buffer they are given, or else into a temporary. A thread's
// temporaries are 20 buffers in a ring: each is valid until 20 more have been taken, so copy what is kept.
union ScratchString {
  PString pascal;
  char c[256];
  ScratchString() : pascal() {}
};
ScratchString& NextScratchString();

// C strings.
int32_t CStringLength(const char* text);
int32_t CStringFindChar(char character, const char* text);  // index from 0, -1 when absent
char* CStringCopyEnd(char* destination, const char* text);  // the address behind the copied zero
const char* BoolToCString(bool flag);                       // "1" or "0"

// Conversions; longer texts are cut at 255 characters. The in-place forms work on a buffer of 256 bytes.
void CToPStringInPlace(char* buffer);
void PToCStringInPlace(char* buffer);
PString& CToPString(const char* text, PString* buffer = nullptr);
char* PToCString(const PString& text, char* buffer = nullptr);
PString& TempPString(const char* text);
PString& TempPString(std::string_view text);
char* TempCString(const PString& text);

// Editing.
PString& PStringCopy(PString* destination, const PString& source);
PString& AppendPString(PString* destination, const PString& source);
void AppendCharToPString(PString& text, char character);
int32_t ComparePStrings(const PString& a, const PString& b);
int32_t PStringFindChar(char character, const PString& text);     // 0 when absent
int32_t PStringFind(const PString& needle, const PString& text);  // 0 when absent
PString& PStringSubstring(const PString& text, int32_t start, int32_t count);
void PStringDelete(PString& text, int32_t start, int32_t count);
PString& PStringDeleteCopy(const PString& text, int32_t start, int32_t count);
void PStringInsert(const PString& source, PString& destination, int32_t position);
PString& PStringInsertCopy(const PString& source, const PString& destination, int32_t position);
void UpperCasePString(PString& text);
PString& UpperCasePStringCopy(const PString& text);
void RemoveSpacesPString(PString& text);

template <class... Strings>
PString& ConcatPStrings(const PString& first, const Strings&... further) {
  PString& result = PStringCopy(nullptr, first);
  (AppendPString(&result, further), ...);
  return result;
}

// Numbers and codes as temporaries.
PString& NumToPString(int32_t value);
PString& IntToPString(int32_t value);
PString& UIntToPString(uint32_t value);
PString& CharToPString(char character);
PString& FourCCToPString(uint32_t code);
PString& IntToPStringWithCommas(int64_t value);  // 12,345,678
PString& KilobytesToPString(uint64_t bytes);     // 12,345K
PString& SignedKilobytesToPString(int64_t bytes);
PString& ByteCountToPString(uint64_t bytes);  // "K" below 0x4FFFFFFF bytes, from there on "M"
PString& DoubleToPString(double value, int32_t decimals);
PString& DurationToPString(int64_t seconds);

// The clock time of a moment, with its day relative to the reference's. Seconds since 1970; a reference of 1
// is the current time, a time of 0 the reference.
PString& DateTimeToPString(int64_t time, int64_t reference);

int64_t Time64();
std::tm LocalTime64(int64_t time);
