#pragma once

#include <cstdint>

// Tables that live for a whole run.
namespace engine {

inline constexpr int kLatticeNoiseSize = 4097;

// Each point of the noise's lattice hashes to an entry of its table.
inline constexpr uint32_t kLatticeHashX = 74809041, kLatticeHashY = 113448903, kLatticeHashZ = 184734183;
inline constexpr uint32_t kLatticeHashMask = 4095;

struct SharedTables {
  uint32_t DitherMatrix[16][16] = {};  // thresholds 1 to 255
  float RandomFloatTable[256] = {};    // [0, 1) in steps of 1/256
  float ByteFractionTable[256] = {};   // a colour byte as a fraction
  uint32_t EngineRandomState = 1;      // of `RandomNumbers`
  float* latticeNoise = nullptr;  // kLatticeNoiseSize random values from 0 to 1, behind all procedural noise
  // The same in the order in which a walk along z meets them, and on beyond the end for a load of four.
  float latticeAlongZ[kLatticeHashMask + 4] = {};
};
inline SharedTables tables;

void PlixBuildDitherMatrix();
bool PlixBuildRandomTables();  // false when the noise table has no room
void BuildByteFractionTable();

bool InitLatticeNoise(void* (*allocate)(uint64_t), uint32_t* seed);
void FreeLatticeNoise(void (*release)(void*));

}  // namespace engine
