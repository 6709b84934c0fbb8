#include "engine/lighting/photons/photon_estimates.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "engine/lighting/area_lights/light_image.h"
#include "engine/lighting/photons/photon_density.h"
#include "engine/lighting/photons/photon_memory.h"
#include "engine/lighting/photons/photon_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

using Range = PhotonSearch::Range;

// ---- Trees ----

// A comparison with what is no number would break the order of all others.
static void DropStrayPhotons(GrowArray<Photon>& photons) {
  photons.KeepIf([](const Photon& photon) {
    const auto& [x, y, z] = photon.place;
    const uint32_t light = photon.path & Photon::kLight;
    return std::isfinite(x) && std::isfinite(y) && std::isfinite(z) && light < photonMap.lights.count &&
           photonMap.lights[light].light;
  });
}

static void SetRanges(const LightPhotonSettings& settings, Range (&ranges)[LightPhotonSettings::kRanges]) {
  constexpr float kEnough = 320, kMostGrowth = 16;
  const double density = PhotonDensity(settings);
  if (!(density > 0)) return;
  for (int i = 0; i < LightPhotonSettings::kRanges; ++i) {
    const float radius = settings.radius[i];
    const auto count = float(std::numbers::pi * radius * radius * density);
    if (!std::isfinite(count) || !(count > 0)) continue;
    ranges[i] = {radius, count, std::max(count, std::min(count * kMostGrowth, kEnough))};
  }
}

// A place that has found more photons keeps the nearest ones.
static int64_t MostFound(const Range& range, int64_t photons) {
  constexpr double kLeast = 14;
  const double most = std::max(2 * std::floor(double(range.mostCount)) - 1, kLeast);
  return int64_t(std::min(most, double(photons)));
}

static uint32_t PathOf(const Photon& photon) {
  return (photon.path & Photon::kLight) * 2 + (photon.path & Photon::kIsDirect ? 1 : 0);
}

// One tree for the photons of each path.
static void BuildTrees(std::span<Photon> photons, uint32_t firstPath, uint32_t paths,
                       ProgressMeter& progress) {
  if (photons.empty() || errors.AbortFlag) return;
  if (paths == 1) {
    PhotonSearch::Light& light = photonSearch.lights[firstPath / 2];
    (firstPath % 2 ? light.direct : light.others) = photons;
    return BuildPhotonTree(photons, progress);
  }
  const uint32_t half = paths / 2;
  const auto middle = std::partition(photons.begin(), photons.end(),
                                     [=](const Photon& photon) { return PathOf(photon) < firstPath + half; });
  BuildTrees({photons.begin(), middle}, firstPath, half, progress);
  BuildTrees({middle, photons.end()}, firstPath + half, paths - half, progress);
}

// Also the ranges of all lights that have photons, and the room for what they find.
static bool MakeRoomForSearch() {
  int64_t mostFound = 0;
  for (int64_t i = 0; i < photonMap.lights.count; ++i) {
    PhotonSearch::Light& light = photonSearch.lights[i];
    const auto photons = int64_t(light.direct.size() + light.others.size());
    if (photons == 0) continue;
    SetRanges(photonMap.lights[i], light.ranges);
    for (const Range& range : light.ranges) mostFound = std::max(mostFound, MostFound(range, photons));
  }
  mostFound += 3;  // which are read with the last one
  return mostFound <= photonSearch.found.capacity || photonSearch.found.Reserve(mostFound);
}

void PhmpForgetPhotons() {
  photonSearch.photons.Free();
  photonSearch.lights.count = 0;
}

void PhmpBalanceKdTree() {
  PhmpForgetPhotons();
  auto& [lights, photons, found] = photonSearch;
  const int64_t lightCount = photonMap.lights.count;
  photons = std::exchange(photonMap.photons, {});
  DropStrayPhotons(photons);
  bool hasRoom = (lights.capacity >= lightCount || lights.Reserve(lightCount)) &&
                 photons.Reserve(photons.count + PhotonColumns::kBehindLast);
  if (hasRoom) {
    lights.count = lightCount;
    std::ranges::fill(lights, PhotonSearch::Light());
    if (photons.count == 0) return;
    ProgressMeter progress;
    ProgressMeterBegin(progress, "Balancing kd-tree", "Percent", uint64_t(photons.count), 100);
    BuildTrees({photons.items, size_t(photons.count)}, 0, uint32_t(lightCount) * 2, progress);
    EndProgress();
    hasRoom = MakeRoomForSearch();
  }
  if (!hasRoom) ReportNoMemoryForPhotons(0);
}

// ---- One range around a place ----

namespace {

struct NearestFirst {
  bool operator()(const FoundPhoton& a, const FoundPhoton& b) const {
    return a.squaredDistance < b.squaredDistance;
  }
};

// Keeps the nearest of the photons that light the place.
class PhotonGathering {
 public:
  PhotonGathering(const PhotonQuery& query, float radius, int64_t most)
      : squaredReach(radius * radius), query(query), found(photonSearch.found.items), most(most) {}

  void Search(std::span<const Photon> photons) {
    VisitPhotonsNear(query.place, photons, squaredReach, *this);
    WeighFound();
  }

  void operator()(const PhotonColumns& columns) {
    using Columns = PhotonColumns;
    const Vec3 place = query.place;
    const float reach = squaredReach;
    for (int64_t i = 0; i < columns.Count(); i += 4) {
      const Floats x = place.x - columns.Four(Columns::x, i), y = place.y - columns.Four(Columns::y, i),
                   z = place.z - columns.Four(Columns::z, i);
      const Floats distances = x * x + y * y + z * z;
      const Ints areNear = (distances < reach) & (Ints{0, 1, 2, 3} < int32_t(columns.Count() - i));
      FourPhotons photons{distances, columns.Four(Columns::ownFacing, i), columns.Four(Columns::path, i),
                          columns.Four(Columns::power, i)};
      const int bits = _mm_movemask_ps(Floats(areNear));
      if (count + 4 > most) WeighFound();
      if (count + 4 > most) {
        KeepNearest(photons, bits);
      } else {
        count = Store(photons, bits, found + count) - found;
      }
    }
  }

  std::span<const FoundPhoton> Found() const { return {found, size_t(count)}; }
  float MeanWeight() const { return weightSum / float(count); }  // when none were left out
  bool LeftSomeOut() const { return hasLeftOut; }
  float SquaredRadiusOfFound() const {  // when some were left out
    return (found[0].squaredDistance + std::max(found[1].squaredDistance, found[2].squaredDistance)) / 2;
  }

 private:
  struct FourPhotons {
    Floats distances, weights, paths, powers;
  };

  // Those of them that have a bit. Returns the end.
  static FoundPhoton* Store(FourPhotons photons, int bits, FoundPhoton* end) {
    auto& [a, b, c, d] = photons;
    _MM_TRANSPOSE4_PS(a, b, c, d);
    const auto store = [&end](const Floats& photon, int isKept) {
      *end = std::bit_cast<FoundPhoton>(photon);
      end += isKept;  // a branch could not be predicted
    };
    store(a, bits & 1);
    store(b, bits >> 1 & 1);
    store(c, bits >> 2 & 1);
    store(d, bits >> 3);
    return end;
  }

  // Until then their weight is the way's cosine to their own surface. Those that don't light the place go. A
  // photon stands for the area that its own surface has for it: the more flatly it arrives there, the more.
  FoundPhoton* Weigh(FoundPhoton* photons, const FoundPhoton* end) {
    const Vec3 normal = query.normal;
    const float lowest = lowestFacing;
    FoundPhoton* kept = photons;
    for (; photons < end; photons += 4) {
      const auto row = [photons](int i) { return _mm_loadu_ps(&photons[i].squaredDistance); };
      Floats distances = row(0), ownFacing = row(1), paths = row(2), powers = row(3);
      const FourDirections ways = UnpackDirections(&photons->path, sizeof(FoundPhoton));
      _MM_TRANSPOSE4_PS(distances, ownFacing, paths, powers);
      const Floats facing = -(normal.x * ways.x + normal.y * ways.y + normal.z * ways.z);
      const Floats side = facing < 0 ? FourOf(-1) : FourOf(1);
      const Floats weights = ownFacing < facing * side ? side : facing / ownFacing;
      const Ints areKept = ((facing > 0) | (facing < lowest)) &
                           (Ints{0, 1, 2, 3} < int32_t(std::min<int64_t>(end - photons, 4)));
      const auto sizes = Floats(Ints(weights) & areKept & INT32_MAX);
      weightSum = weightSum + sizes[0] + sizes[1] + sizes[2] + sizes[3];
      kept = Store({distances, weights, paths, powers}, _mm_movemask_ps(Floats(areKept)), kept);
    }
    return kept;
  }

  void WeighFound() { count = weighedCount = Weigh(found + weighedCount, found + count) - found; }

  void KeepNearest(const FourPhotons& photons, int bits) {
    FoundPhoton near[4];
    const FoundPhoton* const end = Weigh(near, Store(photons, bits, near));
    for (const FoundPhoton* photon = near; photon < end; ++photon) Keep(*photon);
    weighedCount = count;
  }

  // The farthest one comes first as soon as there are too many.
  void Keep(const FoundPhoton& photon) {
    if (count < most) {
      found[count++] = photon;
      return;
    }
    if (!hasLeftOut) std::make_heap(found, found + count, NearestFirst());
    hasLeftOut = true;
    if (photon.squaredDistance < found[0].squaredDistance) {
      std::pop_heap(found, found + count, NearestFirst());
      found[count - 1] = photon;
      std::push_heap(found, found + count, NearestFirst());
    }
    squaredReach = found[0].squaredDistance;
  }

  float squaredReach;
  const PhotonQuery& query;
  const float lowestFacing =  // of photons from behind
      query.sides == PhotonSides::both ? 0 : -std::numeric_limits<float>::infinity();
  FoundPhoton* found;
  int64_t count = 0, weighedCount = 0, most;
  float weightSum = 0;
  bool hasLeftOut = false;
};

}  // namespace

struct PhotonFilter {
  float squaredRadius;
  float share;  // of the area in which the photons were counted
};

// Where light arrives flatly from, few photons count, which lie far apart.
static PhotonFilter FilterOf(const PhotonGathering& gathering, float radius) {
  constexpr float kLeastShare = 1e-9f;  // light that meets in one point stays finite
  const float area = radius * radius;
  if (gathering.LeftSomeOut()) {
    const float squaredRadius = gathering.SquaredRadiusOfFound();
    return {squaredRadius, std::max(squaredRadius / area, kLeastShare)};
  }
  constexpr float kLeast = 0.3333f;
  const float mean = std::max(gathering.MeanWeight(), kLeast);
  return {mean * mean * area, mean * mean};
}

// How much brighter the light is on a surface that is turned from the place's own normal to another one.
// `sum` has the ways to the light, as far as `weight` of them went the same way.
static float TurnedShare(const PhotonQuery& query, const Vec3& sum, float weight) {
  constexpr float kLeast = 0.0001f, kMost = 2.5f;
  Point toLight;
  PointScale(toLight, PointFromVec3(sum), 1 / std::max(weight, kLeast));
  const double agreement = PointLength(toLight);
  if (agreement < kLeast) return 1;
  PointScale(toLight, toLight, 1 / agreement);
  const double before = std::max<double>(PointDot(PointFromVec3(query.normal), toLight), kLeast);
  const double now = PointDot(PointFromVec3(*query.shadingNormal), toLight);
  return float(std::clamp<double>(agreement * now / before + 1 - agreement, 0, kMost));
}

static PhotonEstimate SumOf(const PhotonGathering& gathering, const PhotonFilter& filter,
                            const PhotonQuery& query) {
  Floats front = {}, back = {};
  Vec3 toLight;
  float weights = 0;
  for (const FoundPhoton& found : gathering.Found()) {
    // A cone, whose mean is 1.
    const float cone = std::max(0.0f, 1 - found.squaredDistance / filter.squaredRadius);
    const float weight = std::fabs(found.weight) * 2 * cone;
    const Floats power = PowerLanes(found.power) * weight;
    if (found.weight > 0) {
      front += power;
    } else {
      back += power;
    }
    if (!query.shadingNormal) continue;
    const float towards = found.weight > 0 ? -weight : weight;  // seen from the front in either case
    toLight = Vec3Along(toLight, UnpackDirection(found.path), towards);
    weights += weight;
  }
  const float share = query.shadingNormal ? TurnedShare(query, toLight, weights) : 1;
  return PhotonEstimate{ColorOfLanes(front), ColorOfLanes(back)} * share;
}

// Rays that end close to where they began look farther around, since so little of the surface tells much.
static Range RangeFor(const Range& range, std::optional<float> gatheredFrom) {
  if (!gatheredFrom || *gatheredFrom <= 0) return range;
  const float nearness = 1 - std::clamp((*gatheredFrom / range.radius - 1) / 3, 0.0f, 1.0f);
  const float count = range.count + nearness * (range.mostCount - range.count);
  return {std::sqrt(count / range.count) * range.radius, count, range.mostCount};
}

template <class... Trees>
static PhotonEstimate EstimateRange(const Range& ofLight, const PhotonQuery& query, const Trees&... trees) {
  if (ofLight.count == 0) return {};
  const Range range = RangeFor(ofLight, query.gatheredFrom);
  PhotonGathering gathering(query, range.radius, MostFound(range, photonSearch.found.capacity));
  (gathering.Search(trees), ...);
  if (gathering.Found().size() < 2) return {};
  const PhotonFilter filter = FilterOf(gathering, range.radius);
  return SumOf(gathering, filter, query) * (1 / (range.count * filter.share));
}

// ---- A light ----

static PhotonEstimate EstimatePowers(const LightPhotonSettings& settings, const PhotonSearch::Light& light,
                                     const PhotonQuery& query) {
  const auto& [forIndirectLight, ofDirectPhotons, ofOtherPhotons] = light.ranges;
  if (query.gatheredFrom) return EstimateRange(forIndirectLight, query, light.direct, light.others);
  if (!settings.Has(kPhotonsAreDirect)) {
    return EstimateRange(ofOtherPhotons, query, light.direct, light.others);
  }
  if (!(ofDirectPhotons.radius < ofOtherPhotons.radius)) {
    return EstimateRange(ofDirectPhotons, query, light.direct, light.others);
  }
  return EstimateRange(ofDirectPhotons, query, light.direct) +
         EstimateRange(ofOtherPhotons, query, light.others);
}

PhotonEstimate PhmpEstimate(int32_t light, const PhotonQuery& query) {
  if (light >= photonSearch.lights.count) return {};
  const PhotonSearch::Light& search = photonSearch.lights[light];
  if (search.direct.empty() && search.others.empty()) return {};
  PhotonEstimate estimate = EstimatePowers(photonMap.lights[light], search, query);
  const LightRec& record = *photonMap.lights[light].light;
  if (record.sampler && record.sampler->image) {
    for (Color3* color : {&estimate.front, &estimate.back}) {
      *color = ImageColour(*record.sampler, *color, record.sampler->imageNormalizer);
    }
  }
  return estimate;
}

PhotonEstimate PhmpEstimateAt(int32_t light, const Vec3& place, const Vec3& normal, PhotonSides sides) {
  return PhmpEstimate(light, {.place = place, .normal = normal, .sides = sides});
}

}  // namespace engine
