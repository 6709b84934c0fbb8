#include "engine/lighting/shadow_buffers/shadow_kernels.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <span>

#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/lanes.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/shared_tables.h"

namespace engine {

enum class Positions { grid, box };
enum class Counted { near, all };
enum class Depth { constant, plane };

// ---- Positions ----

// Positions in the buffer side by side. The last ones of a region may not fill all lanes.
template <class Lanes>
struct WeightedPositions {
  Lanes::Floats x, y, weight;
  int32_t count;
};

// Calls visit(line, place, count) for lines of so many places, one after the other and as many places at once
// as there are lanes.
template <class Lanes, class Visit>
static void VisitLines(int32_t lineCount, int32_t length, Visit visit) {
  using Floats = Lanes::Floats;
  const auto size = float(length);
  const Floats numbers = __builtin_convertvector(Lanes::kNumbers, Floats);
  Floats line =
      __builtin_convertvector(__builtin_convertvector(numbers / size, typename Lanes::Ints), Floats);
  Floats place = numbers - line * size;
  const auto lineStep = float(Lanes::kCount / length), placeStep = float(Lanes::kCount % length);
  for (int32_t left = lineCount * length; left > 0; left -= Lanes::kCount) {
    visit(line, place, std::min(left, Lanes::kCount));
    line += lineStep, place += placeStep;
    line = place < size ? line : line + 1;
    place = place < size ? place : place - size;
  }
}

// Fractions from the table of random ones, from a drawn place on.
class Jitter {
 public:
  template <class Lanes>
  void Next(Lanes::Floats& fractions) {
    if (index <= 256 - Lanes::kCount) [[likely]] {
      std::memcpy(&fractions, tables.RandomFloatTable + index, sizeof fractions);
    } else {
      Lanes::Fill(fractions, [&](int lane) { return tables.RandomFloatTable[uint8_t(index + lane)]; });
    }
    index += Lanes::kCount;
  }

 private:
  uint8_t index = uint8_t(RandomNumbers().Draw(8));
};

template <class Lanes, class Visit>
static void VisitCells(const BufferRegion& region, Visit visit) {
  using Floats = Lanes::Floats;
  const float width = (region.right - region.left) / float(region.columns);
  const float height = (region.bottom - region.top) / float(region.rows);
  Jitter across, down;
  const auto visitCells = [&](const Floats& column, const Floats& row, int32_t count) {
    Floats u, v;
    across.Next<Lanes>(u), down.Next<Lanes>(v);
    visit({region.left + (column + u) * width, region.top + (row + v) * height, Floats{} + 1, count});
  };
  VisitLines<Lanes>(int32_t(region.columns), int32_t(region.rows), visitCells);
}

// The texels that a side of a region touches.
struct TexelRange {
  float first, last;
  float firstWeight = 1, lastWeight = 1;

  TexelRange(float start, float end) : first(std::floor(start)), last(std::floor(end)) {
    if (first != last) firstWeight = 1 - (start - first), lastWeight = end - last;
  }
  int32_t Count() const { return int32_t(last - first) + 1; }

  template <class Floats>
  void Weigh(Floats& weight, const Floats& texel) const {
    weight = texel == first ? weight * firstWeight : texel == last ? weight * lastWeight : weight;
  }
};

template <class Lanes, class Visit>
static void VisitTexels(const BufferRegion& region, Visit visit) {
  using Floats = Lanes::Floats;
  const TexelRange columns(region.left, region.right), rows(region.top, region.bottom);
  const auto visitTexels = [&](const Floats& row, const Floats& column, int32_t count) {
    WeightedPositions<Lanes> texels = {columns.first + column, rows.first + row, Floats{} + 1, count};
    rows.Weigh(texels.weight, texels.y);
    columns.Weigh(texels.weight, texels.x);
    visit(texels);
  };
  VisitLines<Lanes>(rows.Count(), columns.Count(), visitTexels);
}

// ---- Their light ----

// Collects positions, and compares the sample with their texels. Each step is a short loop over many of them,
// in which the processor waits for several at once.
template <class Lanes, Counted counted, Depth depth>
class LitAverage {
 public:
  LitAverage(const ShadowSettingsRec& settings, const BufferPoint& point)
      : texels(settings),
        plane(settings.facetPlane),
        point(point),
        bias(settings.bias * point.depthFactor * (depth == Depth::plane ? 0.5f : 1)),
        softness(settings.softness) {}

  void Add(const WeightedPositions<Lanes>& positions) {
    Batch& batch = batches[count];
    batch.x = positions.x, batch.y = positions.y, batch.weight = positions.weight;
    if (positions.count < Lanes::kCount) {  // lanes to spare repeat the first position, without any weight
      const Ints isUsed = Lanes::kNumbers < positions.count;
      batch.x = isUsed ? batch.x : batch.x[0];
      batch.y = isUsed ? batch.y : batch.y[0];
      batch.weight = isUsed ? batch.weight : 0;
    }
    texels.Locate(batch.tiles, batch.places, __builtin_convertvector(batch.x, Ints),
                  __builtin_convertvector(batch.y, Ints));
    if (++count == std::size(batches)) TakeCollected();
  }

  float Result() {
    if (count > 0) TakeCollected();
    return lit == sum ? 1 : lit / sum;
  }

 private:
  using Floats = Lanes::Floats;
  using Ints = Lanes::Ints;

  struct Batch {
    Floats x, y, weight;
    Ints tiles, places;
    Floats stored, litWeight;
  };
  std::span<Batch> Collected() { return {batches, count}; }

  void ReadTexels() {
    const int32_t first = batches[0].tiles[0];
    Ints others = {};
    for (const Batch& batch : Collected()) others |= batch.tiles ^ first;
    if (Lanes::Bits(others != 0) == 0) {
      const float* depths = texels.DepthsOf(uint32_t(first));
      for (Batch& batch : Collected())
        Lanes::Fill(batch.stored, [&](int lane) { return depths[uint32_t(batch.places[lane])]; });
    } else {
      for (Batch& batch : Collected()) {
        Lanes::Fill(batch.stored, [&](int lane) {
          return texels.DepthsOf(uint32_t(batch.tiles[lane]))[uint32_t(batch.places[lane])];
        });
      }
    }
  }

  // Makes a distance at least as long as a way.
  static void Reach(Floats& distance, const Floats& way) {
    const auto length = Floats(Ints(way) & INT32_MAX);
    distance = length > distance ? length : distance;
  }

  void FindDepth(Floats& result, const Floats& x, const Floats& y) const {
    if constexpr (depth == Depth::constant) {
      result = Floats{} + point.depth;
    } else {
      const typename Lanes::Doubles wideX = Lanes::Widen(x), wideY = Lanes::Widen(y);
      Lanes::Round(result, {plane[0] * wideX.low + plane[1] * wideY.low + plane[2],
                            plane[0] * wideX.high + plane[1] * wideY.high + plane[2]});
    }
  }

  void Compare(Batch& batch) const {
    constexpr float kNear = depth == Depth::plane ? -12 : -4;
    const Floats none = {}, full = none + 1;
    Floats distance = full, sampleDepth;
    Reach(distance, batch.x - point.x), Reach(distance, batch.y - point.y);
    FindDepth(sampleDepth, batch.x, batch.y);
    const Floats texelBias = bias * distance;
    const Floats excess = sampleDepth - batch.stored - texelBias;
    const Ints isSeen = batch.stored != 0;
    if (counted == Counted::near) batch.weight = isSeen & (excess >= kNear * texelBias) ? batch.weight : none;
    Floats shadowedWeight = none;
    if (softness > 0) {
      const Floats partly = full - excess / (texelBias * softness);
      shadowedWeight = batch.weight * (partly > 0 ? partly : none);
    }
    batch.litWeight = isSeen & (excess > 0) ? shadowedWeight : batch.weight;
  }

  // Takes the terms one by one, in the order of the positions. Whole numbers are not rounded, and add up to
  // the same side by side.
  void AddUp(float& total, Floats Batch::*terms) {
    Floats sums = {};
    Ints isFraction = {};
    for (const Batch& batch : Collected()) {
      sums += batch.*terms;
      isFraction |= (batch.*terms != 0) & (batch.*terms != 1);
    }
    const auto addEach = [&](const Floats& some) {
      for (int32_t lane = 0; lane < Lanes::kCount; ++lane) total += some[lane];
    };
    if (total == 0 && Lanes::Bits(isFraction) == 0) return addEach(sums);
    for (const Batch& batch : Collected()) addEach(batch.*terms);
  }

  void TakeCollected() {
    ReadTexels();
    for (Batch& batch : Collected()) Compare(batch);
    AddUp(sum, &Batch::weight);
    AddUp(lit, &Batch::litWeight);
    count = 0;
  }

  const DepthReader texels;
  const double* plane;
  const BufferPoint point;
  const float bias, softness;
  float sum = 0, lit = 0;
  uint32_t count = 0;
  Batch batches[64 / Lanes::kCount];
};

template <Positions positions, Counted counted, Depth depth>
static float AverageShadow(const ShadowSettingsRec& settings, const BufferPoint& point,
                           const BufferRegion& region) {
  return WithLanes([&]<class Lanes>(Lanes) {
    LitAverage<Lanes, counted, depth> average(settings, point);
    const auto add = [&](const WeightedPositions<Lanes>& some) { average.Add(some); };
    if constexpr (positions == Positions::grid) {
      VisitCells<Lanes>(region, add);
    } else {
      VisitTexels<Lanes>(region, add);
    }
    return average.Result();
  });
}

ShadowKernel* ChooseShadowKernel(bool hasCells, bool nearOnly, bool facetPlane) {
  using enum Positions;
  using enum Counted;
  using enum Depth;
  static constexpr ShadowKernel* ShdoJitterNear = AverageShadow<grid, near, constant>;
  static constexpr ShadowKernel* ShdoBoxNear = AverageShadow<box, near, constant>;
  static constexpr ShadowKernel* ShdoJitterAll = AverageShadow<grid, all, constant>;
  static constexpr ShadowKernel* ShdoBoxAll = AverageShadow<box, all, constant>;
  static constexpr ShadowKernel* ShdoPlaneJitterNear = AverageShadow<grid, near, plane>;
  static constexpr ShadowKernel* ShdoPlaneBoxNear = AverageShadow<box, near, plane>;
  static constexpr ShadowKernel* ShdoPlaneJitterAll = AverageShadow<grid, all, plane>;
  static constexpr ShadowKernel* ShdoPlaneBoxAll = AverageShadow<box, all, plane>;
  static constexpr ShadowKernel* kKernels[2][2][2] = {
      {{ShdoBoxAll, ShdoJitterAll}, {ShdoBoxNear, ShdoJitterNear}},
      {{ShdoPlaneBoxAll, ShdoPlaneJitterAll}, {ShdoPlaneBoxNear, ShdoPlaneJitterNear}}};
  return kKernels[facetPlane][nearOnly][hasCells];
}

}  // namespace engine
