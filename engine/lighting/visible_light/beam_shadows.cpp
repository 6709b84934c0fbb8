#include "engine/lighting/visible_light/beam_shadows.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/lighting/shadow_buffers/depth_blocks.h"
#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/vector_math.h"

namespace engine {

enum class SegmentLight { none, full, partial };

// ---- Texels ----

static bool IsInverse(const LightRec& light) { return light.flags & kLightInverseVolumeShadows; }

// Compares points with the texels that they fall on. The bias keeps a surface that the buffer sees out of its
// own shadow.
class TexelTest {
 public:
  explicit TexelTest(const LightRec& light)
      : texels(*light.shadow),
        blocks(*light.shadow->blocks),
        bias(light.shadow->bias),
        lastColumn(float(light.shadow->width - 1)),
        lastRow(float(light.shadow->height - 1)),
        isInverse(IsInverse(light)) {}

  struct Place {
    uint32_t column, row;
    float depth;  // less the bias
  };
  Place PlaceOf(const BufferPoint& point) const {
    return {TexelOf(point.x, lastColumn), TexelOf(point.y, lastRow), point.depth - bias * point.depthFactor};
  }

  bool IsLit(const Place& place) {
    const auto readDepth = [&] { return texels.At(place.column, place.row); };
    return blocks.IsNearer(place.column, place.row, place.depth, readDepth) == isInverse;
  }

  // What holds for all places on a straight way, as far as whole blocks tell.
  SegmentLight Between(const Place& from, const Place& to) const {
    const auto [nearest, farthest] = blocks.Between(from.column, from.row, to.column, to.row);
    if (std::max(from.depth, to.depth) <= nearest) return isInverse ? SegmentLight::none : SegmentLight::full;
    if (std::min(from.depth, to.depth) > farthest) return isInverse ? SegmentLight::full : SegmentLight::none;
    return SegmentLight::partial;
  }

 private:
  static uint32_t TexelOf(float place, float last) {
    return uint32_t(int32_t(std::max(0.0f, std::min(last, place))));
  }

  DepthReader texels;
  const DepthBlocks& blocks;
  float bias, lastColumn, lastRow;
  bool isInverse;
};

float VolumePointLit(const LightRec& light, const Point& point) {
  const ShadowSettingsRec& settings = *light.shadow;
  BufferPoint projected;
  if (!ProjectToBuffer(settings, point, projected)) return 0;
  const bool isInside = projected.x >= 0 && projected.x < float(settings.width) && projected.y >= 0 &&
                        projected.y < float(settings.height);
  if (!isInside) return 0;
  TexelTest texels(light);
  return texels.IsLit(texels.PlaceOf(projected));
}

// ---- Segments ----

// A segment in space and as the buffer sees it.
struct SeenSegment {
  VolumeSegment segment;
  BufferPoint from, to;

  // What the buffer sees changes evenly from one end to the other.
  BufferPoint At(double place) const {
    const auto between = [=](float a, float b) { return float(a + (b - a) * place); };
    return {between(from.x, to.x), between(from.y, to.y), between(from.depth, to.depth),
            between(from.depthFactor, to.depthFactor)};
  }
  // In perspective an even step in the buffer is a long one in space where the light is far away.
  double PlaceInSpace(double place) const { return place * to.depthFactor / At(place).depthFactor; }
};

// Cuts off what is too near to the light.
static bool Project(const ShadowSettingsRec& settings, SeenSegment& seen) {
  constexpr double kBeyond = 1 + 1e-6;  // rounding shall not bring it back
  if (settings.isPerspective) {
    const Matrix4d& m = settings.projection;
    const auto depthOf = [&](const Point& p) {
      return p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2];
    };
    VolumeRange range;
    if (!VolumeClipValue(depthOf(seen.segment.from), depthOf(seen.segment.to),
                         settings.nearDistance * kBeyond, std::numeric_limits<double>::infinity(), range))
      return false;
    seen.segment = VolumePart(seen.segment, range);
  }
  return ProjectToBuffer(settings, seen.segment.from, seen.from) &&
         ProjectToBuffer(settings, seen.segment.to, seen.to);
}

static bool VolumeClipToBuffer(const ShadowSettingsRec& settings, SeenSegment& seen) {
  VolumeRange range;
  if (!VolumeClipValue(seen.from.x, seen.to.x, 0, settings.width, range)) return false;
  if (!VolumeClipValue(seen.from.y, seen.to.y, 0, settings.height, range)) return false;
  seen = {VolumePart(seen.segment, {seen.PlaceInSpace(range.from), seen.PlaceInSpace(range.to)}),
          seen.At(range.from), seen.At(range.to)};
  return true;
}

// Depths outside the range of all that is stored need no look at the texels.
static SegmentLight LightByDepthRange(const LightRec& light, const SeenSegment& seen) {
  const ShadowSettingsRec& settings = *light.shadow;
  const auto [nearest, farthest] = std::minmax(seen.from.depth, seen.to.depth);
  const bool hasEmptyTexels = settings.farthest == 0;
  if (!hasEmptyTexels && nearest > settings.farthest)
    return IsInverse(light) ? SegmentLight::full : SegmentLight::none;
  if (farthest < settings.nearest) return IsInverse(light) ? SegmentLight::none : SegmentLight::full;
  return SegmentLight::partial;
}

// Leaves the part of the segment that the buffer covers.
static SegmentLight VolumeSegmentInBuffer(const LightRec& light, SeenSegment& seen) {
  const ShadowSettingsRec& settings = *light.shadow;
  if (!Project(settings, seen) || !VolumeClipToBuffer(settings, seen)) return SegmentLight::none;
  return LightByDepthRange(light, seen);
}

// Counts the steps on a segment that are lit. Long stretches are all light or all dark.
class LitSteps {
 public:
  LitSteps(const LightRec& light, const SeenSegment& seen, uint32_t count)
      : texels(light), seen(seen), steps(count), count(count) {}

  uint32_t Count() {
    constexpr uint32_t kStretch = 32;
    uint32_t lit = 0;
    for (uint32_t first = 0; first < count; first += kStretch) {
      const uint32_t last = std::min(first + kStretch, count) - 1;
      lit += CountBetween(first, last, PlaceOf(first), PlaceOf(last));
    }
    return lit;
  }

 private:
  static constexpr uint32_t kFew = 8;

  TexelTest::Place PlaceOf(uint32_t step) const { return texels.PlaceOf(seen.At(steps.At(step))); }

  uint32_t CountBetween(uint32_t first, uint32_t last, const TexelTest::Place& from,
                        const TexelTest::Place& to) {
    const SegmentLight answer = texels.Between(from, to);
    if (answer == SegmentLight::none) return 0;
    if (answer == SegmentLight::full) return last - first + 1;
    if (last - first < kFew) return CountEach(first, last);
    const uint32_t middle = (first + last) / 2;
    return CountBetween(first, middle, from, PlaceOf(middle)) +
           CountBetween(middle + 1, last, PlaceOf(middle + 1), to);
  }

  // First all places, with arithmetic that the compiler does side by side.
  uint32_t CountEach(uint32_t first, uint32_t last) {
    TexelTest::Place places[kFew];
    for (uint32_t i = 0; i < kFew; ++i) places[i] = PlaceOf(first + i);
    uint32_t lit = 0;
    for (uint32_t i = 0; i <= last - first; ++i) lit += texels.IsLit(places[i]);
    return lit;
  }

  TexelTest texels;
  const SeenSegment& seen;
  const VolumeSteps steps;
  const uint32_t count;
};

float VolumeSegmentLit(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& segment) {
  SeenSegment seen{segment, {}, {}};
  const SegmentLight answer = VolumeSegmentInBuffer(light, seen);
  if (answer != SegmentLight::partial) return answer == SegmentLight::full;
  return float(LitSteps(light, seen, volume.shadowSteps).Count()) / float(volume.shadowSteps);
}

float VolumeSegmentLitNoise(const LightRec& light, const LightVolumeRec& volume,
                            const VolumeSegment& segment) {
  SeenSegment seen{segment, {}, {}};
  const SegmentLight answer = VolumeSegmentInBuffer(light, seen);
  if (answer == SegmentLight::none) return 0;
  if (answer == SegmentLight::full)
    return NoiseTextureGradient(volume.noise, seen.segment.from, seen.segment.to);
  TexelTest texels(light);
  float sum = 0;
  VolumeMarch(volume.shadowSteps, [&](double place) {
    if (!texels.IsLit(texels.PlaceOf(seen.At(place)))) return;
    sum += NoiseTextureAt(volume.noise, VolumePointAt(seen.segment, seen.PlaceInSpace(place)));
  });
  return sum / float(volume.shadowSteps);
}

}  // namespace engine
