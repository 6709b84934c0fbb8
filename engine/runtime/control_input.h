#pragma once

#include <cstdint>

#include "engine/runtime/buffered_file.h"

// The control file of the run, read strictly in stream order by whoever owns the next block, and its pool of
// records that several groups, lights or frames share.
namespace engine {

struct ControlInput {
  FileSpec* file = nullptr;
  int64_t poolOffset = 0;
  uint64_t poolSize = 0;
  uint8_t* pool = nullptr;  // loaded for the length of a frame's loading; null: read from the file
};
inline ControlInput control;

void CtrlLoadDataPool();
void CtrlReleaseDataPool();

}  // namespace engine
