#include "plugins/sdk/texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace plugins {

// ---- Texts of records ----

void PStrSetLength(PStr& text, uint8_t length) {
  text.length = length;
  if (length < sizeof text.characters) text.characters[length] = 0;
}

PStr MakePStr(std::string_view text) {
  PStr made;
  made.length = uint8_t(text.substr(0, kLongestPStr).copy(made.characters, kLongestPStr));
  return made;
}

void PStrAppend(PStr& text, const char* added) {
  if (added) text = MakePStr(std::string(View(text)) + added);
}

void PStrDelete(PStr& text, int32_t position, int32_t count) {
  const auto start = size_t(std::max(position, 1) - 1);
  if (start >= text.length) return;
  text = MakePStr(std::string(View(text)).erase(start, count < 0 ? std::string::npos : size_t(count)));
}

void PStrCopyN(void* to, const PStr& text, uint32_t capacity) {
  if (capacity == 0) return;
  const auto length = uint8_t(std::min<uint32_t>(text.length, capacity - 1));
  auto* const bytes = static_cast<char*>(to);
  std::memcpy(bytes, &length, 1);
  std::memcpy(bytes + 1, text.characters, length);
  if (length + 1u < capacity) bytes[length + 1] = 0;
}

// ---- Numbers ----

bool PStrToLong(std::string_view text, int32_t& out) {
  out = 0;
  if (text.empty() || text == "-") return !text.empty();
  size_t at = std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size());
  const bool isNegative = at < text.size() && text[at] == '-';
  if (isNegative || (at < text.size() && text[at] == '+')) ++at;
  const size_t firstDigit = at;
  constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
  int64_t value = 0;
  for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at) {
    value = std::min(value * 10 + (text[at] - '0'), kMost + 1);
  }
  out = int32_t(isNegative ? -value : std::min(value, kMost));
  return at == text.size() && at > firstDigit;
}

bool PStrToDouble(std::string_view text, double& out) {
  out = 0;
  if (text.empty()) return false;
  double divisor = 0;  // of the next digit, behind the point
  for (size_t i = 0; i < text.size(); ++i) {
    const char character = text[i];
    if (character >= '0' && character <= '9') {
      const int digit = character - '0';
      if (divisor == 0) {
        out = out * 10 + digit;
      } else {
        out += digit / divisor;
        divisor *= 10;
      }
    } else if (character == '.' && divisor == 0) {
      divisor = 10;
    } else if (i > 0 || (character != '-' && character != '+')) {
      return false;
    }
  }
  if (text.front() == '-') out = -out;
  return true;
}

static std::string WriteNumber(double value, std::chars_format form, int precision) {
  char text[64];
  return {text, std::to_chars(text, std::end(text), value, form, precision).ptr};
}

// With a negative number of decimals as many as it takes to tell the value from 0.
static std::string WriteDecimals(double value, int32_t decimals) {
  if (decimals >= 0) return WriteNumber(value, std::chars_format::fixed, std::min(decimals, 30));
  for (int32_t count = 4;; ++count) {
    std::string text = WriteNumber(value, std::chars_format::fixed, count);
    double shown = 0;
    PStrToDouble(text, shown);
    if (shown != 0 || count == 10) return text;
  }
}

std::string PStrFromDouble(double value, int32_t decimals) {
  if (!std::isfinite(value) || std::abs(value) > 1000000) {
    return WriteNumber(value, std::chars_format::general, 6);
  }
  std::string text = WriteDecimals(value, decimals);
  if (text.find('.') == std::string::npos) return text;
  while (text.back() == '0' && text[text.size() - 2] != '.') text.pop_back();
  return text;
}

// ---- Putting texts together, and comparing them ----

std::string FormatText(std::string_view format, std::initializer_list<std::string_view> values) {
  std::string text;
  const auto* value = values.begin();
  while (!format.empty()) {
    const bool isNumber = format.starts_with("%ld");
    if (value != values.end() && (isNumber || format.starts_with("%s"))) {
      text += *value++;
      format.remove_prefix(isNumber ? 3 : 2);
      continue;
    }
    if (format.starts_with("%%")) format.remove_prefix(1);
    text += format.front();
    format.remove_prefix(1);
  }
  return text;
}

static char InLowerCase(char character) {
  return character >= 'A' && character <= 'Z' ? char(character - 'A' + 'a') : character;
}

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, InLowerCase, InLowerCase);
}

std::string_view Trim(std::string_view text) {
  const size_t start = text.find_first_not_of(" \t");
  if (start == std::string_view::npos) return {};
  return text.substr(start, text.find_last_not_of(" \t") + 1 - start);
}

}  // namespace plugins
