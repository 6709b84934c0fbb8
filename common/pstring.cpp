#include "common/pstring.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstring>
#include <span>
#include <string>

#include "common/byte_order.h"
#include "platform/system.h"

using std::to_string;

namespace {

constexpr size_t kMostCharacters = 255;

PString& BufferOrTemporary(PString* buffer) { return buffer ? *buffer : NextScratchString().pascal; }

// The text may lie in the target itself.
PString& Assign(PString& target, std::string_view text) {
  const size_t length = std::min(text.size(), kMostCharacters);
  std::memmove(target.text, text.data(), length);
  target.length = uint8_t(length);
  return target;
}

// The index of a position, at most the one behind the last character.
size_t IndexIn(const PString& text, int32_t position) {
  return size_t(std::clamp(position, 1, text.length + 1) - 1);
}

}  // namespace

ScratchString& NextScratchString() {
  thread_local ScratchString ring[20];
  thread_local size_t next = 0;
  ScratchString& scratch = ring[next];
  next = (next + 1) % std::size(ring);
  return scratch;
}

// ---- C strings ----

int32_t CStringLength(const char* text) { return int32_t(std::strlen(text)); }

int32_t CStringFindChar(char character, const char* text) {
  return int32_t(std::string_view(text).find(character));
}

char* CStringCopyEnd(char* destination, const char* text) { return stpcpy(destination, text) + 1; }

const char* BoolToCString(bool flag) { return flag ? "1" : "0"; }

// ---- Conversions ----

void CToPStringInPlace(char* buffer) {
  const size_t length = strnlen(buffer, kMostCharacters);
  std::memmove(buffer + 1, buffer, length);
  buffer[0] = char(length);
}

void PToCStringInPlace(char* buffer) {
  const size_t length = uint8_t(buffer[0]);
  std::memmove(buffer, buffer + 1, length);
  buffer[length] = 0;
}

PString& CToPString(const char* text, PString* buffer) { return Assign(BufferOrTemporary(buffer), text); }

char* PToCString(const PString& text, char* buffer) {
  char* result = buffer ? buffer : NextScratchString().c;
  const size_t length = text.length;
  std::memmove(result, text.text, length);
  result[length] = 0;
  return result;
}

PString& TempPString(const char* text) { return CToPString(text); }
PString& TempPString(std::string_view text) { return Assign(NextScratchString().pascal, text); }
char* TempCString(const PString& text) { return PToCString(text); }

// ---- Editing ----

PString& PStringCopy(PString* destination, const PString& source) {
  return Assign(BufferOrTemporary(destination), source.View());
}

PString& AppendPString(PString* destination, const PString& source) {
  if (!destination) return PStringCopy(nullptr, source);
  const size_t count = std::min<size_t>(source.length, kMostCharacters - destination->length);
  std::memmove(destination->text + destination->length, source.text, count);
  destination->length += uint8_t(count);
  return *destination;
}

void AppendCharToPString(PString& text, char character) {
  if (text.length < kMostCharacters) text.text[text.length++] = character;
}

int32_t ComparePStrings(const PString& a, const PString& b) {
  const int order = std::memcmp(a.text, b.text, std::min(a.length, b.length));
  if (order != 0) return order < 0 ? -1 : 1;
  return a.length - b.length;
}

// An absent text is found at npos, which is -1: one more makes it 0.
int32_t PStringFindChar(char character, const PString& text) {
  return int32_t(text.View().find(character) + 1);
}

int32_t PStringFind(const PString& needle, const PString& text) {
  return text.length == 0 ? 0 : int32_t(text.View().find(needle.View()) + 1);
}

PString& PStringSubstring(const PString& text, int32_t start, int32_t count) {
  return TempPString(text.View().substr(IndexIn(text, start), size_t(std::max(count, 0))));
}

void PStringDelete(PString& text, int32_t start, int32_t count) {
  Assign(text, std::string(text.View()).erase(IndexIn(text, start), size_t(std::max(count, 0))));
}

PString& PStringDeleteCopy(const PString& text, int32_t start, int32_t count) {
  PString& copy = PStringCopy(nullptr, text);
  PStringDelete(copy, start, count);
  return copy;
}

void PStringInsert(const PString& source, PString& destination, int32_t position) {
  std::string text(destination.View().substr(0, kMostCharacters - source.length));
  text.insert(std::min(IndexIn(destination, position), text.size()), source.View());
  Assign(destination, text);
}

PString& PStringInsertCopy(const PString& source, const PString& destination, int32_t position) {
  PString& copy = PStringCopy(nullptr, destination);
  PStringInsert(source, copy, position);
  return copy;
}

void UpperCasePString(PString& text) {
  for (char& character : std::span(text.text, text.length)) {
    if (character >= 'a' && character <= 'z') character -= 'a' - 'A';
  }
}

PString& UpperCasePStringCopy(const PString& text) {
  PString& copy = PStringCopy(nullptr, text);
  UpperCasePString(copy);
  return copy;
}

void RemoveSpacesPString(PString& text) {
  text.length = uint8_t(std::remove(text.text, text.text + text.length, ' ') - text.text);
}

// ---- Numbers and codes ----

namespace {

std::string WithCommas(int64_t value) {
  std::string digits = to_string(value);
  const int first = value < 0;
  for (int i = int(digits.size()) - 3; i > first; i -= 3) digits.insert(size_t(i), 1, ',');
  return digits;
}

}  // namespace

PString& NumToPString(int32_t value) { return TempPString(to_string(value)); }
PString& IntToPString(int32_t value) { return NumToPString(value); }
PString& UIntToPString(uint32_t value) { return TempPString(to_string(value)); }
PString& CharToPString(char character) { return TempPString(std::string_view(&character, 1)); }

PString& FourCCToPString(uint32_t code) {
  char characters[4];
  StoreBigEndian(characters, code);
  return TempPString(std::string_view(characters, 4));
}

PString& IntToPStringWithCommas(int64_t value) { return TempPString(WithCommas(value)); }
PString& KilobytesToPString(uint64_t bytes) { return TempPString(WithCommas(int64_t(bytes >> 10)) + "K"); }
PString& SignedKilobytesToPString(int64_t bytes) { return TempPString(WithCommas(bytes / 1024) + "K"); }

PString& ByteCountToPString(uint64_t bytes) {
  if (bytes < 0x4FFFFFFF) return KilobytesToPString(bytes);
  return TempPString(WithCommas(int64_t(bytes / 1024000)) + "M");
}

PString& DoubleToPString(double value, int32_t decimals) {
  // No double has more than 309 digits before the point and 1074 behind it.
  constexpr int64_t kMostDecimals = 1074;
  char characters[1400];
  const int precision = int(std::min(std::abs(int64_t(decimals)), kMostDecimals));
  const char* end =
      std::to_chars(characters, std::end(characters), value, std::chars_format::fixed, precision).ptr;
  std::string_view text(characters, size_t(end - characters));
  if (decimals >= 0) {
    if (text.find('.') != text.npos) {
      text = text.substr(0, text.find_last_not_of('0') + 1);
      if (text.ends_with('.')) text.remove_suffix(1);
    }
    if (text == "-0") text = "0";
  }
  return TempPString(text);
}

// ---- Times ----

PString& DurationToPString(int64_t seconds) {
  const uint64_t total = seconds < 0 ? -uint64_t(seconds) : uint64_t(seconds);
  const std::string d = to_string(total / 86400), h = to_string(total / 3600 % 24);
  const std::string m = to_string(total / 60 % 60), s = to_string(total % 60);
  std::string text = seconds < 0 ? "-" : "";
  if (total >= 86400) {
    text += d + "D " + h + "H " + m + "M " + s + "S";
  } else if (total >= 3600) {
    text += h + "Hr " + m + "Min " + s + "Sec";
  } else if (total >= 60) {
    text += m + " Min.  " + s + " Sec.";
  } else {
    text += s + (total == 1 ? " Second" : " Seconds");
  }
  return TempPString(text);
}

namespace {

std::string TwoDigits(int number) { return {char('0' + number / 10 % 10), char('0' + number % 10)}; }

// Counts calendar days: where clocks change, a day has 23 or 25 hours.
int64_t DayNumber(const std::tm& date) {
  using namespace std::chrono;
  return sys_days(year(date.tm_year + 1900) / (date.tm_mon + 1) / date.tm_mday).time_since_epoch().count();
}

}  // namespace

PString& DateTimeToPString(int64_t time, int64_t reference) {
  if (reference == 1) reference = Time64();
  if (time == 0) time = reference ? reference : Time64();
  const std::tm local = LocalTime64(time);
  const int hour = local.tm_hour % 12;
  std::string text = to_string(hour ? hour : 12) + ":" + TwoDigits(local.tm_min) + ":" +
                     TwoDigits(local.tm_sec) + (local.tm_hour < 12 ? "AM" : "PM");
  switch (DayNumber(local) - DayNumber(LocalTime64(reference))) {
    case 0:
      text += " Today";
      break;
    case 1:
      text += " Tomorrow";
      break;
    case -1:
      text += " Yesterday";
      break;
    default:
      text += " " + to_string(local.tm_mon + 1) + "/" + to_string(local.tm_mday) + "/" +
              TwoDigits((local.tm_year + 1900) % 100);
  }
  return TempPString(text);
}

int64_t Time64() { return platform::CalendarTime(); }
std::tm LocalTime64(int64_t time) { return platform::LocalCalendar(time); }
