#include "plugins/sdk/welder.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace plugins {
namespace {

// Space is cut into cells that are wide enough to have most points look into a single one.
constexpr double kCellSize = 16 * Welder::kTolerance;

int64_t CellOf(double coordinate) {
  constexpr double kFarthest = 4e18;
  const double cell = std::floor(coordinate / kCellSize);
  return std::isnan(cell) ? 0 : int64_t(std::clamp(cell, -kFarthest, kFarthest));
}

uint64_t Hash(int64_t x, int64_t y, int64_t z, uint32_t set) {
  uint64_t hash = set;
  for (const int64_t cell : {x, y, z}) {
    hash = (hash ^ uint64_t(cell)) * 0x9E3779B97F4A7C15;
    hash ^= hash >> 32;
  }
  return hash;
}

bool AreClose(const Vector3& a, const Vector3& b) {
  const auto areClose = [](double x, double y) { return std::abs(x - y) < Welder::kTolerance; };
  return areClose(a.x, b.x) && areClose(a.y, b.y) && areClose(a.z, b.z);
}

struct CellRange {
  explicit CellRange(double coordinate)
      : low(CellOf(coordinate - Welder::kTolerance)), high(CellOf(coordinate + Welder::kTolerance)) {}
  int64_t low, high;
};

}  // namespace

uint32_t Welder::Join(const Vector3& point, uint32_t set) {
  if (kept.size() >= first.size()) Grow(kept.size() + 1);
  const uint64_t mask = first.size() - 1;
  const CellRange x(point.x), y(point.y), z(point.z);
  uint32_t found = kNone;
  for (int64_t i = x.low; i <= x.high; ++i) {
    for (int64_t j = y.low; j <= y.high; ++j) {
      for (int64_t k = z.low; k <= z.high; ++k) {
        for (uint32_t at = first[Hash(i, j, k, set) & mask]; at != kNone; at = kept[at].next) {
          if (at < found && kept[at].set == set && AreClose(kept[at].point, point)) found = at;
        }
      }
    }
  }
  if (found != kNone) return found;
  uint32_t& start = first[Hash(CellOf(point.x), CellOf(point.y), CellOf(point.z), set) & mask];
  kept.push_back({point, set, start});
  return start = uint32_t(kept.size() - 1);
}

void Welder::Reserve(uint32_t count) {
  kept.reserve(count);
  if (count > first.size()) Grow(count);
}

void Welder::Grow(size_t size) {
  first.assign(std::bit_ceil(std::max<size_t>(size, 64)), kNone);
  for (uint32_t i = 0; i < kept.size(); ++i) {
    const Vector3& point = kept[i].point;
    uint32_t& start =
        first[Hash(CellOf(point.x), CellOf(point.y), CellOf(point.z), kept[i].set) & (first.size() - 1)];
    kept[i].next = start;
    start = i;
  }
}

}  // namespace plugins
