#pragma once

#include <cstdint>

#include "tests/plugins/test_failure.h"

// What the test plug-in is told: its data block, as the scene stores it.
struct TestGeometry {
  uint32_t instance = 0;     // the first word is always the plug-in's own
  double offset[3] = {};     // of the tetrahedron, or of what the descendants built
  uint32_t color = ~0u;      // bytes: alpha, red, green, blue
  uint32_t failingCall = 0;  // a selector, and what it answers
  int32_t failure = 0;
  uint32_t tellsCalls = 0;     // on the standard output
  uint32_t leavesMemory = 0;   // for the engine to free
  uint32_t duplicates = 0;     // leaves the descendants where they are, with a copy of each at the offset,
  uint32_t looksAtCopies = 0;  // whose records it asks for
};
