#pragma once

#include <cstdint>

namespace engine {

struct FileSpec;

// Stores coordinates along a line as straight pieces, which pass the points on their way within 1/2560:
// the first value, then for each piece its length less one, in a byte, and the slope. There is at least one
// point.
void WriteCurve(FileSpec* file, const double* points, int32_t count);

}  // namespace engine
