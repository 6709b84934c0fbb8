#include "engine/runtime/vector_math.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>

#include "engine/runtime/rectangles.h"

namespace engine {
namespace {

std::mt19937 random(1);
double Draw(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }

Point DrawPoint() { return {Draw(-2, 2), Draw(-2, 2), Draw(-2, 2)}; }

Point Transformed(Point point, const Matrix4d& matrix) {
  TransformPoint4d(point.x, point.y, point.z, matrix);
  return point;
}

void ExpectNear(const Point& a, const Point& b, double tolerance) {
  EXPECT_NEAR(a.x, b.x, tolerance);
  EXPECT_NEAR(a.y, b.y, tolerance);
  EXPECT_NEAR(a.z, b.z, tolerance);
}

template <class T, int size>
void ExpectIdentity(const SquareMatrix<T, size>& matrix, double tolerance) {
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) {
      ASSERT_NEAR(matrix[row][column], row == column, tolerance) << row << ", " << column;
    }
  }
}

Matrix4d DrawTransform() {
  Matrix4d matrix;
  do {
    for (auto& row : matrix.m) {
      // Zeros make every order of pivots happen.
      for (int column = 0; column < 3; ++column) row[column] = Draw(0, 1) < 0.3 ? 0 : Draw(-2, 2);
    }
  } while (std::fabs(matrix[0][0] * (matrix[1][1] * matrix[2][2] - matrix[1][2] * matrix[2][1]) -
                     matrix[0][1] * (matrix[1][0] * matrix[2][2] - matrix[1][2] * matrix[2][0]) +
                     matrix[0][2] * (matrix[1][0] * matrix[2][1] - matrix[1][1] * matrix[2][0])) < 0.1);
  return matrix;
}

TEST(VectorMath, InverseUndoesItsMatrix) {
  for (int i = 0; i < 1000; ++i) {
    const Matrix4d matrix = DrawTransform();
    Matrix4f single;
    Matrix3d small;
    for (int j = 0; j < 16; ++j) single[j / 4][j % 4] = float(matrix[j / 4][j % 4]);
    for (int j = 0; j < 9; ++j) small[j / 3][j % 3] = matrix[j / 3][j % 3];
    ExpectIdentity(MatrixProduct(matrix, MatrixInvert4d(matrix)), 1e-11);
    ExpectIdentity(MatrixProduct(single, MatrixInvert4f(single)), 1e-3);
    ExpectIdentity(MatrixProduct(small, MatrixInvert3d(small)), 1e-11);

    Matrix4d projective = matrix;
    for (auto& row : projective.m) row[3] = 7;
    ASSERT_EQ(MatrixInvert4d(projective), MatrixInvert4d(matrix));
  }
  Matrix4d flat;
  flat[1][1] = 0;
  EXPECT_FALSE(std::isfinite(MatrixInvert4d(flat)[1][1]));
}

TEST(VectorMath, CompositionAppliesInTheOrderOfItsName) {
  const Matrix4d first = DrawTransform(), second = DrawTransform();
  const Point point = DrawPoint();
  const Point expected = Transformed(Transformed(point, first), second);

  Matrix4d after = first;
  MatrixConcat4d(after, second);
  ExpectNear(Transformed(point, after), expected, 1e-12);
  Matrix4d before = second;
  MatrixPreConcat4d(before, first);
  EXPECT_EQ(before, after);

  Matrix4d moved = first;
  const Point old = Transformed(point, first);
  MatrixTranslate4d(MatrixScale4d(moved, 2, 3, -4), 5, 6, 7);
  ExpectNear(Transformed(point, moved), {old.x * 2 + 5, old.y * 3 + 6, old.z * -4 + 7}, 1e-12);
}

TEST(VectorMath, ScalingNeverFlattens) {
  Matrix4d matrix;
  MatrixScale4d(matrix, 0, -0.0, -1e-12);
  EXPECT_EQ(matrix[0][0], 1e-10);
  EXPECT_EQ(matrix[1][1], 1e-10);
  EXPECT_EQ(matrix[2][2], -1e-10);
}

TEST(VectorMath, DeterminantTellsMirrors) {
  Matrix4d matrix;
  EXPECT_TRUE(MatrixDeterminantPositive(matrix));
  std::swap(matrix.m[0], matrix.m[2]);
  EXPECT_FALSE(MatrixDeterminantPositive(matrix));
  matrix = {};
  matrix[1][1] = 0;
  EXPECT_FALSE(MatrixDeterminantPositive(matrix));
}

TEST(VectorMath, NormalizesOnlyWhatHasALength) {
  double x = 3, y = 0, z = 4;
  Normalize3d(x, y, z);
  ExpectNear({x, y, z}, {0.6, 0, 0.8}, 1e-15);
  x = y = z = 0;
  Normalize3d(x, y, z);
  ExpectNear({x, y, z}, {0, 0, 1}, 0);

  float a = 0, b = 0, c = 0;
  Normalize3f(a, b, c);
  EXPECT_EQ(c, 1);

  Vec3 tooShort = {1e-6f, 0, 0}, shortest = {0, -1e-5f, 0};
  EXPECT_FALSE(Vec3Normalize(tooShort, 1e-5f));
  EXPECT_EQ(tooShort.x, 1e-6f);
  EXPECT_TRUE(Vec3Normalize(shortest, 1e-5f));
  EXPECT_EQ(shortest.y, -1);
}

TEST(VectorMath, RowsGetUnitLengthOneByOne) {
  Matrix3f matrix;
  SetMatrix3f(matrix, 0, 0.6f, 0, 0, 0.8f, 2, 0, 0, 0);  // column by column
  Orthonormalize3f(matrix);
  Matrix3f expected;
  SetMatrix3f(expected, 1, 0.6f, 0, 0, 0.8f, 1, 0, 0, 0);
  for (int i = 0; i < 9; ++i) EXPECT_NEAR(matrix[i / 3][i % 3], expected[i / 3][i % 3], 1e-7f) << i;
}

TEST(VectorMath, ADestinationMayBeAnOperand) {
  const Point a = DrawPoint(), b = DrawPoint();
  Point separate, shared = b;
  PointCross(separate, a, b);
  PointCross(shared, a, shared);
  ExpectNear(shared, separate, 0);
  EXPECT_NEAR(PointDot(separate, a), 0, 1e-14);
  EXPECT_NEAR(PointDot(separate, b), 0, 1e-14);
}

TEST(VectorMath, SegmentDistanceIsTheLeastOfAllPairsOfPoints) {
  const auto along = [](const Point& start, const Point& direction, double distance) {
    return Point{start.x + direction.x * distance, start.y + direction.y * distance,
                 start.z + direction.z * distance};
  };
  for (int i = 0; i < 300; ++i) {
    const Point startA = DrawPoint(), startB = DrawPoint();
    Point directionA = DrawPoint(), directionB = DrawPoint();
    if (i % 4 == 0) directionA = {0, 3, 0}, directionB = {0, i % 8 ? -1.0 : 1.0, 0};  // parallel
    Normalize3d(directionA.x, directionA.y, directionA.z);
    Normalize3d(directionB.x, directionB.y, directionB.z);
    const double lengthA = Draw(0, 3), lengthB = Draw(0, 3);

    double least = std::numeric_limits<double>::infinity();
    constexpr int kSteps = 200;
    for (int a = 0; a <= kSteps; ++a) {
      const Point onA = along(startA, directionA, lengthA * a / kSteps);
      for (int b = 0; b <= kSteps; ++b) {
        Point difference = along(startB, directionB, lengthB * b / kSteps);
        least = std::min(least, PointLength(PointSubtract(difference, difference, onA)));
      }
    }
    const double distance = SegmentDistance(startA, directionA, lengthA, startB, directionB, lengthB);
    ASSERT_LE(distance, least + 1e-12) << i;
    ASSERT_GE(distance, least - 0.02) << i;
  }
}

TEST(Rectangles, UnionLeavesOutEmptyOnes) {
  Rect a, b, empty;
  SetRect(a, 1, 2, 4, 6);
  SetRect(b, -3, 5, 2, 8);
  SetRect(empty, 50, 50, 50, 90);
  EXPECT_EQ(UnionRect(a, b), (Rect{2, -3, 8, 4, 7, 6}));
  EXPECT_EQ(UnionRect(a, empty), a);
  EXPECT_EQ(UnionRect(empty, a), a);
  EXPECT_EQ(UnionRect(empty, empty), Rect());
}

}  // namespace
}  // namespace engine
