#include "plugins/sdk/matrices.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace plugins {

void SetIdentity(Matrix& matrix) {
  matrix = {};
  for (int i = 0; i < 4; ++i) matrix.m[i][i] = 1;
}

void TransformPoint(Point3& point, const Matrix& matrix) {
  const auto [x, y, z] = point;
  for (int axis = 0; axis < 3; ++axis) {
    point[axis] = x * matrix.m[0][axis] + y * matrix.m[1][axis] + z * matrix.m[2][axis] + matrix.m[3][axis];
  }
}

namespace {

// Gaussian elimination. Each step takes the row whose pivot is the largest beside its other numbers.
struct Elimination {
  explicit Elimination(const Matrix& matrix) : m(matrix) {
    for (int row = 0; row < 4; ++row) {
      scale[row] = std::abs(*std::ranges::max_element(m.m[row], {}, [](double a) { return std::abs(a); }));
    }
    for (int step = 0; step < 3; ++step) Eliminate(step);
  }

  void Eliminate(int step) {
    int pivot = step;
    double largest = 0;
    for (int i = step; i < 4; ++i) {
      const double size = std::abs(m.m[order[i]][step]) / scale[order[i]];
      if (size > largest) largest = size, pivot = i;
    }
    std::swap(order[step], order[pivot]);
    const auto& from = m.m[order[step]];
    for (int i = step + 1; i < 4; ++i) {
      auto& row = m.m[order[i]];
      row[step] /= from[step];  // the factor stays there for the right-hand sides
      for (int column = step + 1; column < 4; ++column) row[column] -= row[step] * from[column];
    }
  }

  void Solve(int unit, double (&x)[4]) const {
    double b[4] = {};
    b[unit] = 1;
    for (int step = 0; step < 3; ++step) {
      for (int i = step + 1; i < 4; ++i) b[order[i]] -= m.m[order[i]][step] * b[order[step]];
    }
    for (int i = 3; i >= 0; --i) {
      const auto& row = m.m[order[i]];
      x[i] = b[order[i]];
      for (int j = i + 1; j < 4; ++j) x[i] -= row[j] * x[j];
      x[i] /= row[i];
    }
  }

  Matrix m;
  int order[4] = {0, 1, 2, 3};
  double scale[4];
};

}  // namespace

bool Invert(Matrix& out, Matrix matrix) {
  const Elimination elimination(matrix);
  bool isFinite = true;
  for (int column = 0; column < 4; ++column) {
    double x[4];
    elimination.Solve(column, x);
    for (int row = 0; row < 4; ++row) {
      out.m[row][column] = x[row];
      isFinite = isFinite && std::isfinite(x[row]);
    }
  }
  return isFinite;
}

}  // namespace plugins
