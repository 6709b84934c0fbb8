#include "engine/raytracing/glossy_rays.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "common/saturated.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

// ---- The cone ----

constexpr float kLeastAngle = 0.75f;  // degrees

// In degrees, from side to side.
static float ConeAngle(const MaterialRec& material) {
  constexpr float kMostAngle = 179;
  const MaterialRec::Glossy& glossy = material.glossyReflection;
  return std::min(std::min(glossy.coneAngle, kMostAngle) * glossy.blur, kMostAngle);
}

float BlurredShare(const ShadingSampleRec& sample) {
  const bool mapsOnly = sample.flags & kFeatureReflectsRays;
  if (mapsOnly || rayTracer.mirrorsSharply) return 0;
  return LimitFraction(ConeAngle(*sample.material) / kLeastAngle);
}

// ---- Its rays ----

namespace {

// Across the mirrored direction, at a distance of 1.
struct Disc {
  Disc(const Point& middle, double radius) : middle(middle), radius(radius) {
    // The axes x and z, turned as the shortest way turns -y into the mirrored direction.
    const double bend = 1 - middle.y;
    if (bend < 1e-9) {
      x = {-1, 0, 0};
      z = {0, 0, -1};
      return;
    }
    x = {1 - middle.x * middle.x / bend, middle.x, -middle.x * middle.z / bend};
    z = {x.z, middle.z, 1 - middle.z * middle.z / bend};
  }

  Point At(double right, double up) const {
    return {middle.x + right * x.x + up * z.x, middle.y + right * x.y + up * z.y,
            middle.z + right * x.z + up * z.z};
  }

  Point middle, x, z;
  double radius;
};

// A grid of rays over the cone, closer where neighbouring ones see different things.
class BlurredMirror {
 public:
  BlurredMirror(RayContextRec& ray, const ShadingSampleRec& sample);
  Color3 Trace();

 private:
  GlossySample& At(int32_t row, int32_t column) { return rayTracer.glossy->samples[row * side + column]; }

  void LayOut();
  bool IsAboveSurface(const Point& direction) const;
  void TraceGrid();
  Color3 Look(const Point& direction);

  void Refine(int32_t row, int32_t column);
  void AddAll(std::span<const GlossySample* const> corners);
  void AddBetween(const GlossySample& a, const GlossySample& b);
  GlossySample LookBetween(const GlossySample& a, const GlossySample& b);

  void Add(const Color3& color) {
    sum += color;
    ++count;
  }

  RayContextRec& ray;
  const ShadingSampleRec& sample;
  const Disc disc;
  const int32_t side;  // rays on a side of the grid
  Color3 sum;
  float count = 0;
};

constexpr int32_t kLeastPerSide = 4;

BlurredMirror::BlurredMirror(RayContextRec& ray, const ShadingSampleRec& sample)
    : ray(ray),
      sample(sample),
      disc(ray.direction,
           std::tan(std::max(ConeAngle(*sample.material), kLeastAngle) * std::numbers::pi / 360)),
      side(std::clamp(int32_t(sample.material->glossyReflection.rays), kLeastPerSide,
                      GlossySamples::kMostPerSide)) {}

// ---- Where they go ----

uint32_t SeedOf(const ShadingSampleRec& sample) {
  constexpr uint32_t kSeed = 1365, kByPlace = 1;
  if (!(sample.material->glossyReflection.flags & kByPlace)) return kSeed;
  const double seed = std::fabs(sample.sampleX * 100.0 + 11) * std::fabs(sample.sampleY * 100.0 + 13);
  return Saturated<uint32_t>(std::fmod(std::round(seed), 0x1p32));
}

// How far a ray may leave the middle of its cell, as a share of the way to the cell's edge. Less in narrow
// grids.
double Jitter(int32_t side) {
  constexpr int32_t kWide = 24;
  if (side >= kWide) return 1;
  const double narrowness = 1 - double(side - kLeastPerSide) / (kWide - kLeastPerSide);
  return (1 - narrowness * narrowness) / 2 + 0.5;
}

bool BlurredMirror::IsAboveSurface(const Point& direction) const {
  constexpr double kLeastCosine = 0.0001;
  const Point normal = PointFromVec3(sample.normal);
  const double cosine = PointDot(direction, normal);
  return (PointDot(disc.middle, normal) < 0 ? -cosine : cosine) >= kLeastCosine;
}

void BlurredMirror::LayOut() {
  const double edge = disc.radius * disc.radius + 0.0001;
  const double last = side - 1, step = 2 * disc.radius / last, jitter = Jitter(side) / 2;
  RandomSteps random{SeedOf(sample)};
  const auto place = [&](int32_t cell) {
    return (cell + 0.5 - cell / last + jitter * random.Offset()) * step - disc.radius;
  };
  for (int32_t row = 0; row < side; ++row) {
    for (int32_t column = 0; column < side; ++column) {
      const double x = place(column), z = place(row);
      Point direction = disc.At(x, z);
      Normalize3d(direction.x, direction.y, direction.z);
      At(row, column) = {direction, {}, x * x + z * z < edge && IsAboveSurface(direction)};
    }
  }
}

// ---- What they see ----

Color3 BlurredMirror::Look(const Point& direction) {
  ray.direction = direction;
  const Color3 color = SeenInMirror(ray, sample);
  Add(color);
  return color;
}

void BlurredMirror::TraceGrid() {
  const std::span grid(&At(0, 0), size_t(side) * size_t(side));
  // The live pictures of an effect get their light from these rays alone, each with its share.
  const auto seen = std::ranges::count(grid, true, &GlossySample::isSeen);
  ray.sample.sampleWeight = sample.sampleWeight / float(seen);
  for (GlossySample& one : grid) {
    if (one.isSeen) one.color = Look(one.direction);
  }
  ray.sample.sampleWeight = 0;
}

// ---- What lies between them ----

constexpr float kVisible = 0.5f;  // difference of colours, summed over their channels

Color3 Mean(const Color3& a, const Color3& b) { return (a + b) * 0.5f; }

GlossySample BlurredMirror::LookBetween(const GlossySample& a, const GlossySample& b) {
  GlossySample between = {
      {a.direction.x + b.direction.x, a.direction.y + b.direction.y, a.direction.z + b.direction.z},
      Mean(a.color, b.color)};
  Normalize3d(between.direction.x, between.direction.y, between.direction.z);
  if (IsAboveSurface(between.direction)) {
    between.color = Look(between.direction);
  } else {
    Add(between.color);
  }
  return between;
}

void BlurredMirror::AddBetween(const GlossySample& a, const GlossySample& b) {
  const Color3 difference = a.color - b.color;
  if (std::fabs(difference.red) + std::fabs(difference.green) + std::fabs(difference.blue) >= kVisible) {
    LookBetween(a, b);
  } else {
    Add(Mean(a.color, b.color));
  }
}

bool AreAlike(std::span<const GlossySample* const> corners) {
  Color3 least = corners[0]->color, most = least;
  for (const GlossySample* corner : corners) {
    least = Min(least, corner->color);
    most = Max(most, corner->color);
  }
  const Color3 range = most - least;
  return range.red + range.green + range.blue < kVisible;
}

// Their colours, and once more their mean.
void BlurredMirror::AddAll(std::span<const GlossySample* const> corners) {
  Color3 all;
  for (const GlossySample* corner : corners) all += corner->color;
  sum += all;
  count += float(corners.size());
  Add(all * (1 / float(corners.size())));
}

// The cell of the grid between four rays, with those of its edges that no cell before it had.
void BlurredMirror::Refine(int32_t row, int32_t column) {
  const GlossySample &topLeft = At(row, column), &topRight = At(row, column + 1),
                     &bottomLeft = At(row + 1, column), &bottomRight = At(row + 1, column + 1);
  const auto refineEdge = [&](const GlossySample& a, const GlossySample& b) {
    if (a.isSeen && b.isSeen) AddBetween(a, b);
  };
  if (column == 0) refineEdge(topLeft, bottomLeft);
  refineEdge(bottomLeft, bottomRight);
  refineEdge(topRight, bottomRight);
  if (row == 0) refineEdge(topLeft, topRight);

  const GlossySample* seen[4];
  size_t seenCount = 0;
  for (const GlossySample* corner : {&topLeft, &topRight, &bottomLeft, &bottomRight}) {
    if (corner->isSeen) seen[seenCount++] = corner;
  }
  if (seenCount < 3) return;
  const std::span corners(seen, seenCount);
  if (AreAlike(corners)) return AddAll(corners);
  const bool fallingDiagonal = topLeft.isSeen && bottomRight.isSeen;
  const GlossySample middle =
      fallingDiagonal ? LookBetween(topLeft, bottomRight) : LookBetween(bottomLeft, topRight);
  for (const GlossySample* corner : corners) AddBetween(*corner, middle);
}

Color3 BlurredMirror::Trace() {
  LayOut();
  TraceGrid();
  for (int32_t row = 0; row < side - 1; ++row) {
    for (int32_t column = 0; column < side - 1; ++column) Refine(row, column);
  }
  if (count > 0) return sum * (1 / count);
  ray.direction = disc.middle;
  return SeenPastAll(ray, sample);
}

}  // namespace

Color3 TraceGlossyRays(RayContextRec& ray, const ShadingSampleRec& sample) {
  const Kept outside(rayTracer.mirrorsSharply);
  rayTracer.mirrorsSharply = true;
  return BlurredMirror(ray, sample).Trace();
}

}  // namespace engine
