#pragma once

#include "slave/strips/stitch_target.h"

struct RpfStripInfo {
  const Zavuv::FS_Path* path = nullptr;
  int16_t left = 0, right = 0, bottom = 0, top = 0;  // the last two columns and rows belong to the image
  uint64_t fileSize = 0;
  std::vector<uint32_t> scanlines;  // their places in the file, from the bottom

  int32_t GetHeight() const { return top - bottom + 1; }
  uint64_t GetDataOffset() const;
  uint64_t GetDataSize() const { return fileSize - GetDataOffset(); }

  void Read(const Zavuv::FS_Path& strip);  // throws what is wrong with it
};

namespace TarvUtils_II {

// Strips of one image, from its top.
bool StitchRPF(const StripGroup& strips, StitchTarget& target);

}  // namespace TarvUtils_II
