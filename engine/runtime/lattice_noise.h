#pragma once

#include <cstdint>

// Smooth random values from 0 to 1 that fill space, and sums of them. They need the table of random values
// that exists while the engine runs.
namespace engine {

float LatticeNoise(double x, double y, double z);        // without edges, at 27 values a point
float LatticeNoiseLinear(double x, double y, double z);  // with faint edges, at 8

// Noise of several octaves, each twice as fine as the one before and of `gain` times its amplitude; the first
// are smooth ones. This one varies around 0.5.
float Turbulence(double x, double y, double z, float gain, float amplitude, int32_t smoothOctaves,
                 int32_t octaves);

// The same folded into bands, from 0 to 1: `frequency` says how many.
float TurbulenceSine(double x, double y, double z, float gain, float base, float amplitude, float frequency,
                     int32_t smoothOctaves, int32_t octaves);

}  // namespace engine
