#pragma once

#include <concepts>
#include <limits>

// Truncates toward zero; what the type cannot hold becomes its nearest value, and what is no number 0.
template <std::integral T>
constexpr T Saturated(double value) {
  using Limits = std::numeric_limits<T>;
  if (value > Limits::min() - 1.0 && value < Limits::max() + 1.0) [[likely]]
    return T(value);
  if (value != value) return 0;
  return value < 0 ? Limits::min() : Limits::max();
}
