#pragma once

#include <cstdint>

#include "engine/runtime/random_numbers.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

// Where rays meet the sphere and the cone that a light shows in, and walks along their way through them.
namespace engine {

struct VolumeSegment {
  Point from, to;
};

// A part of a segment or of the line through it, in lengths of the segment.
struct VolumeRange {
  double from = 0, to = 1;
};

inline Point VolumePointAt(const VolumeSegment& segment, double place) {
  return PointAlong(segment.from, Difference(segment.to, segment.from), place);
}
inline VolumeSegment VolumePart(const VolumeSegment& segment, const VolumeRange& range) {
  return {VolumePointAt(segment, range.from), VolumePointAt(segment, range.to)};
}
double VolumeSegmentDistance(const Point& point, const VolumeSegment& segment);
// Whether one end is clearly nearer than the radius: quicker than the distance.
bool VolumeEndsWithin(const Point& center, double radius, const VolumeSegment& segment);

// Each leaves of the range what lies inside, and is false when that is nothing.
bool VolumeClipSphere(const Point& center, double radius, const VolumeSegment& ray, VolumeRange& range);
bool VolumeClipCone(const LightRec& light, const VolumeSegment& ray, VolumeRange& range);
// Inside is where a value, which runs from one number to another along the segment, is between two limits.
bool VolumeClipValue(double from, double to, double lowest, double highest, VolumeRange& range);

// The largest cosine between the axis of the light's cone and what the light sees of the segment.
float VolumeConeCosine(const LightRec& light, const VolumeSegment& segment);
// Whether that is above the inner cone's: quicker, but false also where it takes more than a glance to tell.
bool VolumeEntersInnerCone(const LightRec& light, const VolumeSegment& segment);

// So many places at equal distances on a segment. Two random numbers move the first one away from its start
// and the last one from its end, by up to one step.
struct VolumeSteps {
  double first, step;

  explicit VolumeSteps(uint32_t count) {
    RandomNumbers random;
    first = random.Fraction() / count;
    const double last = 1 - random.Fraction() / count;
    step = count > 1 ? (last - first) / (count - 1) : 0;
  }
  double At(int32_t i) const { return first + i * step; }
};

// Calls visit(place) for each.
template <class Visit>
void VolumeMarch(uint32_t count, Visit visit) {
  const VolumeSteps steps(count);
  for (uint32_t i = 0; i < count; ++i) visit(steps.At(i));
}

}  // namespace engine
