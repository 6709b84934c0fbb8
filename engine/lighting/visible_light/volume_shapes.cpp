#include "engine/lighting/visible_light/volume_shapes.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/light_queries.h"
#include "engine/lighting/visible_light/beam_shadows.h"
#include "engine/lighting/visible_light/volume_maps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/hsv_color.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- From the full light inside to the dark outside ----

static float Shaped(const LightVolumeRec& volume, float strength) {
  if (!(volume.flags & kVolumePower)) return strength;
  return volume.flags & kVolumePowerAbove1 ? CurvePower(strength, volume.exponent)
                                           : 1 - CurvePower(1 - strength, volume.exponent);
}

static AlphaColor LightOfStrength(const LightVolumeRec& volume, float strength) {
  const float opacity = volume.intensity * strength;
  if (strength == 1) return {opacity, volume.innerColor};
  if (volume.flags & kVolumeMixesRgb) return {opacity, Blend(volume.outerColor, volume.innerColor, strength)};
  const LightVolumeRec::Hsv &from = volume.outerHsv, &to = volume.innerHsv;
  return {opacity, HsvToRgb({std::lerp(from.hue, to.hue, strength),
                             std::lerp(from.saturation, to.saturation, strength),
                             std::lerp(from.value, to.value, strength)})};
}

// From 0 at the outer radius to 1 at the inner one. Between equal radii there is nothing to ask for.
static float WayIn(const LightVolumeRec& volume, double distance) {
  return float((volume.outerRadius - distance) / (volume.outerRadius - volume.innerRadius));
}

static bool LightAtDistance(const LightVolumeRec& volume, double distance, AlphaColor& result) {
  if (!(distance < volume.outerRadius)) return false;
  const bool isFull = distance <= volume.innerRadius;
  result = LightOfStrength(volume, isFull ? 1 : Shaped(volume, WayIn(volume, distance)));
  return true;
}

// ---- On surfaces ----

static double DistanceOnSurface(const LightRec& light, const Point& point) {
  Point way;
  return PointLength(PointSubtract(way, point, light.position));
}

static bool IsBetweenRadii(const LightVolumeRec& volume, double distance) {
  return distance > volume.innerRadius && distance < volume.outerRadius;
}

bool VolumeRing(const LightRec& light, const LightVolumeRec& volume, const Point& end, AlphaColor& result) {
  constexpr float kCrest = 0.1f;
  const double distance = DistanceOnSurface(light, end);
  if (!IsBetweenRadii(volume, distance)) return false;
  const float way = WayIn(volume, distance);
  result =
      LightOfStrength(volume, way < kCrest ? std::sqrt(way / kCrest) : 1 - (way - kCrest) / (1 - kCrest));
  return true;
}

bool VolumeSpill(const LightRec& light, const LightVolumeRec& volume, const Point& end, AlphaColor& result) {
  const double distance = DistanceOnSurface(light, end);
  if (!IsBetweenRadii(volume, distance) || !LightAtDistance(volume, distance, result)) return false;
  float share = 1;
  if (volume.flags & kVolumeShadows) share = VolumePointLit(light, end);
  if (volume.flags & kVolumeNoise && share > 0) share = NoiseTextureAt(volume.noise, end);
  if (!(share > 0)) return false;
  result.alpha *= share;
  if (light.map) result.color *= VolumeMapAtPoint(*light.map, end);
  return true;
}

// ---- In the air ----

static void SetDirection(const VolumeSegment& segment, Point& direction, double& length) {
  length = PointLength(PointSubtract(direction, segment.to, segment.from));
  Normalize3d(direction.x, direction.y, direction.z);
}

bool VolumeLineGlow(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& ray,
                    AlphaColor& result) {
  Point direction;
  double length;
  SetDirection(ray, direction, length);
  const Point along = {-light.axis.x, -light.axis.y, -light.axis.z};
  return LightAtDistance(
      volume, SegmentDistance(ray.from, direction, length, light.position, along, light.axisLength), result);
}

// A view ray is followed from the plane of the eye, whatever surface it starts at, and on behind the surface
// where it ends: how much of the light these surfaces hide is what makes it weaker.
static bool WholeWay(const LightVolumeRec& volume, VolumeRay kind, const VolumeSegment& ray,
                     VolumeRange& range) {
  constexpr double kParallel = 1e-8, kEndless = 1e100;
  const double depth = ray.to.z - ray.from.z;
  if (std::fabs(depth) < kParallel) return false;
  if (kind == VolumeRay::traced) return true;
  range.from = -ray.from.z / depth;
  if (!(volume.flags & kVolumeEndsAtSurface)) range.to = (kEndless - ray.from.z) / depth;
  return true;
}

// Leaves the part of the range between the ray's ends, and gives its share; 0 when there is none.
static float VisibleShare(VolumeRange& range) {
  const double length = range.to - range.from;
  range = {std::max(range.from, 0.0), std::min(range.to, 1.0)};
  const double visible = range.to - range.from;
  if (visible < 0) return 0;
  return length > 0 ? float(visible / length) : 1;
}

static float NoiseOfRay(const LightRec& light, const NoiseTextureRec& noise, const VolumeSegment& ray,
                        const Point& end) {
  if (!(noise.flags & kNoiseAtLight)) return NoiseTextureAt(noise, end);
  const double place = (light.position.z - ray.from.z) / (ray.to.z - ray.from.z);
  return NoiseTextureAt(noise, VolumePointAt(ray, place));
}

// What clouds and shadows leave of the light on a part of the ray.
static float ClearShare(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& ray,
                        const VolumeSegment& part) {
  const bool hasShadows = volume.flags & kVolumeShadows, hasNoise = volume.flags & kVolumeNoise;
  float share = 1;
  if (hasNoise && volume.noise.flags & kNoiseSegments) {
    share = hasShadows ? VolumeSegmentLitNoise(light, volume, part)
                       : NoiseTextureGradient(volume.noise, part.from, part.to);
  } else {
    if (hasNoise) share = NoiseOfRay(light, volume.noise, ray, part.to);
    if (hasShadows && share > 0) share *= VolumeSegmentLit(light, volume, part);
  }
  return share > 0 && volume.flags & kVolumeShadowPower ? CurvePower(share, volume.shadowExponent) : share;
}

// Where the light is full, one distance is as good as another.
static double DistanceOfPart(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& part) {
  const bool isFull =
      VolumeEndsWithin(light.position, std::min(volume.innerRadius, volume.outerRadius), part);
  return isFull ? 0 : VolumeSegmentDistance(light.position, part);
}

// The light as bright as its distance makes it, on the part of the ray that is seen.
static bool LightOnPart(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& ray,
                        const VolumeSegment& part, double distance, float share, AlphaColor& result) {
  if (!(share > 0) || !LightAtDistance(volume, distance, result)) return false;
  const float clear = ClearShare(light, volume, ray, part);
  if (!(clear > 0)) return false;
  result.alpha *= share * clear;
  if (light.map) result.color *= VolumeMapAlongSegment(*light.map, part, volume.shadowSteps);
  return true;
}

bool VolumeSphere(const LightRec& light, const LightVolumeRec& volume, VolumeRay kind,
                  const VolumeSegment& ray, AlphaColor& result) {
  VolumeRange range;
  if (!WholeWay(volume, kind, ray, range)) return false;
  if (!VolumeClipSphere(light.position, volume.outerRadius, ray, range)) return false;
  const float share = VisibleShare(range);
  const VolumeSegment part = VolumePart(ray, range);
  const double distance = DistanceOfPart(light, volume, part);
  return LightOnPart(light, volume, ray, part, distance, share, result);
}

static bool IsAtLight(const LightRec& light, const Point& point) {
  Point way;
  PointSubtract(way, point, light.position);
  return std::max({std::fabs(way.x), std::fabs(way.y), std::fabs(way.z)}) <= light.coneNearDistance;
}

static float ShareOfFullLength(const LightVolumeRec& volume, const VolumeSegment& part) {
  Point way;
  PointSubtract(way, part.to, part.from);
  const double square = PointDot(way, way);
  const bool isShort = volume.flags & kVolumeLengthLimit && square < volume.squaredLengthLimit;
  return isShort ? float(std::sqrt(square) * volume.inverseLengthLimit) : 1;
}

static float ShareOfCone(const LightRec& light, const VolumeSegment& part) {
  return VolumeEntersInnerCone(light, part) ? 1 : ShdwSpotConeAt(light, VolumeConeCosine(light, part));
}

bool VolumeCone(const LightRec& light, const LightVolumeRec& volume, VolumeRay kind, const VolumeSegment& ray,
                AlphaColor& result) {
  if (IsAtLight(light, ray.from)) {
    result = LightOfStrength(volume, 1);
    return true;
  }
  VolumeRange range;
  if (!WholeWay(volume, kind, ray, range)) return false;
  if (!VolumeClipSphere(light.position, volume.outerRadius, ray, range)) return false;
  if (!VolumeClipCone(light, ray, range)) return false;
  const double distance = DistanceOfPart(light, volume, VolumePart(ray, range));

  // A surface hides no more than so many times its own distance: light that goes on for long shows before it.
  constexpr double kMostHidden = 8;
  range.to = std::min(range.to, kMostHidden);
  float share = ShareOfCone(light, VolumePart(ray, range));
  share *= VisibleShare(range);
  const VolumeSegment part = VolumePart(ray, range);
  return LightOnPart(light, volume, ray, part, distance, share * ShareOfFullLength(volume, part), result);
}

}  // namespace engine
