#include "framework/desktop/file_names.h"

#include <strings.h>

#include <algorithm>

namespace desktop {

size_t FileNameExcess(std::string_view path, const FileNameLimits& limits) {
  const size_t nameSize = path.size() - (path.rfind('/') + 1);  // all of it without a slash
  const auto excess = [](size_t size, size_t limit) { return size > limit ? size - limit : 0; };
  return std::max(excess(nameSize, limits.name), excess(path.size(), limits.path));
}

std::string_view ShortenName(std::string_view name, size_t excess) {
  if (excess >= name.size()) return {};
  size_t size = name.size() - excess;
  const auto isInsideCharacter = [&] { return (uint8_t(name[size]) & 0xC0) == 0x80; };
  while (excess > 0 && size > 0 && isInsideCharacter()) --size;
  return name.substr(0, size);
}

std::string CompleteFileName(std::string_view name, const FileQuestion& question) {
  std::string complete(name);
  if (name.empty() || question.defaultExtension.empty()) return complete;
  const size_t dot = name.rfind('.'), slash = name.rfind('/');
  if (dot != name.npos && (slash == name.npos || dot > slash)) {
    const std::string extension(name.substr(dot + 1));
    const auto isSame = [&](const std::string& own) {
      return strcasecmp(own.c_str(), extension.c_str()) == 0;
    };
    if (question.onlyExtensions.empty() || std::ranges::any_of(question.onlyExtensions, isSame))
      return complete;
  }
  return (complete += '.') += question.defaultExtension;
}

}  // namespace desktop
