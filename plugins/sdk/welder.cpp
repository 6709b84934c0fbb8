#include "plugins/sdk/welder.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace plugins {
namespace {

// Space is cut into cells that are wide enough to have most points look into a single one. 0 lies in the
// middle of one, and other round numbers seldom at an edge.
constexpr double kCellSize = 64.72 * Welder::kTolerance;

struct Cells {
  Cells() = default;
  explicit Cells(double coordinate) {
    constexpr double kFarthest = 4e18, kEdge = 1.1 * Welder::kTolerance / kCellSize;
    const double place = coordinate * (1 / kCellSize) + 0.5;
    if (!(std::abs(place) < kFarthest)) {  // there only equal coordinates are close
      low = own = high = std::bit_cast<int64_t>(place);
      return;
    }
    const auto towardsZero = int64_t(place);
    own = towardsZero - (place < double(towardsZero));
    const double share = place - double(own);
    low = own - (share < kEdge);
    high = own + (share > 1 - kEdge);
  }
  int64_t own, low, high;  // the last two with those that hold close points
};

uint64_t Hash(int64_t x, int64_t y, int64_t z, uint32_t set) {
  uint64_t hash = uint64_t(x) * 0x9E3779B97F4A7C15 + uint64_t(y) * 0xC2B2AE3D27D4EB4F +
                  uint64_t(z) * 0x165667B19E3779F9 + set;
  hash = (hash ^ hash >> 32) * 0xD6E8FEB86659FD93;
  return hash ^ hash >> 32;
}

}  // namespace

bool AreInOnePlace(const Vector3& a, const Vector3& b) {
  const auto areClose = [](double x, double y) { return std::abs(x - y) < Welder::kTolerance; };
  return areClose(a.x, b.x) && areClose(a.y, b.y) && areClose(a.z, b.z);
}

struct Welder::Place {
  Place() = default;
  Place(const Vector3& point, uint32_t set)
      : x(point.x), y(point.y), z(point.z), hash(Hash(x.own, y.own, z.own, set)) {}
  Cells x, y, z;
  uint64_t hash;
};

uint32_t Welder::Join(const Vector3& point, uint32_t set) { return Join(point, set, Place(point, set)); }

// Points lie far from each other in memory, so the next ones are on their way while one is joined.
void Welder::Join(std::span<const Vector3> points, uint32_t* sets) {
  constexpr size_t kAtOnce = 32;
  Place places[kAtOnce];
  for (; !points.empty(); points = points.subspan(std::min(kAtOnce, points.size())), sets += kAtOnce) {
    const size_t count = std::min(kAtOnce, points.size());
    if (kept.size() + count > first.size()) Grow(kept.size() + count);
    const uint64_t mask = first.size() - 1;
    for (size_t i = 0; i < count; ++i) {
      places[i] = Place(points[i], sets[i]);
      __builtin_prefetch(&first[places[i].hash & mask]);
    }
    for (size_t i = 0; i < count; ++i) {
      const uint32_t number = first[places[i].hash & mask];
      if (number != kNone) __builtin_prefetch(&kept[number]);
    }
    for (size_t i = 0; i < count; ++i) sets[i] = Join(points[i], sets[i], places[i]);
  }
}

uint32_t Welder::Join(const Vector3& point, uint32_t set, const Place& place) {
  if (kept.size() >= first.size()) Grow(kept.size() + 1);
  const uint64_t mask = first.size() - 1;
  const auto& [x, y, z, hash] = place;
  uint32_t found = kNone;
  for (int64_t i = x.low; i <= x.high; ++i) {
    for (int64_t j = y.low; j <= y.high; ++j) {
      for (int64_t k = z.low; k <= z.high; ++k) {
        for (uint32_t at = first[Hash(i, j, k, set) & mask]; at != kNone; at = kept[at].next) {
          if (at < found && kept[at].set == set && AreInOnePlace(kept[at].point, point)) found = at;
        }
      }
    }
  }
  if (found != kNone) return found;
  kept.push_back({point, set, kNone});
  Enter(kept.size() - 1, hash);
  return uint32_t(kept.size() - 1);
}

void Welder::Reserve(uint32_t count) {
  kept.reserve(count);
  if (count > first.size()) Grow(count);
}

void Welder::Grow(size_t size) {
  first.assign(std::bit_ceil(std::max<size_t>(size, 64)), kNone);
  for (size_t i = 0; i < kept.size(); ++i) Enter(i, Place(kept[i].point, kept[i].set).hash);
}

// Where others find it. Nothing is close to a point that is not finite.
void Welder::Enter(size_t number, uint64_t hash) {
  Kept& entry = kept[number];
  const Vector3& point = entry.point;
  if (!std::isfinite(double(point.x) + point.y + point.z)) return;
  uint32_t& start = first[hash & (first.size() - 1)];
  entry.next = start;
  start = uint32_t(number);
}

}  // namespace plugins
