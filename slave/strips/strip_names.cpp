#include "slave/strips/strip_names.h"

#include <algorithm>
#include <cstdlib>

namespace TarvUtils_II {

bool ParseWholeNumber(const std::string& text, uint32_t& value) {
  char* end = nullptr;
  value = uint32_t(std::clamp<long>(std::strtol(text.c_str(), &end, 10), INT32_MIN, INT32_MAX));
  return end == text.c_str() + text.size();
}

bool ParseNumberAfter(const std::string& text, char character, uint32_t& value) {
  const size_t place = text.rfind(character);
  return place != text.npos && ParseWholeNumber(text.substr(place + 1), value);
}

bool IsSameImageStrip(const std::string& a, const std::string& b) {
  uint32_t number;
  return ParseNumberAfter(a, '_', number) && ParseNumberAfter(b, '_', number) &&
         a.substr(0, a.rfind('_')) == b.substr(0, b.rfind('_'));
}

void SplitStripName(std::string& name, uint32_t* number) {
  const size_t dot = std::min(name.rfind('.'), name.size());
  const std::string extension = name.substr(dot);
  name.resize(dot);
  if (number) *number = 0;
  const size_t mark = name.rfind('_');
  if (mark != name.npos) {
    if (number) ParseWholeNumber(name.substr(mark + 1), *number);
    name.resize(mark);
  }
  name += extension;
}

void ToLowerAscii(std::string& text) {
  for (char& character : text) {
    if (character >= 'A' && character <= 'Z') character += 'a' - 'A';
  }
}

}  // namespace TarvUtils_II
