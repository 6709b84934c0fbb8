#pragma once

#include <cstdint>

#include "common/rect16.h"

namespace engine {

struct Point {
  double x = 0, y = 0, z = 0;
  bool operator==(const Point&) const = default;
};
inline constexpr double Point::*kCoordinates[3] = {&Point::x, &Point::y, &Point::z};

struct Vec3 {
  float x = 0, y = 0, z = 0;
  bool operator==(const Vec3&) const = default;
};

struct Color3 {
  float red = 0, green = 0, blue = 0;
};

struct AlphaColor {
  float alpha = 0;
  Color3 color;
};

// Rows one after the other. Points are row vectors: (x, y, z, 1) times the matrix, so row 3 holds the
// translation, and A times B applies A first. A new matrix is the identity.
template <class T, int size>
struct SquareMatrix {
  T m[size][size];

  constexpr SquareMatrix() : m{} {
    for (int i = 0; i < size; ++i) m[i][i] = 1;
  }
  T* operator[](int row) { return m[row]; }
  const T* operator[](int row) const { return m[row]; }
  bool operator==(const SquareMatrix&) const = default;
};
using Matrix4d = SquareMatrix<double, 4>;
using Matrix4f = SquareMatrix<float, 4>;
using Matrix3d = SquareMatrix<double, 3>;
using Matrix3f = SquareMatrix<float, 3>;

// Bottom and right are exclusive.
struct Rect {
  int32_t top = 0, left = 0, bottom = 0, right = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
};

// Bytes in the order of files and of pictures in memory.
struct ColorARGB {
  uint8_t alpha = 0, red = 0, green = 0, blue = 0;
  bool operator==(const ColorARGB&) const = default;
};

}  // namespace engine
