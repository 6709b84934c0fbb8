#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/runtime/math_types.h"

// Arithmetic on points, vectors and matrices. What ends in floats is computed in doubles and rounded once,
// except where a comment says otherwise. A destination may be one of the operands.
namespace engine {

// ---- Points and vectors ----

inline double PointDot(const Point& a, const Point& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

inline Point& PointCross(Point& destination, const Point& a, const Point& b) {
  return destination = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline Point& PointSubtract(Point& destination, const Point& a, const Point& b) {
  return destination = {a.x - b.x, a.y - b.y, a.z - b.z};
}

inline Point& PointScale(Point& destination, const Point& source, double scale) {
  return destination = {source.x * scale, source.y * scale, source.z * scale};
}

inline double PointLength(const Point& point) { return std::sqrt(PointDot(point, point)); }

inline Point Difference(const Point& a, const Point& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }

inline Point Cross(const Point& a, const Point& b) {
  Point cross;
  return PointCross(cross, a, b);
}

inline Point PointAlong(const Point& start, const Point& way, double share) {
  return {start.x + share * way.x, start.y + share * way.y, start.z + share * way.z};
}

inline double PointDistance(const Point& a, const Point& b) { return PointLength(Difference(a, b)); }

inline Vec3& Vec3FromPoint(Vec3& destination, const Point& source) {
  return destination = {float(source.x), float(source.y), float(source.z)};
}

inline Vec3 Vec3Of(const Point& point) { return {float(point.x), float(point.y), float(point.z)}; }

inline Point PointFromVec3(const Vec3& vector) { return {vector.x, vector.y, vector.z}; }

inline float Vec3Dot(const Vec3& a, const Vec3& b) {
  return float(PointDot(PointFromVec3(a), PointFromVec3(b)));
}

inline Vec3& Vec3Cross(Vec3& destination, const Vec3& a, const Vec3& b) {
  Point cross;
  return Vec3FromPoint(destination, PointCross(cross, PointFromVec3(a), PointFromVec3(b)));
}

// Where a mirror sends light from a direction. The cosine is that between the direction and the normal.
inline Vec3 MirroredDirection(const Vec3& direction, const Vec3& normal, float cosine) {
  const float twice = 2 * cosine;
  return {twice * normal.x - direction.x, twice * normal.y - direction.y, twice * normal.z - direction.z};
}

// The difference of two floats rounds to the same value in either precision.
inline Vec3& Vec3Subtract(Vec3& destination, const Vec3& a, const Vec3& b) {
  return destination = {a.x - b.x, a.y - b.y, a.z - b.z};
}

// In floats throughout.
inline Vec3 Vec3Along(const Vec3& start, const Vec3& way, float share) {
  return {start.x + share * way.x, start.y + share * way.y, start.z + share * way.z};
}

inline Vec3 Opposite(const Vec3& vector) { return {-vector.x, -vector.y, -vector.z}; }

// False, and the vector unchanged, when it is shorter than the minimum.
inline bool Vec3Normalize(Vec3& vector, float minimum) {
  const double length = PointLength(PointFromVec3(vector));
  if (length < minimum) return false;
  const float divisor = float(length);
  vector = {vector.x / divisor, vector.y / divisor, vector.z / divisor};
  return true;
}

// False, and the point unchanged, when it has no direction worth the name.
inline bool PointNormalize(Point& point) {
  const double length = PointLength(point);
  if (!(length >= 1e-6 && length <= std::numeric_limits<double>::max())) return false;
  PointScale(point, point, 1 / length);
  return true;
}

// One of no length keeps it.
inline Point& PointSetLength(Point& point, double length) {
  const double old = PointLength(point);
  return old > 0 ? PointScale(point, point, length / old) : point;
}

// Vectors of no length become (0, 0, 1).
inline void Normalize3d(double& x, double& y, double& z) {
  const double square = x * x + y * y + z * z;
  if (square > 0) {
    const double factor = 1 / std::sqrt(square);
    x *= factor, y *= factor, z *= factor;
  } else {
    x = 0, y = 0, z = 1;
  }
}

// The same; square, root and reciprocal are rounded to float one by one.
inline void Normalize3f(float& x, float& y, float& z) {
  const float square = Vec3Dot({x, y, z}, {x, y, z});
  if (square > 0) {
    const float factor = 1 / std::sqrt(square);
    x *= factor, y *= factor, z *= factor;
  } else {
    x = 0, y = 0, z = 1;
  }
}

inline void Cross3f(double ax, double ay, double az, double bx, double by, double bz, double& x, double& y,
                    double& z) {
  x = ay * bz - az * by;
  y = az * bx - ax * bz;
  z = ax * by - ay * bx;
}

// By the angle with this sine and cosine.
inline void Rotate2f(float sine, float cosine, float& p, float& q) {
  const double oldP = p, oldQ = q;
  p = float(oldP * cosine - oldQ * sine);
  q = float(oldP * sine + oldQ * cosine);
}

// The shortest distance between two segments, each given by its start, unit direction and length.
double SegmentDistance(const Point& startA, const Point& directionA, double lengthA, const Point& startB,
                       const Point& directionB, double lengthB);

// ---- Matrices ----

template <class T, int size>
SquareMatrix<T, size> MatrixProduct(const SquareMatrix<T, size>& a, const SquareMatrix<T, size>& b) {
  SquareMatrix<T, size> product;
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) {
      T sum = a[row][0] * b[0][column];
      for (int i = 1; i < size; ++i) sum += a[row][i] * b[i][column];
      product[row][column] = sum;
    }
  }
  return product;
}

// A matrix in another precision, or the upper left part of it.
template <class Target, class T, int size>
Target MatrixPart(const SquareMatrix<T, size>& source) {
  Target part;
  constexpr int kSize = sizeof part.m / sizeof part.m[0];
  static_assert(kSize <= size);
  for (int row = 0; row < kSize; ++row) std::copy_n(source[row], kSize, part[row]);
  return part;
}

// m = m × n: the old m applies first. In the precision of the matrices.
inline void MatrixConcat4d(Matrix4d& m, const Matrix4d& n) { m = MatrixProduct(m, n); }
inline void MatrixConcat4f(Matrix4f& m, const Matrix4f& n) { m = MatrixProduct(m, n); }
inline void MatrixConcat3d(Matrix3d& m, const Matrix3d& n) { m = MatrixProduct(m, n); }
inline void MatrixConcat3f(Matrix3f& m, const Matrix3f& n) { m = MatrixProduct(m, n); }

// m = n × m: n applies first.
inline void MatrixPreConcat4d(Matrix4d& m, const Matrix4d& n) { m = MatrixProduct(n, m); }

// m = m × the translation.
Matrix4d& MatrixTranslate4d(Matrix4d& m, double x, double y, double z);

// m = m × the scaling. Factors keep a magnitude of at least 1e-10, so that the matrix can be inverted.
Matrix4d& MatrixScale4d(Matrix4d& m, double x, double y, double z);

// Column 3 of a 4 × 4 matrix counts as (0, 0, 0, 1). A singular matrix gives values that are not finite.
Matrix4d MatrixInvert4d(const Matrix4d& matrix);
Matrix4f MatrixInvert4f(const Matrix4f& matrix);
Matrix3d MatrixInvert3d(const Matrix3d& matrix);

// Of the upper left 3 × 3 part; false for mirrors and for matrices that flatten.
inline bool MatrixDeterminantPositive(const Matrix4d& m) {
  return (m[0][2] * m[1][0] - m[0][0] * m[1][2]) * m[2][1] +
             (m[0][1] * m[1][2] - m[1][1] * m[0][2]) * m[2][0] +
             (m[0][0] * m[1][1] - m[0][1] * m[1][0]) * m[2][2] >
         0;
}

// Values fill the matrix column by column.
inline Matrix3f& SetMatrix3f(Matrix3f& matrix, float m00, float m10, float m20, float m01, float m11,
                             float m21, float m02, float m12, float m22) {
  matrix[0][0] = m00, matrix[0][1] = m01, matrix[0][2] = m02;
  matrix[1][0] = m10, matrix[1][1] = m11, matrix[1][2] = m12;
  matrix[2][0] = m20, matrix[2][1] = m21, matrix[2][2] = m22;
  return matrix;
}

// Gives each row unit length and leaves the angles between them; a row of no length becomes (1, 0, 0).
void Orthonormalize3f(Matrix3f& matrix);

inline void TransformPoint4d(double& x, double& y, double& z, const Matrix4d& m) {
  const double oldX = x, oldY = y, oldZ = z;
  x = oldX * m[0][0] + oldY * m[1][0] + oldZ * m[2][0] + m[3][0];
  y = oldX * m[0][1] + oldY * m[1][1] + oldZ * m[2][1] + m[3][1];
  z = oldX * m[0][2] + oldY * m[1][2] + oldZ * m[2][2] + m[3][2];
}

inline void TransformVec3(Vec3& vector, const Matrix4d& m) {
  Point point = PointFromVec3(vector);
  TransformPoint4d(point.x, point.y, point.z, m);
  Vec3FromPoint(vector, point);
}

// ---- Numbers ----

// Turns a negative zero into zero.
inline bool IsFiniteDouble(double& value) {
  if (value == 0) value = 0;
  return std::isfinite(value);
}

}  // namespace engine
