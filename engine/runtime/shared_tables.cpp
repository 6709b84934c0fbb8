#include "engine/runtime/shared_tables.h"

#include <algorithm>
#include <iterator>

#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"

namespace engine {

// The lowest bit of a row and column weighs most, so that neighbouring thresholds lie far apart.
void PlixBuildDitherMatrix() {
  constexpr uint32_t kOrder[2][2] = {{0, 2}, {3, 1}};
  for (int row = 0; row < 16; ++row) {
    for (int column = 0; column < 16; ++column) {
      uint32_t rank = 0;
      for (int bit = 0; bit < 4; ++bit) rank = 4 * rank + kOrder[row >> bit & 1][column >> bit & 1];
      tables.DitherMatrix[row][column] = std::min(rank + 1, 255u);
    }
  }
}

// Draws points of the square from -1 to 1 until 2048 have fallen into the unit circle. Nobody keeps them,
// but all later draws of a run start from the state that they leave.
static void DrawUnitCircle(RandomSteps& random) {
  for (int inside = 0; inside < 2048;) {
    const double x = random.Offset();
    const double y = random.Offset();
    if (x * x + y * y < 1) ++inside;
  }
}

bool PlixBuildRandomTables() {
  tables.EngineRandomState = 1;
  if (!InitLatticeNoise(CacheAlloc, &tables.EngineRandomState)) return false;
  RandomNumbers random;
  for (float& value : tables.RandomFloatTable) value = float(random.Draw(8)) / 256;
  DrawUnitCircle(random);
  return true;
}

void BuildByteFractionTable() {
  for (int i = 0; i < 256; ++i) tables.ByteFractionTable[i] = float(i) * (1.0f / 255);
}

bool InitLatticeNoise(void* (*allocate)(uint64_t), uint32_t* seed) {
  tables.latticeNoise = static_cast<float*>(allocate(kLatticeNoiseSize * sizeof(float)));
  if (!tables.latticeNoise) return false;
  RandomSteps random{seed ? *seed : 1};
  for (int i = 0; i < kLatticeNoiseSize; ++i) tables.latticeNoise[i] = float(random.Step() * 2.328306436e-10);
  if (seed) *seed = random.state;
  for (uint32_t z = 0; z < std::size(tables.latticeAlongZ); ++z)
    tables.latticeAlongZ[z] = tables.latticeNoise[z * kLatticeHashZ & kLatticeHashMask];
  return true;
}

void FreeLatticeNoise(void (*release)(void*)) {
  if (release) release(tables.latticeNoise);
  tables.latticeNoise = nullptr;
}

}  // namespace engine
