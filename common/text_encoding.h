#pragma once

#include <string>
#include <string_view>

// Text is UTF-8. That of files from older systems is Windows-1252, with nothing that says so.
bool IsUtf8(std::string_view text);
std::string Utf8FromWindows1252(std::string_view text);

// Takes the first character off the text, which has one. A byte that is no part of UTF-8 is the character
// that it is in Windows-1252.
char32_t TakeCharacter(std::string_view& text);
void AppendCharacter(std::string& text, char32_t character);
