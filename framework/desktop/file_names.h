#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "framework/desktop/file_question.h"

namespace desktop {

struct FileNameLimits {  // in bytes
  size_t name = 255;
  size_t path = 4095;
};

// By how many bytes the path is too long, or the name at its end.
size_t FileNameExcess(std::string_view path, const FileNameLimits& limits = {});

// Takes at least so many bytes off the end, and only whole characters.
std::string_view ShortenName(std::string_view name, size_t excess);

// With the extension that the question asks for.
std::string CompleteFileName(std::string_view name, const FileQuestion& question);

}  // namespace desktop
