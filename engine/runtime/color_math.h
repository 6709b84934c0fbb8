#pragma once

#include <algorithm>
#include <cmath>

#include "engine/runtime/math_types.h"

// Arithmetic on colours, channel by channel, and on the factors that scale them.
namespace engine {

inline Color3 operator+(const Color3& a, const Color3& b) {
  return {a.red + b.red, a.green + b.green, a.blue + b.blue};
}
inline Color3 operator-(const Color3& a, const Color3& b) {
  return {a.red - b.red, a.green - b.green, a.blue - b.blue};
}
inline Color3 operator*(const Color3& a, const Color3& b) {
  return {a.red * b.red, a.green * b.green, a.blue * b.blue};
}
inline Color3 operator*(const Color3& color, float factor) {
  return {color.red * factor, color.green * factor, color.blue * factor};
}
inline Color3& operator+=(Color3& a, const Color3& b) { return a = a + b; }
inline Color3& operator*=(Color3& a, const Color3& b) { return a = a * b; }
inline Color3& operator*=(Color3& color, float factor) { return color = color * factor; }

inline Color3 Max(const Color3& a, const Color3& b) {
  return {std::max(a.red, b.red), std::max(a.green, b.green), std::max(a.blue, b.blue)};
}
inline Color3 Min(const Color3& a, const Color3& b) {
  return {std::min(a.red, b.red), std::min(a.green, b.green), std::min(a.blue, b.blue)};
}

inline float HighestPart(const Color3& color) { return std::max({color.red, color.green, color.blue}); }

// Of lights that take light away too.
inline float LargestPart(const Color3& color) {
  return std::max({std::fabs(color.red), std::fabs(color.green), std::fabs(color.blue)});
}

inline float MeanPart(const Color3& color) { return (color.red + color.green + color.blue) / 3; }

inline Color3 Blend(const Color3& from, const Color3& to, float amount) {
  return from + (to - from) * amount;
}

// Towards the grey of the highest part.
inline Color3 Desaturated(const Color3& color, float amount) {
  const float most = HighestPart(color);
  return Blend(color, {most, most, most}, amount);
}

inline float LimitFraction(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }  // also no number

// From 0 to 1, and level at both ends.
template <class Number>
Number SmoothStep(Number share) {
  return (3 - 2 * share) * share * share;
}

// For curves over a cosine or a share: a base that rounding left below 0 counts as 0, and a negative power of
// 0 stays finite, so that it vanishes when it scales nothing.
inline float CurvePower(float base, float exponent) {
  return std::min(std::pow(std::max(base, 0.0f), exponent), 1e9f);
}

}  // namespace engine
