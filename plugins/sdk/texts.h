#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/plugins/protocol/plugin_codes.h"

// Texts of records have a length byte, and a 0 behind their characters, which leaves room for 254 of these.
// Numbers are read and written the same way in every language.
namespace plugins {

using PStr = plugin_protocol::Text;
constexpr size_t kLongestPStr = 254;

PStr MakePStr(std::string_view text);  // cut where it is longer
inline std::string_view View(const PStr& text) { return {text.characters, text.length}; }

void PStrSetLength(PStr& text, uint8_t length);
void PStrAppend(PStr& text, const char* added);                 // what has room; nothing for null
void PStrDelete(PStr& text, int32_t position, int32_t count);   // from 1; all that follows when negative
void PStrCopyN(void* to, const PStr& text, uint32_t capacity);  // the length byte counts in it
bool PStrToLong(std::string_view text, int32_t& out);           // whether it is a number and nothing else;
bool PStrToDouble(std::string_view text, double& out);          // out gets what was read before that ended
std::string PStrFromDouble(double value, int32_t decimals);     // at most; if negative, the first digit shows

// Puts values in the place of each "%s" and "%ld". "%%" stands for the sign itself.
std::string FormatText(std::string_view format, std::initializer_list<std::string_view> values);
inline std::string ToText(int32_t number) { return std::to_string(number); }
inline std::string_view ToText(std::string_view text) { return text; }
template <class... Values>
std::string PStrFormat(std::string_view format, const Values&... values) {
  return FormatText(format, {std::string_view(ToText(values))...});
}

// For names, which people write in capitals or not.
bool EqualsIgnoringCase(std::string_view a, std::string_view b);
std::string_view Trim(std::string_view text);  // without blanks and tabs at its ends

}  // namespace plugins
