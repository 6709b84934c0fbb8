#include "engine/lighting/shadow_buffers/shadow_kernels.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/shared_tables.h"

namespace engine {

enum class Positions { grid, box };
enum class Counted { near, all };
enum class Depth { constant, plane };

// Collects positions and compares the sample with their texels, four at once.
template <Counted counted, Depth depth>
class LitAverage {
 public:
  LitAverage(const ShadowSettingsRec& settings, const BufferPoint& point)
      : texels(settings),
        plane(settings.facetPlane),
        point(point),
        bias(settings.bias * point.depthFactor * (depth == Depth::plane ? 0.5f : 1)),
        softness(settings.softness) {}

  void Add(float x, float y, float weight) {
    xs[count] = x;
    ys[count] = y;
    weights[count] = weight;
    stored[count] = texels.At(uint32_t(x), uint32_t(y));
    if (++count == kMost) Compare();
  }

  float Result() {
    Compare();
    return lit == sum ? 1 : lit / sum;
  }

 private:
  static constexpr uint32_t kMost = 64;

  Floats DepthAt(Floats x, Floats y) const {
    if constexpr (depth == Depth::constant) return Floats{} + point.depth;
    using Doubles = double __attribute__((vector_size(32)));
    const Doubles depths = plane[0] * __builtin_convertvector(x, Doubles) +
                           plane[1] * __builtin_convertvector(y, Doubles) + plane[2];
    return __builtin_convertvector(depths, Floats);
  }

  // Sums take the texels one by one, in the order of the positions.
  void CompareFour(uint32_t first) {
    constexpr float kNear = depth == Depth::plane ? -12 : -4;
    const Floats none = {}, full = none + 1;
    const Floats x = _mm_load_ps(xs + first), y = _mm_load_ps(ys + first);
    const Floats texel = _mm_load_ps(stored + first);
    const Floats dx = x - point.x, dy = y - point.y;
    const Floats distance = Larger(Larger(dx, -dx), Larger(dy, -dy));
    const Floats texelBias = bias * Larger(distance, full);
    const Floats excess = DepthAt(x, y) - texel - texelBias;

    Floats weight = _mm_load_ps(weights + first);
    if (counted == Counted::near) weight = (texel != 0) & (excess >= kNear * texelBias) ? weight : none;
    const Floats partly = Larger(full - excess / (texelBias * softness), none);
    const Floats litWeight = weight * ((texel != 0) & (excess > 0) ? partly : full);
    for (int i = 0; i < 4; ++i) sum += weight[i], lit += litWeight[i];
  }

  void Compare() {
    for (uint32_t i = count; i % 4 != 0; ++i) xs[i] = ys[i] = weights[i] = stored[i] = 0;
    for (uint32_t i = 0; i < count; i += 4) CompareFour(i);
    count = 0;
  }

  DepthReader texels;
  const double* plane;
  BufferPoint point;
  float bias, softness;
  float sum = 0, lit = 0;
  uint32_t count = 0;
  alignas(16) float xs[kMost], ys[kMost], weights[kMost], stored[kMost];
};

static uint8_t DrawIndex() {
  tables.EngineRandomState = NextRandom(tables.EngineRandomState);
  return uint8_t(tables.EngineRandomState >> 24);
}

template <class Visit>
static void VisitCells(const BufferRegion& region, Visit visit) {
  const float width = (region.right - region.left) / float(region.columns);
  const float height = (region.bottom - region.top) / float(region.rows);
  uint8_t u = DrawIndex(), v = DrawIndex();
  for (uint32_t column = 0; column < region.columns; ++column) {
    for (uint32_t row = 0; row < region.rows; ++row) {
      visit(region.left + (float(column) + tables.RandomFloatTable[u++]) * width,
            region.top + (float(row) + tables.RandomFloatTable[v++]) * height, 1);
    }
  }
}

// The texels that a side of a region touches.
struct TexelRange {
  float first, last;
  float firstWeight = 1, lastWeight = 1;

  TexelRange(float start, float end) : first(std::floor(start)), last(std::floor(end)) {
    if (first != last) firstWeight = 1 - (start - first), lastWeight = end - last;
  }
  float WeightOf(float texel) const { return texel == first ? firstWeight : texel == last ? lastWeight : 1; }
};

template <class Visit>
static void VisitTexels(const BufferRegion& region, Visit visit) {
  const TexelRange columns(region.left, region.right), rows(region.top, region.bottom);
  for (float y = rows.first; y <= rows.last; ++y) {
    const float weight = rows.WeightOf(y);
    for (float x = columns.first; x <= columns.last; ++x) visit(x, y, weight * columns.WeightOf(x));
  }
}

template <Positions positions, Counted counted, Depth depth>
static float AverageShadow(const ShadowSettingsRec& settings, const BufferPoint& point,
                           const BufferRegion& region) {
  LitAverage<counted, depth> average(settings, point);
  const auto visit = [&](float x, float y, float weight) { average.Add(x, y, weight); };
  if constexpr (positions == Positions::grid) {
    VisitCells(region, visit);
  } else {
    VisitTexels(region, visit);
  }
  return average.Result();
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
