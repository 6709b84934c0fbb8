#pragma once

#include <string_view>

#include "common/pstring.h"
#include "engine/runtime/buffered_file.h"

namespace engine {

// The extension in capitals, the name in any case.
inline bool NameEndsWith(const FileSpec* file, std::string_view extension) {
  return UpperCasePStringCopy(AnioGetFileName(file)).View().ends_with(extension);
}

// Opens the file for `read`, which answers whether it went well. False also once the run stops.
template <class Read>
bool ReadPictureFile(FileSpec* file, Read read) {
  if (!BfioOpenRead(file)) return false;
  const bool isRead = read();
  BfioCloseRead(file);
  return isRead && !errors.AbortFlag;
}

}  // namespace engine
