#include "engine/control/settings_text.h"

#include <charconv>
#include <cmath>

#include "engine/runtime/buffered_file.h"

namespace engine {

bool SettingsOpen(SettingsText& settings, FileSpec* file) {
  if (!BfioOpenRead(file)) return false;
  settings.file = file;
  SettingsNextLine(settings);
  return true;
}

void SettingsClose(SettingsText& settings) {
  BfioCloseRead(settings.file);
  settings = SettingsText();
}

bool SettingsAtEnd(const SettingsText& settings) {
  return errors.AbortFlag || (settings.line.empty() && BfioAtEnd(settings.file));
}

void SettingsNextLine(SettingsText& settings) {
  settings.line.clear();
  for (char next; BfioReadLineCharacter(settings.file, &next);) settings.line += next;
}

void SettingsSkipSeparators(SettingsText& settings) {
  size_t count = 0;
  while (count < settings.line.size() &&
         (settings.line[count] == ',' || uint8_t(settings.line[count]) <= ' ')) {
    ++count;
  }
  settings.line.erase(0, count);
}

PString SettingsNextToken(SettingsText& settings) {
  SettingsSkipSeparators(settings);
  const std::string token = settings.line.substr(0, settings.line.find_first_of(" ,\t"));
  settings.line.erase(0, token.size());
  SettingsSkipSeparators(settings);
  return TempPString(token);
}

int32_t SettingsReadInt(SettingsText& settings) {
  const PString token = SettingsNextToken(settings);
  std::string_view digits = token.View();
  const bool negative = digits.size() > 1 && digits[0] == '-';
  if (negative) digits.remove_prefix(1);

  uint32_t value = 0;
  for (const char digit : digits) {
    if (digit < '0' || digit > '9') break;
    value = value * 10 + uint32_t(digit - '0');
  }
  return int32_t(negative ? -value : value);
}

int32_t SettingsReadIntLine(SettingsText& settings) {
  const int32_t value = SettingsReadInt(settings);
  SettingsNextLine(settings);
  return value;
}

double SettingsReadRealLine(SettingsText& settings) {
  const PString token = SettingsNextToken(settings);
  SettingsNextLine(settings);

  std::string_view text = token.View();
  if (text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return std::isfinite(value) ? value : 0;
}

PString SettingsReadStringLine(SettingsText& settings) {
  const PString text = TempPString(settings.line);
  SettingsNextLine(settings);
  return text;
}

}  // namespace engine
