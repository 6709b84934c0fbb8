#pragma once

#include <gtest/gtest.h>

#include <ostream>
#include <vector>

#include "engine/scene/deformations/deformers.h"

namespace engine {

// A record to fill in, as a deformation block stores it.
struct RecordBytes {
  std::vector<uint8_t> bytes;

  RecordBytes() : RecordBytes(544) {}
  explicit RecordBytes(size_t size) : bytes(size) {}
  operator StoredRecord() const { return {bytes}; }

  template <Number T>
  RecordBytes& Put(size_t offset, T number) {
    EXPECT_LE(offset + sizeof number, bytes.size());
    StoreBigEndian(&bytes[offset], number);
    return *this;
  }
  template <Number First, Number... Rest>
  RecordBytes& Put(size_t offset, First first, Rest... rest) {
    return Put(offset, first).Put(offset + sizeof first, rest...);
  }
  RecordBytes& Put(size_t offset, const Point& point) { return Put(offset, point.x, point.y, point.z); }
  RecordBytes& Put(size_t offset, const Matrix4d& matrix) {
    for (size_t i = 0; i < 16; ++i) Put(offset + 8 * i, matrix[int(i / 4)][i % 4]);
    return *this;
  }
};

// Null deformers move nothing.
inline Point Deformed(Deformer* deformer, Point point) {
  const int32_t vertex = -1;
  if (deformer) deformer->Apply({{&point, 1}, {&vertex, 1}});
  return point;
}

inline double Distance(const Point& a, const Point& b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

inline std::ostream& operator<<(std::ostream& out, const Point& point) {
  return out << point.x << ", " << point.y << ", " << point.z;
}

}  // namespace engine
