#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The name of a file's backup, counted from 1: "Palette.bak", "Palette.bak 2". The file's name is cut so that
// the whole has at most 31 bytes.
std::string FWBackupName(std::string_view fileName, int32_t number);
