#include "engine/lighting/indirect_light/direction_set.h"

#include <cmath>
#include <numbers>

#include "engine/lighting/light_accumulation.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"

namespace engine {

constexpr double kPi = std::numbers::pi;

// ---- The cone ----

// How many directions a ring has, by its angle from the middle: light counts by the cosine there.
static double RingShare(double angle, double step) {
  return std::cos(angle) * 2 * kPi * std::sin(angle) / step;
}

constexpr int kMostRings = 100, kLeastInRing = 3;

static double GillRingCapacity(int rings, double halfAngle) {
  const double step = halfAngle / std::max(rings, 2);
  double capacity = 1;
  for (int ring = 1; ring <= rings; ++ring) {
    capacity += std::max<double>(kLeastInRing, RingShare(ring * step, step));
  }
  return capacity;
}

bool GiDirectionSet::Build(int32_t count, float coneAngle) {
  constexpr int32_t kLeast = 10;
  constexpr uint32_t kSeed = 1911;
  count = std::max(count, kLeast);
  const double halfAngle = coneAngle * kPi / 360;
  int rings = 2;
  while (rings < kMostRings && GillRingCapacity(rings, halfAngle) < count) ++rings;
  const double scale = count / GillRingCapacity(std::min(rings, kMostRings - 1), halfAngle);
  const double step = halfAngle / rings;

  if (!cone.Reserve(int64_t{count} + count / 2) || !cone.Append({0, -1, 0})) return false;
  RandomSteps random{kSeed};
  double wanted = 1;
  for (int ring = 1; ring <= rings; ++ring) {
    wanted += RingShare(ring * step, step);
    const int32_t inRing = std::max(kLeastInRing, TruncateToInt(scale * wanted - double(cone.count)));
    const double start = kPi * random.Offset();
    for (int32_t i = 0; i < inRing && CheckHostNowAndThen(i); ++i) {
      const double around = i * 2 * kPi / inRing + start, away = (i % 2 == 0 ? ring : ring - 0.5) * step;
      const double sine = std::sin(away);
      if (!cone.Append(
              {float(std::cos(around) * sine), float(-std::cos(away)), float(std::sin(around) * sine)}))
        return false;
    }
  }
  return found.Reserve(cone.count);
}

// ---- A place ----

// Turns a vector the way that takes (0, -1, 0) to the normal.
static Vec3 TurnToNormal(const Vec3& vector, const Vec3& normal) {
  constexpr double kOnAxis = 1e-5;
  const Point axis{-normal.z, 0, normal.x};  // as long as the sine of the angle
  const double sine = PointLength(axis), cosine = -normal.y;
  if (sine < kOnAxis) return cosine > 0 ? vector : Opposite(vector);
  const Point old = PointFromVec3(vector), across = Cross(axis, old);
  const double along = PointDot(axis, old) * (1 - cosine) / (sine * sine);
  return {float(old.x * cosine + across.x + axis.x * along), float(old.y * cosine + across.y),
          float(old.z * cosine + across.z + axis.z * along)};
}

void GiDirectionSet::Orient(uint32_t seed, const Vec3& itsNormal, const Vec3& itsFacetNormal) {
  normal = itsNormal;
  facetNormal = itsFacetNormal;
  if (Vec3Dot(facetNormal, normal) < 0) facetNormal = Opposite(facetNormal);
  if (IsImage()) return;
  // Places that look in the same directions would show them as a pattern.
  RandomSteps random{seed};
  Vec3 across;
  across.z = float(random.Offset());
  across.x = float(random.Offset());
  Normalize3f(across.x, across.y, across.z);
  axes[0] = TurnToNormal(across, normal);
  axes[1] = TurnToNormal({0, 1, 0}, normal);
  axes[2] = TurnToNormal({-across.z, 0, across.x}, normal);
}

static Vec3 AlongAxes(const Vec3& local, const Vec3 (&axes)[3]) {
  const auto along = [&](auto axis) {
    return local.x * axes[0].*axis + local.y * axes[1].*axis + local.z * axes[2].*axis;
  };
  return {along(&Vec3::x), along(&Vec3::y), along(&Vec3::z)};
}

GiDirection* GiDirectionSet::Direction(int32_t i) {
  constexpr float kGrazing = 0.0001f;
  GiDirection& direction = found[i] = {};
  if (IsImage()) {
    const HdriLightSample& light = image.samples[i];
    direction.towards = light.directions[0];
    direction.isUsed = image.Reaches(light, normal);
  } else {
    direction.towards = AlongAxes(cone[i], axes);
    direction.isUsed = true;
  }
  direction.isUsed &= Vec3Dot(direction.towards, facetNormal) >= kGrazing;
  return direction.isUsed ? &direction : nullptr;
}

// ---- The sum ----

namespace {

struct LightSum {
  Color3 color;
  Point direction;  // each as long as its light is bright
  double brightness = 0;

  void Add(const Color3& arriving, const Vec3& from, float weight) {
    const double its = Luminance(arriving) * weight;
    color += arriving * weight;
    direction = PointAlong(direction, PointFromVec3(from), its);
    brightness += its;
  }
  LightSum operator+(const LightSum& other) const {
    const Point &a = direction, &b = other.direction;
    return {color + other.color, {a.x + b.x, a.y + b.y, a.z + b.z}, brightness + other.brightness};
  }
  void Divide(float divisor) {
    const float factor = divisor > 0 ? 1 / divisor : 0;
    color *= factor;
    PointScale(direction, direction, factor);
    brightness *= factor;
  }
};

}  // namespace

// The cone has its directions where light counts. An image has them where it is bright, and each stands for
// the room that its part of the image takes.
GiDirectionSet::Weights GiDirectionSet::WeightsOf(int32_t i) const {
  if (!IsImage()) return {};
  const float cosine = Vec3Dot(found[i].towards, normal);
  return {cosine, cosine * image.samples[i].weight};
}

// Of length 1 when all light comes from one direction, and 0 when it comes from everywhere.
static Vec3 MeanDirection(const LightSum& sum) {
  constexpr double kSpread = 0.4;  // mean difference of the cosines from 1 that counts as everywhere
  const double length = PointLength(sum.direction);
  if (!(length > 0)) return {};
  const double spread = (1 - length / sum.brightness) / kSpread;
  Vec3 mean;
  Point scaled;
  return Vec3FromPoint(mean, PointScale(scaled, sum.direction, std::clamp(1 - spread, 0.0, 1.0) / length));
}

// What the surface mirrors of the image.
Color3 GiDirectionSet::Highlights(const ShadingSampleRec& place) const {
  GlossyCone cone{.settings = &gi.settings.highlights};
  Color3 sum;
  if (!IsImage() || cone.settings->enabled == 0) return sum;
  if (!SetupGlossyCone(cone, *place.group, place.eye, normal)) return sum;
  for (int32_t i = 0; i < Count() && CheckHostNowAndThen(i); ++i) {
    if (!found[i].isUsed || HighestPart(found[i].surroundings) <= kFaintestLight) continue;
    image.Illuminate(image.samples[i], cone, found[i].surroundings, sum);
  }
  return sum;
}

// The curve is made for the image as it is stored.
void GiDirectionSet::FinishImageLight(GatheredLight& light) const {
  light.specular *= image.overlapMaximum > 0 ? 1 / image.overlapMaximum : 0;
  ApplyToneCurve(image.curve, light.specular);
  Color3 asStored = light.diffuse * (image.normaliser > 0 ? 1 / image.normaliser : 0);
  if (ApplyToneCurve(image.curve, asStored)) light.diffuse = asStored * image.normaliser;
}

SeenLight GiDirectionSet::Combine(const ShadingSampleRec& place) {
  LightSum surroundings, surfaces;
  float surfacesWeight = 0;
  for (int32_t i = 0; i < Count() && CheckHostNowAndThen(i); ++i) {
    GiDirection& direction = found[i];
    if (!direction.isUsed) continue;
    AccumulationApply(direction.surfaces, i);
    const Weights weights = WeightsOf(i);
    surfacesWeight += weights.surfaces;
    if (HighestPart(direction.surroundings) > kFaintestLight)
      surroundings.Add(direction.surroundings, direction.towards, weights.surroundings);
    if (HighestPart(direction.surfaces) > kFaintestLight)
      surfaces.Add(direction.surfaces, direction.towards, weights.surfaces);
  }
  surroundings.Divide(IsImage() ? image.overlapMaximum : float(Count()));
  surfaces.Divide(IsImage() ? surfacesWeight : float(Count()));

  GatheredLight light = {surroundings.color, Highlights(place)};
  if (IsImage()) FinishImageLight(light);
  surroundings.color = light.diffuse;
  const LightSum all = surroundings + surfaces;
  return {{all.color, light.specular}, MeanDirection(all)};
}

}  // namespace engine
