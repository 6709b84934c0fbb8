#pragma once

#include "framework/foundation/resources/resources.h"

// An open resource file of a plug-in. Two things tell which one it is: the slot that the file has as long as
// it is open, and a stamp that no later one gets.
struct Zq_ResourceFile {
  const int16_t number;
  const int64_t stamp = FWFirstResourceFile::StampOf(number);
};
