#pragma once

#include <emmintrin.h>

#include <cstdint>

// Four numbers side by side.
namespace engine {

using Floats = float __attribute__((vector_size(16)));
using Ints = int32_t __attribute__((vector_size(16)));

inline Floats FourOf(double value) { return _mm_set1_ps(float(value)); }

inline Floats Larger(Floats a, Floats b) { return a > b ? a : b; }  // b when a is no number
inline Floats Smaller(Floats a, Floats b) { return a < b ? a : b; }

}  // namespace engine
