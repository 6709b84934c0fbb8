#include "engine/lighting/energy_regions.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace engine {
namespace {

// Where a region is cut, and how far the first part is from a whole number of lights.
struct Cut {
  int32_t place = 0;  // the first row or column of the second part
  double before = 0;  // energy
  double miss = 0;
};

double Miss(double energy, double unit) {
  const double rest = std::fmod(energy, unit);
  return std::min(rest, unit - rest);
}

// Each part gets one light at least, and of many lights a sixth.
Cut FindCut(std::span<const double> sums, double energy, double unit) {
  constexpr int64_t kFewestParts = 6;
  const auto count = int32_t(sums.size());
  const auto lights = int64_t(energy / unit + 0.5);
  const double least = unit * double(std::max<int64_t>(lights / kFewestParts, 1));
  Cut best{.place = 1, .before = sums[0], .miss = unit};
  double before = 0;
  for (int32_t place = 1; place < count; ++place) {
    before += sums[size_t(place - 1)];
    if (before < least) {
      best = {place, before, unit};
      continue;
    }
    if (energy - before < least && best.miss < unit) break;
    if (const double miss = Miss(before, unit); miss <= best.miss) best = {place, before, miss};
  }
  return best;
}

class RegionSplitter {
 public:
  RegionSplitter(const float* image, int32_t width, GrowArray<SplitRegion>& regions)
      : image(image), width(width), regions(regions) {}
  ~RegionSplitter() {
    rows.Free();
    columns.Free();
    waiting.Free();
  }

  bool Run(const SplitRegion& whole) {
    if (!rows.Reserve(whole.Height()) || !columns.Reserve(whole.Width()) || !waiting.Append(whole))
      return false;
    while (waiting.count > 0 && CheckHostCallback()) {
      if (!Split(waiting[--waiting.count])) return false;
    }
    return true;
  }

 private:
  void Sum(const SplitRegion& region) {
    rows.count = region.Height();
    columns.count = region.Width();
    std::ranges::fill(columns, 0.0);
    for (int32_t y = region.top; y < region.bottom; ++y) {
      rows[y - region.top] = AddRow(image + int64_t(y) * width + region.left);
    }
  }

  // To the columns. Gives its own sum. Four pixels at once, since large images are summed many times.
  double AddRow(const float* row) {
    using Floats = float __attribute__((vector_size(16), aligned(4), may_alias));
    using Doubles = double __attribute__((vector_size(32), aligned(8), may_alias));
    Doubles sums = {};
    double* column = columns.begin();
    for (; columns.end() - column >= 4; column += 4, row += 4) {
      const auto pixels = __builtin_convertvector(*reinterpret_cast<const Floats*>(row), Doubles);
      *reinterpret_cast<Doubles*>(column) += pixels;
      sums += pixels;
    }
    double sum = (sums[0] + sums[1]) + (sums[2] + sums[3]);
    for (; column != columns.end(); ++column, ++row) {
      *column += *row;
      sum += *row;
    }
    return sum;
  }

  // Takes the dark edges off. False when there are none.
  bool Trim(SplitRegion& region) {
    const int32_t across = region.Width(), down = region.Height();
    constexpr double kDark = 0.001;
    const auto trim = [](const GrowArray<double>& sums, int32_t& start, int32_t& end) {
      const auto isLit = [](double sum) { return sum > kDark; };
      const double *first = std::find_if(sums.begin(), sums.end(), isLit), *last = sums.end();
      if (first == last) return;
      while (!isLit(last[-1])) --last;
      end = start + int32_t(last - sums.begin());
      start += int32_t(first - sums.begin());
    };
    trim(columns, region.left, region.right);
    trim(rows, region.top, region.bottom);
    return region.Width() < across || region.Height() < down;
  }

  bool Split(SplitRegion region) {
    Sum(region);
    if (Trim(region)) Sum(region);
    region.energy = std::accumulate(rows.begin(), rows.end(), 0.0);
    const int32_t across = region.Width(), down = region.Height();
    const bool cutsRows = down > 2 && across <= 2 * down, cutsColumns = across > 2 && down <= 2 * across;
    if (region.lights < 2 || !(cutsRows || cutsColumns) || !(region.energy > 0))
      return regions.Append(region);

    const double unit = region.energy / double(region.lights);
    const auto find = [&](const GrowArray<double>& sums) {
      return FindCut({sums.items, size_t(sums.count)}, region.energy, unit);
    };
    const Cut row = cutsRows ? find(rows) : Cut(), column = cutsColumns ? find(columns) : Cut();
    const bool isRow = cutsRows && (!cutsColumns || row.miss < column.miss);
    const Cut& cut = isRow ? row : column;
    SplitRegion first = region, second = region;
    (isRow ? first.bottom : first.right) = (isRow ? second.top : second.left) =
        cut.place + (isRow ? region.top : region.left);
    const auto share = int64_t(double(region.lights) * cut.before / region.energy + 0.5);
    first.lights = std::clamp<int64_t>(share, 1, region.lights - 1);
    second.lights = region.lights - first.lights;
    return waiting.Append(first) && waiting.Append(second);
  }

  const float* image;
  const int32_t width;
  GrowArray<SplitRegion>& regions;
  GrowArray<SplitRegion> waiting;
  GrowArray<double> rows, columns;  // sums of the region at hand
};

}  // namespace

bool SplitIntoRegions(const float* image, int32_t width, int32_t height, int64_t lightCount,
                      GrowArray<SplitRegion>& regions) {
  regions.count = 0;
  return RegionSplitter(image, width, regions).Run({0, 0, width, height, lightCount});
}

}  // namespace engine
