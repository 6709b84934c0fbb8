#include "engine/lighting/visible_light/beam_shadows.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/lighting/visible_light/shadowed_steps.h"
#include "engine/runtime/lanes.h"
#include "engine/runtime/vector_math.h"

namespace engine {

enum class SegmentLight { none, full, partial };

// ---- Points ----

static bool IsInverse(const LightRec& light) { return light.flags & kLightInverseVolumeShadows; }

float VolumePointLit(const LightRec& light, const Point& point) {
  const ShadowSettingsRec& settings = *light.shadow;
  BufferPoint projected;
  if (!ProjectToBuffer(settings, point, projected)) return 0;
  const bool isInside = projected.x >= 0 && projected.x < float(settings.width) && projected.y >= 0 &&
                        projected.y < float(settings.height);
  if (!isInside) return 0;
  const float stored = DepthReader(settings).At(uint32_t(projected.x), uint32_t(projected.y));
  return IsBehind(projected.depth - settings.bias * projected.depthFactor, stored) == IsInverse(light);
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

  SeenSegment Part(const VolumeRange& range) const {
    return {VolumePart(segment, {PlaceInSpace(range.from), PlaceInSpace(range.to)}), At(range.from),
            At(range.to)};
  }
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

static bool VolumeClipToBuffer(const ShadowSettingsRec& settings, const SeenSegment& seen,
                               VolumeRange& range) {
  return VolumeClipValue(seen.from.x, seen.to.x, 0, settings.width, range) &&
         VolumeClipValue(seen.from.y, seen.to.y, 0, settings.height, range);
}

// Depths outside the range of all that is stored need no look at the texels.
static SegmentLight LightByDepthRange(const LightRec& light, float fromDepth, float toDepth) {
  const ShadowSettingsRec& settings = *light.shadow;
  const auto [nearest, farthest] = std::minmax(fromDepth, toDepth);
  const bool hasEmptyTexels = settings.farthest == 0;
  if (!hasEmptyTexels && nearest > settings.farthest)
    return IsInverse(light) ? SegmentLight::full : SegmentLight::none;
  if (farthest < settings.nearest) return IsInverse(light) ? SegmentLight::none : SegmentLight::full;
  return SegmentLight::partial;
}

// Leaves of the range the part that the buffer covers.
static SegmentLight VolumeSegmentInBuffer(const LightRec& light, SeenSegment& seen, VolumeRange& range) {
  const ShadowSettingsRec& settings = *light.shadow;
  if (!Project(settings, seen) || !VolumeClipToBuffer(settings, seen, range)) return SegmentLight::none;
  return LightByDepthRange(light, seen.At(range.from).depth, seen.At(range.to).depth);
}

[[gnu::flatten]] float VolumeSegmentLit(const LightRec& light, const LightVolumeRec& volume,
                                        const VolumeSegment& segment) {
  SeenSegment seen{segment, {}, {}};
  VolumeRange range;
  const SegmentLight answer = VolumeSegmentInBuffer(light, seen, range);
  if (answer != SegmentLight::partial) return answer == SegmentLight::full;
  const auto count = int32_t(volume.shadowSteps);
  const VolumeSteps steps(volume.shadowSteps);
  const BufferPoint from = seen.At(range.from), to = seen.At(range.to);
  const int32_t shadowed = WithLanes([&]<class Lanes>(Lanes) {
    return ShadowedSteps<Lanes>(*light.shadow, from, to, steps, count).Count();
  });
  return float(IsInverse(light) ? shadowed : count - shadowed) / float(count);
}

float VolumeSegmentLitNoise(const LightRec& light, const LightVolumeRec& volume,
                            const VolumeSegment& segment) {
  SeenSegment seen{segment, {}, {}};
  VolumeRange range;
  const SegmentLight answer = VolumeSegmentInBuffer(light, seen, range);
  if (answer == SegmentLight::none) return 0;
  seen = seen.Part(range);
  if (answer == SegmentLight::full)
    return NoiseTextureGradient(volume.noise, seen.segment.from, seen.segment.to);
  const auto count = int32_t(volume.shadowSteps);
  const VolumeSteps steps(volume.shadowSteps);
  float sum = 0;
  WithLanes([&]<class Lanes>(Lanes) {
    ShadowedSteps<Lanes>(*light.shadow, seen.from, seen.to, steps, count)
        .Visit([&](int32_t i, bool isShadowed) {
          if (isShadowed != IsInverse(light)) return;
          sum += NoiseTextureAt(volume.noise, VolumePointAt(seen.segment, seen.PlaceInSpace(steps.At(i))));
        });
  });
  return sum / float(count);
}

}  // namespace engine
