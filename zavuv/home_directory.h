#pragma once

#include "zavuv/path.h"

// The folder that plug-ins are told to be at home in.
class HomeDirectory : public Zavuv::FS_Path {
 public:
  explicit HomeDirectory(const Zavuv::FS_Path& path) : FS_Path(path) {}
  ~HomeDirectory();  // the current one leaves none behind
  HomeDirectory(const HomeDirectory&) = delete;
};

void SetHomeDirectory(HomeDirectory* directory);
HomeDirectory* GetHomeDirectory();  // null when there is none
