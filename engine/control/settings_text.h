#pragma once

#include <cstdint>
#include <string>

#include "common/pstring.h"

// Small text files with one setting a line: tokens between blanks, commas and tabs.
namespace engine {

struct FileSpec;

struct SettingsText {
  FileSpec* file = nullptr;
  std::string line;  // what is left of the current one
};

bool SettingsOpen(SettingsText& settings, FileSpec* file);
void SettingsClose(SettingsText& settings);

bool SettingsAtEnd(const SettingsText& settings);
void SettingsNextLine(SettingsText& settings);
void SettingsSkipSeparators(SettingsText& settings);

// Texts are cut at 255 characters.
PString SettingsNextToken(SettingsText& settings);
int32_t SettingsReadInt(SettingsText& settings);  // 0 for a token that is no number

// The next value of the line, or all that is left of it; the rest of the line is ignored.
int32_t SettingsReadIntLine(SettingsText& settings);
double SettingsReadRealLine(SettingsText& settings);
PString SettingsReadStringLine(SettingsText& settings);

}  // namespace engine
