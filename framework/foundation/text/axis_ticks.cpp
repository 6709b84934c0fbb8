#include "framework/foundation/text/axis_ticks.h"

#include <algorithm>
#include <cmath>

#include "common/saturated.h"

static double PowerOfTen(int32_t exponent) {
  double power = 1;
  for (int32_t i = std::abs(exponent); i > 0; --i) power *= 10;
  return exponent < 0 ? 1 / power : power;
}

double FWNiceNumber(double value, bool round) {
  if (!(value > 0) || std::isinf(value)) return 0;
  const double power = PowerOfTen(int32_t(std::floor(std::log10(value))));
  const double fraction = value / power;
  if (round) return (fraction < 1.5 ? 1 : fraction < 3 ? 2 : fraction < 7 ? 5 : 10) * power;
  return (fraction <= 1 ? 1 : fraction <= 2 ? 2 : fraction <= 5 ? 5 : 10) * power;
}

void FWAxisTicks(double min, double max, int32_t ticks, double* axisMin, double* axisMax, double* step,
                 int32_t* decimals) {
  double distance = FWNiceNumber(FWNiceNumber(max - min, false) / std::max(ticks - 1, 1), true);
  if (distance == 0) distance = 1;  // a single value has no range to divide
  if (axisMin) *axisMin = std::floor(min / distance) * distance;
  if (axisMax) *axisMax = std::ceil(max / distance) * distance + distance / 2;
  if (step) *step = distance;
  if (decimals) *decimals = std::max(0, Saturated<int32_t>(-std::floor(std::log10(distance))));
}
