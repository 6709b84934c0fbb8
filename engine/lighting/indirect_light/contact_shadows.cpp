#include "engine/lighting/indirect_light/contact_shadows.h"

#include <limits>

#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/raytracing/hit_setup.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/surface_values.h"

namespace engine {

constexpr uint32_t kSmoothedWithNeighbors =
    kGiSmoothedLeft | kGiSmoothedRight | kGiSmoothedUp | kGiSmoothedDown;
constexpr uint32_t kSettled = kGiMoved | kSmoothedWithNeighbors;

// ---- Which one ----

// Of two on the same surface, the one that gets far less light. Null when there is none.
static GiSample* FindDarkSample(GiSample& a, GiSample& b) {
  constexpr float kLeastDifference = 0.1f;
  if (!(a.flags & b.flags & kGiEvaluated) || a.facet->group != b.facet->group) return nullptr;
  if (a.flags & kSettled && b.flags & kSettled) return nullptr;
  const float difference = HighestPart(SeenBy(b).light.diffuse) - HighestPart(SeenBy(a).light.diffuse);
  if (!(std::fabs(difference) > kLeastDifference)) return nullptr;
  return difference > 0 ? &a : &b;
}

// The neighbour away from the other surface, on the way from the upper left to the lower right.
static const GiSample* FindOpenNeighbor(const GiSample& sample, const GiPlace& place) {
  constexpr float kLeastCosine = 0.8f;
  const GiPlace before = place + GiPlace{-1, -1}, behind = place + GiPlace{1, 1};
  if (!gi.grid.Holds(before.column, before.row) || !gi.grid.Holds(behind.column, behind.row)) return nullptr;
  const GiSample *other = SampleAt(before), *open = SampleAt(behind);
  if (!other || !open || GillSampleWeight(sample, *other) != 0) return nullptr;
  const bool isSameSurface = open->facet->group == sample.facet->group;
  return isSameSurface && Vec3Dot(sample.normal, open->normal) > kLeastCosine ? open : nullptr;
}

// ---- Where to ----

static Vec3 NormalAtHit(const RayHit& hit) {
  const FacetRec& facet = *hit.facet;
  const GroupRec& group = *facet.group;
  const Vec3 plane = PlaneNormal(facet);
  if (!(group.flags & kGroupHasNormals)) return plane;
  Vec3 normal = BlendAtHit(hit, [&](uint32_t corner) {
    return TurnedNormal(facet.vertex[corner]->At<Vec3>(group.normalPlace), plane);
  });
  return Vec3Normalize(normal, std::numeric_limits<float>::min()) ? normal : plane;
}

// Looks from the camera for the surface of the sample near a point.
static bool GillProbeSurface(GiSample& sample, const Point& point) {
  const double range = PointDistance(point, sample.position), distance = PointLength(point);
  RayContextRec* const ray = RaytPushContext();
  if (!ray) return false;
  PointScale(ray->direction, point, 1 / distance);
  PointScale(ray->origin, ray->direction, distance - range);
  ray->length = MaximumRayLength();
  ray->kind = kGroupVisible | kGroupCastsShadows;
  ray->startFacet = ray->skipFacet = nullptr;
  ray->checksNeighbors = false;
  ray->sample.insideList.count = 0;
  const bool isFound = RaytTraceNearest(*ray) && ray->hit.group == sample.facet->group &&
                       PointDistance(ray->hit.point, point) <= range;
  if (isFound) {
    sample.facet = ray->hit.facet;
    sample.position = ray->hit.point;
    sample.normal = NormalAtHit(ray->hit);
  }
  RaytPopContext();
  return isFound;
}

static bool MoveTowards(GiSample& sample, const GiSample& open) {
  const Point &a = sample.position, &b = open.position;
  const Point middle{(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
  if (sample.facet != open.facet) return GillProbeSurface(sample, middle);
  sample.position = middle;
  Vec3& normal = sample.normal;
  normal = Vec3Along(normal, open.normal, 1);
  Normalize3f(normal.x, normal.y, normal.z);
  return true;
}

// ---- The step ----

void GillRelocateSample(const GiPlace& place, const GiPlace& next, LookAround lookAround) {
  GiSample &first = *SampleAt(place), &second = *SampleAt(next);
  GiSample* const dark = FindDarkSample(first, second);
  if (!dark || dark->flags & kGiMoved) return;
  dark->flags |= kGiMoved;
  if (dark->flags & kSmoothedWithNeighbors) return;
  const GiSample* const open = FindOpenNeighbor(*dark, dark == &first ? place : next);
  if (!open || !MoveTowards(*dark, *open)) return;
  dark->flags &= ~kGiEvaluated;
  lookAround(*dark);
  GiLight& light = gi.lights[dark->light];
  if (dark->flags & kGiSmoothedSelf) light.smoothed = light.seen.light;
}

}  // namespace engine
