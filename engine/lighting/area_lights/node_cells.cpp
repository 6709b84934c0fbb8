#include "engine/lighting/area_lights/node_cells.h"

#include <algorithm>

#include "engine/lighting/radical_inverse.h"
#include "engine/runtime/long_sorting.h"

namespace engine {

PlanePoint HammersleyPoint(int64_t i, int64_t count) {
  return {(double(i) + 0.5) / double(count) - 0.5, RadicalInverse(uint64_t(i)) - 0.5};
}

namespace {

struct Axis {
  double NodeCell::*point;
  double NodeCell::*start;
  double NodeCell::*end;
};
constexpr Axis kAcross = {&NodeCell::x, &NodeCell::left, &NodeCell::right};
constexpr Axis kUp = {&NodeCell::y, &NodeCell::bottom, &NodeCell::top};

// All cells are the same part of the rectangle still, which two halves of them share now.
void Split(std::span<NodeCell> cells) {
  if (cells.size() < 2) return;
  const NodeCell whole = cells.front();
  const Axis& axis = whole.top - whole.bottom > whole.right - whole.left ? kUp : kAcross;
  const double start = whole.*axis.start, end = whole.*axis.end;

  const size_t half = cells.size() / 2;
  const std::span first = cells.first(half), second = cells.subspan(half);
  const auto isBefore = [&](const NodeCell& a, const NodeCell& b) { return a.*axis.point < b.*axis.point; };
  const auto halve = [&](auto compare) { std::ranges::nth_element(cells, second.begin(), compare); };
  if (!SortWithTurns(int64_t(cells.size()), isBefore, halve)) return;
  const double last = std::ranges::max(first, isBefore).*axis.point;
  const double cut = start + double(half) * (end - start) / double(cells.size());
  const double median = (last + second.front().*axis.point) / 2;
  const double stretch = median > start ? (cut - start) / (median - start) : 1;
  for (NodeCell& cell : first) {
    cell.*axis.end = cut;
    cell.*axis.point = start + stretch * (cell.*axis.point - start);
  }
  for (NodeCell& cell : second) {
    cell.*axis.start = cut;
    cell.*axis.point = end - (2 - stretch) * (end - cell.*axis.point);
  }
  Split(first);
  Split(second);
}

}  // namespace

void StratifyCells(std::span<NodeCell> cells, double width, double height) {
  const auto count = int64_t(cells.size());
  for (int64_t i = 0; i < count && CheckHostNowAndThen(i); ++i) {
    const auto [x, y] = HammersleyPoint(i, count);
    cells[size_t(i)] = {x * width, y * height, -width / 2, width / 2, -height / 2, height / 2};
  }
  Split(cells);
}

}  // namespace engine
