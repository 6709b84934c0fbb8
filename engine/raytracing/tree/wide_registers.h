#pragma once

namespace engine {

// Whether this processor may run the functions that are compiled for AVX2. They give the same bits as the
// others.
inline const bool hasWideRegisters = __builtin_cpu_supports("avx2");

}  // namespace engine
