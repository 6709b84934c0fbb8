#pragma once

#include <string>

#include "zavuv/path.h"

// What plug-ins know a file by.
struct Zq_FileRef {
  Zavuv::FS_Path directory;
  std::string name;
  uint32_t type = 0;
  std::string extension;  // without its dot

  static Zq_FileRef Of(const Zavuv::FS_Path& chosen);  // by a person

  // The name gets the extension, unless it ends in that or in another one of the type.
  Zavuv::FS_Path GetPath() const;
};
