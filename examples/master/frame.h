#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "zavuv/path.h"

struct SharedFile {
  Zavuv::FS_Path here;
  std::string there;  // its name at a slave, which has one folder for all files of a job
};

// What one control file renders.
struct Frame {
  uint32_t number = 0;
  std::string controlFile;  // as the person names it
  std::vector<SharedFile> inputs = {};
  SharedFile output = {};
};

// Finds the files of a frame. Answers its control file, changed to name them as they are called at slaves.
// Throws what is wrong with it.
std::string ReadControlFile(Frame& frame);
