#pragma once

#include <cstdint>

#include "tests/plugins/test_failure.h"

// What the test flare is told: its data block, as the scene stores it.
struct TestFlare {
  uint32_t instance = 0;  // the first word is always the plug-in's own
  enum Shape : uint32_t { disc, star };
  uint32_t shape = disc;
  float radius = 4;          // pixels
  uint32_t failingCall = 0;  // a selector, and what it answers
  int32_t failure = 0;
  uint32_t tellsCalls = 0;    // on the standard output
  uint32_t leavesMemory = 0;  // for the engine to free, and resizes its data
};
