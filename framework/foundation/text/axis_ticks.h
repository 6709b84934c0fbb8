#pragma once

#include <cstdint>

// 1, 2 or 5 times a power of ten: the nearest such number, or the first that is not below.
double FWNiceNumber(double value, bool round);

// Labels an axis with about so many ticks at nice numbers. Draw them while they are below the upper end,
// which lies half a step beyond the last. Outputs may be null.
void FWAxisTicks(double min, double max, int32_t ticks, double* axisMin, double* axisMax, double* step,
                 int32_t* decimals);
