#include "engine/runtime/vector_math.h"

#include <algorithm>
#include <utility>

namespace engine {

double SegmentDistance(const Point& startA, const Point& directionA, double lengthA, const Point& startB,
                       const Point& directionB, double lengthB) {
  const auto pointOnA = [&](double distance) {
    return distance > 0 ? PointAlong(startA, directionA, std::min(distance, lengthA)) : startA;
  };
  const auto nearestOnA = [&](const Point& point) {
    return pointOnA(PointDot(directionA, point) - PointDot(directionA, startA));
  };

  Point normal, across;
  PointCross(normal, directionA, directionB);
  PointCross(across, Difference(startB, startA), directionB);
  const double square = PointDot(normal, normal);
  Point a = square > 0 ? pointOnA(PointDot(across, normal) / square) : startA;
  Point b = startB;
  const double distanceOnB = PointDot(directionB, a) - PointDot(directionB, startB);
  if (distanceOnB > lengthB) {
    b = PointAlong(startB, directionB, lengthB);
    a = nearestOnA(b);
  } else if (distanceOnB >= 0) {
    b = PointAlong(startB, directionB, distanceOnB);
  } else {
    a = nearestOnA(b);
  }
  return PointLength(Difference(b, a));
}

Matrix4d& MatrixTranslate4d(Matrix4d& m, double x, double y, double z) {
  for (auto& row : m.m) {
    row[0] += row[3] * x;
    row[1] += row[3] * y;
    row[2] += row[3] * z;
  }
  return m;
}

Matrix4d& MatrixScale4d(Matrix4d& m, double x, double y, double z) {
  const auto guarded = [](double factor) {
    if (std::fabs(factor) >= 1e-10) return factor;
    return factor < 0 ? -1e-10 : 1e-10;
  };
  x = guarded(x), y = guarded(y), z = guarded(z);
  for (auto& row : m.m) row[0] *= x, row[1] *= y, row[2] *= z;
  return m;
}

namespace {

// Gaussian elimination with scaled partial pivoting. Pictures depend on the order of these operations.
template <class T, int size>
SquareMatrix<T, size> Inverse(const SquareMatrix<T, size>& matrix) {
  T a[3][3], scale[3];
  for (int i = 0; i < 3; ++i) {
    std::copy_n(matrix[i], 3, a[i]);
    scale[i] = 1 / std::max({std::abs(a[i][0]), std::abs(a[i][1]), std::abs(a[i][2])});
  }
  const auto weight = [&](int row, int column) { return std::abs(a[row][column]) * scale[row]; };
  // Keeps the multiplier in the place of the element that becomes 0.
  const auto eliminate = [&](int row, int pivot, int column) {
    a[row][column] /= a[pivot][column];
    for (int j = column + 1; j < 3; ++j) a[row][j] -= a[row][column] * a[pivot][j];
  };

  int order[3] = {0, 1, 2};
  int best = 0;
  for (int i = 1; i < 3; ++i) {
    if (weight(i, 0) > weight(best, 0)) best = i;
  }
  std::swap(order[0], order[best]);
  eliminate(order[1], order[0], 0);
  eliminate(order[2], order[0], 0);
  if (weight(order[2], 1) > weight(order[1], 1)) std::swap(order[1], order[2]);
  eliminate(order[2], order[1], 1);

  const auto [p, q, t] = order;
  const T reciprocal[3] = {1 / a[p][0], 1 / a[q][1], 1 / a[t][2]};
  SquareMatrix<T, size> inverse;
  for (int k = 0; k < 3; ++k) {
    T b[3] = {};
    b[k] = 1;
    b[q] -= a[q][0] * b[p];
    b[t] -= a[t][0] * b[p] + a[t][1] * b[q];
    const T x2 = b[t] * reciprocal[2];
    const T x1 = (b[q] - a[q][2] * x2) * reciprocal[1];
    const T x0 = (b[p] - a[p][1] * x1 - a[p][2] * x2) * reciprocal[0];
    inverse[0][k] = x0, inverse[1][k] = x1, inverse[2][k] = x2;
  }
  if constexpr (size == 4) {
    const T* move = matrix[3];
    for (int j = 0; j < 3; ++j) {
      inverse[3][j] = -(move[0] * inverse[0][j] + move[1] * inverse[1][j] + move[2] * inverse[2][j]);
    }
  }
  return inverse;
}

}  // namespace

Matrix4d MatrixInvert4d(const Matrix4d& matrix) { return Inverse(matrix); }
Matrix4f MatrixInvert4f(const Matrix4f& matrix) { return Inverse(matrix); }
Matrix3d MatrixInvert3d(const Matrix3d& matrix) { return Inverse(matrix); }

void Orthonormalize3f(Matrix3f& matrix) {
  for (auto& row : matrix.m) {
    const Vec3 vector = {row[0], row[1], row[2]};
    const float square = Vec3Dot(vector, vector);
    if (square == 1) continue;
    if (square + 1 == 1) {
      row[0] = 1, row[1] = 0, row[2] = 0;
    } else {
      const float factor = 1 / std::sqrt(square);
      for (float& value : row) value *= factor;
    }
  }
}

}  // namespace engine
