#include "engine/lighting/indirect_light/light_gathering.h"

#include <algorithm>

#include "engine/lighting/indirect_light/gather_ray.h"
#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/lighting/indirect_light/global_lights.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/sky/map_stack.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/surface_values.h"
#include "engine/surfaces/projection.h"

namespace engine {

// ---- For a frame ----

static const MapLayerRec* ImageOfSurroundings() {
  const bool isWanted = gi.settings.isSurrounded && gi.settings.surroundings == GiSettings::image;
  if (!isWanted || !surroundings.illumination) return nullptr;
  for (const MapListEntry* entry = surroundings.illumination->maps; entry; entry = entry->next) {
    if (entry->kind != MapListEntry::kTextureMap && entry->kind != MapListEntry::kReflectionMap) continue;
    const auto& layer = static_cast<const MapLayerRec&>(*entry);
    if (!(layer.flags & kLayerDropped) && layer.image.depthCode != 0) return &layer;
  }
  return nullptr;
}

// The lights of an image that has any.
static bool TakeImage(GiDirectionSet& set, GiDirectionSet& hitSet) {
  const MapLayerRec* layer = ImageOfSurroundings();
  if (!layer) return true;
  HdriLight* const lights[] = {&set.image, &hitSet.image};
  return SplitHdriIntoLights(*layer, gi.settings, lights) && set.TakeLights() && hitSet.TakeLights();
}

static bool BuildCone(GiDirectionSet& set, int32_t count) {
  return count == 0 || set.IsImage() || set.Build(count, gi.settings.coneAngle);
}

static bool SomeGroupIsVolume() {
  for (const GroupRec* group = groups.first; group; group = group->next) {
    if (IsVolume(*group)) return true;
  }
  return false;
}

bool GillBuildDirections() {
  auto& [set, hitSet, place, hasVolumes] = giGathering;
  giGathering = GiGathering();
  set.image.count = gi.settings.directions;
  hitSet.image.count = gi.settings.hitDirections;
  place = EngineNew<SurfacePointRec>();
  if (!place) return false;
  ShdwBeginFrame(*place);
  hasVolumes = SomeGroupIsVolume();
  return TakeImage(set, hitSet) && BuildCone(set, gi.settings.directions) &&
         BuildCone(hitSet, gi.settings.hitDirections) &&
         AccumulationAllocateBuffers(std::max(set.Count(), hitSet.Count()));
}

// ---- A place ----

static uint32_t GillSampleSeed(const Point& position) {
  const Rect& picture = frame.settings.raster.sampleRect;
  double x = position.x, y = position.y, depth = position.z;
  ClcsProjectPoint(x, y, depth);
  RandomSteps row{uint32_t(RoundToInt(y + picture.height))};
  RandomSteps column{uint32_t(RoundToInt(x + picture.width))};
  return row.Step() ^ column.Step();
}

// What mirrors would show.
static Color3 PaintedSurroundings(const Vec3& towards) {
  const AlphaColor seen = SkyEvaluateEnvironment(*surroundings.illumination, towards, StackUse::reflected);
  return seen.color * LimitFraction(seen.alpha);
}

static Color3 SurroundingsAt(const GiDirectionSet& set, int32_t i, const Vec3& towards) {
  const GiSettings& settings = gi.settings;
  if (set.IsImage()) return set.image.samples[i].color * settings.surroundingsIntensity;
  if (settings.surroundings == GiSettings::image) return {};  // one without light
  const bool isPlain = settings.surroundings == GiSettings::plain;
  return (isPlain ? settings.plainColor : PaintedSurroundings(towards)) * settings.surroundingsIntensity;
}

static SeenLight LookAround(ShadingSampleRec& place, GiDirectionSet& set, uint32_t seed) {
  set.Orient(seed, place.normal, PlaneNormal(*place.facet));
  AccumulationBegin(set.Count());
  for (int32_t i = 0; i < set.Count() && CheckHostNowAndThen(i); ++i) {
    GiDirection* direction = set.Direction(i);
    if (!direction) continue;
    AccumulationBeginDirection(i);
    const Color3 open = GillTraceGatherRay(place, direction->towards, direction->surfaces);
    if (HighestPart(open) > 0) direction->surroundings = open * SurroundingsAt(set, i, direction->towards);
  }
  if (errors.AbortFlag) return {};
  AccumulationFinish();
  return set.Combine(place);
}

// On an edge, the place lies in other surfaces too, and its rays would not meet them. So they start a little
// before it.
static void StepTowardsEye(ShadingSampleRec& place) {
  constexpr double kShareOfView = 1e-5;
  place.surfacePoint =
      PointAlong(place.point, PointFromVec3(place.eye), kShareOfView * PointLength(place.point));
}

static SeenLight LightAt(const GiSpot& spot, ShadingSampleRec& place, GiDirectionSet& set) {
  StepTowardsEye(place);
  const uint32_t seed = GillSampleSeed(spot.position);
  SeenLight seen;
  if (gi.settings.isSurrounded || gi.settings.bounces > 0) seen = LookAround(place, set, seed);
  GillAddGILightsAtSample(seen, place, seed);
  return seen;
}

static ShadingSampleRec& PlaceAt(const GiSpot& spot) {
  return ShdwPrepareHitSample(*giGathering.place, *spot.facet, spot.position, spot.normal);
}

SeenLight GillLookAround(const GiSpot& spot) {
  // A sample of the picture may have to wait for thousands of them.
  if (!CheckHostCallback()) return {};
  ShadingSampleRec& place = PlaceAt(spot);
  place.parent = nullptr;
  return LightAt(spot, place, giGathering.directions);
}

SeenLight GillLookAroundAtHit(const GiSpot& spot, const Vec3& eye) {
  ShadingSampleRec& place = PlaceAt(spot);
  place.parent = &place;  // by which lights know that they need not look closely
  place.eye = eye;
  return LightAt(spot, place, giGathering.hitDirections);
}

bool GillEvaluateSample(GiSample& sample) {
  if (sample.flags & kGiEvaluated) return false;
  sample.flags |= kGiEvaluated;
  GillLightRecordOf(sample).seen = GillLookAround(sample);
  return true;
}

}  // namespace engine
