#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <string>

#include "framework/foundation/text/strings.h"

// Numbers as text, the same in every language of the system.

// ---- Reading ----

// What follows blanks and a plus sign.
static std::string_view NumberPart(std::string_view text) {
  const size_t start = std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size());
  text.remove_prefix(start);
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  return text;
}

int32_t FWString::GetLong() const {
  const std::string_view number = NumberPart(View());
  int32_t value = 0;
  const auto result = std::from_chars(number.begin(), number.end(), value);
  if (result.ec != std::errc::result_out_of_range) return value;
  return number.starts_with('-') ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
}

double FWString::GetDouble() const {
  constexpr double kLargest = std::numeric_limits<double>::max();
  std::string number(NumberPart(View()));
  std::ranges::replace(number, ',', '.');
  const bool isNegative = number.starts_with('-');
  const size_t start = isNegative;
  if (number.find_first_of(".0123456789", start) != start) return 0;  // a word, such as "Info" or "nan"

  double value = 0;
  const auto result = std::from_chars(number.data(), number.data() + number.size(), value);
  if (result.ec != std::errc::result_out_of_range) return value;
  // Whoever has no exponent needs hundreds of digits to be here.
  const size_t exponent = number.find_first_of("eE");
  const bool isTiny =
      exponent == number.npos ? number[start] == '.' || number[start] == '0' : number[exponent + 1] == '-';
  if (isTiny) return 0;
  return isNegative ? -kLargest : kLargest;
}

float FWString::GetFloat() const {
  constexpr float kLargest = std::numeric_limits<float>::max();
  return float(std::clamp<double>(GetDouble(), -kLargest, kLargest));
}

// ---- Writing ----

void FWString::SetNumber(int32_t value) { *this = std::to_string(value); }

void FWString::SetNumber(int32_t value, int32_t digits) {
  const std::string number = std::to_string(value);
  *this = std::string(size_t(std::max(digits - int32_t(number.size()), 0)), '0') + number;
}

static std::string FixedText(double value, int32_t precision) {
  char digits[512];  // the largest double has 309 before the point
  const auto end = std::to_chars(std::begin(digits), std::end(digits), value, std::chars_format::fixed,
                                 std::clamp(precision, 0, 200));
  return {digits, end.ptr};
}

void FWString::SetFloat(double value, int16_t width, int16_t precision, bool keepZeros) {
  constexpr int16_t kUsualPrecision = 6;
  std::string number = FixedText(value, precision < 0 ? kUsualPrecision : precision);
  const size_t missing = size_t(std::max(std::abs(int32_t{width}) - int32_t(number.size()), 0));
  number.insert(width < 0 ? number.size() : 0, missing, ' ');
  if (!keepZeros && number.find('.') != std::string::npos) {
    number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.')) number += '0';
  }
  *this = number == "-0.0" ? "0.0" : number;
}

void FWString::FormatDuration(int32_t ticks) {
  constexpr int32_t kSecond = 60, kMinute = 60 * kSecond, kHour = 60 * kMinute;
  const int32_t hours = ticks / kHour, minutes = ticks % kHour / kMinute, seconds = ticks % kMinute / kSecond;
  std::string duration;
  const auto add = [&](int32_t count, const char* unit) {
    if (!duration.empty()) duration += ", ";
    duration += std::to_string(count) + unit;
  };
  if (hours > 0) add(hours, " hr");
  if (minutes > 0) add(minutes, " min");
  if (seconds > 0 || duration.empty()) add(seconds, " sec");
  *this = duration;
}

void FWString::FormatByteSize(int32_t bytes) {
  constexpr int32_t kKilobyte = 1024, kMegabyte = 1024 * kKilobyte;
  if (bytes == 1) {
    *this = "1 byte";
  } else if (bytes < kKilobyte) {
    *this = std::to_string(bytes) + " bytes";
  } else {
    const bool isLarge = bytes >= kMegabyte;
    *this = FixedText(double(bytes) / (isLarge ? kMegabyte : kKilobyte), 1) + (isLarge ? " MB" : " KB");
  }
}
