#pragma once

#include <cstdint>

namespace engine {

// As the preferences file gives them; 0 switches the first five off.
struct EnginePreferences {
  int32_t groupCulling = 1;
  int32_t rayTracedReflection = 1;
  int32_t rayTracedRefraction = 1;
  int32_t rayTracedShadows = 1;
  int32_t rayTracedShaders = 1;
  int32_t rayRecursion = 10;
  int32_t bspSetting = 10;
  int32_t blockSize = 1048576;
};

void PlixApplyPreferences(const EnginePreferences& preferences);

// Starts the heaps under the budget, 0 for the engine's own, and reads the preferences file when there is
// one.
void PlixReadPreferences(uint64_t memoryBudget);

}  // namespace engine
