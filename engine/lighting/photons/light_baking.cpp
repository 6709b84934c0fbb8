#include "engine/lighting/photons/light_baking.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/photons/baked_mesh.h"
#include "engine/lighting/photons/facet_baking.h"
#include "engine/lighting/photons/photon_file.h"
#include "engine/lighting/photons/vertex_baking.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/scene/packed_color.h"

namespace engine {

static const BakingTarget& TargetOf(const LightPhotonSettings& settings) {
  return settings.Has(kPhotonsBakeFacets) ? kFacetBaking : kVertexBaking;
}

// Of the light's own kind of baking. Until the run stops.
template <class Visit>
static void ForEachGroup(const LightPhotonSettings& settings, Visit visit) {
  const BakingTarget& target = TargetOf(settings);
  for (GroupRec* group = groups.first; group && !errors.AbortFlag; group = group->next) {
    if (group->*target.place != 0 && !ShdwLightExcludedFromGroup(*group, *settings.light)) visit(*group);
  }
}

// ---- Baking ----

void AddBakedColor(ColorARGB& sum, const ColorARGB& color, float factor) {
  sum = PackColorExp(UnpackColorExp(sum) + UnpackColorExp(color) * factor);
}

void BakeLightField(const LightPhotonSettings& settings, const LightField& field, FileSpec* file) {
  const BakingTarget& target = TargetOf(settings);
  uint64_t total = 0;
  ForEachGroup(settings, [&](GroupRec& group) { total += uint64_t(target.prepare(group)); });
  ProgressMeter meter;
  ProgressMeterBegin(meter, target.bakingTitle, "", total, 1000);
  const LightField counted = [&](const Vec3& place, const Vec3& normal, PhotonSides sides) {
    return ProgressMeterAdd(meter, 1) ? field(place, normal, sides) : PhotonEstimate();
  };
  ForEachGroup(settings, [&](GroupRec& group) {
    BakedLight light{.group = &group};
    target.bake(light, counted);
    if (errors.AbortFlag) return;
    if (file) target.write(light, file);
    target.keep(light, settings.light->intensity);
    light.Free();
  });
  EndProgress();
}

void PhmpBakeLight(int32_t light, bool writesFile) {
  const LightPhotonSettings& settings = photonMap.lights[light];
  FileSpec* const file = writesFile ? settings.file : nullptr;
  if (file) PhmpCreateFile(light);
  const auto field = [light](const Vec3& place, const Vec3& normal, PhotonSides sides) {
    return PhmpEstimateAt(light, place, normal, sides);
  };
  BakeLightField(settings, field, file);
  if (file) BfioCloseWrite(file);
}

bool PhmpLoadBakedLight(int32_t light, const PhotonFileHead& head) {
  const LightPhotonSettings& settings = photonMap.lights[light];
  const BakingTarget& target = TargetOf(settings);
  FileSpec* const file = settings.file;
  ProgressMeter meter;
  ProgressMeterBegin(meter, target.loadingTitle, "", uint64_t(BfioGetLength(file) - BfioTell(file)), 1000);

  GrowArray<BakedLight> parts;  // of all groups, before the first one changes
  bool fits = true;
  ForEachGroup(settings, [&](GroupRec& group) {
    if (!fits) return;
    const int64_t start = BfioTell(file);
    BakedLight part{.group = &group, .knowsSides = (head.flags & PhotonFileHead::kTellsCone) != 0};
    const bool isWhole = target.read(part, file);
    const bool isKept = AddTo(parts, part);
    if (!isKept) part.Free();
    fits = isKept && isWhole && ProgressMeterAdd(meter, uint64_t(BfioTell(file) - start));
  });
  fits = fits && !errors.AbortFlag;
  for (BakedLight& part : parts) {
    if (fits) target.keep(part, settings.light->intensity);
    part.Free();
  }
  parts.Free();
  EndProgress();
  return fits;
}

// ---- At a sample ----

static PlaceOnFacet PlaceOnLine(const FacetRec& line, const Point& point) {
  constexpr double kShortest = 1e-5;
  const double toStart = PointDistance(point, line.vertex[0]->InSpace()),
               toEnd = PointDistance(point, line.vertex[1]->InSpace());
  const double share = toStart / std::max(toStart + toEnd, kShortest);
  return {{0, 1, 0}, {1 - share, share, 0}};
}

// Samples at the outline may lie beside the facet: they take the light of the nearest edge.
static FacetPlace NearestPlace(const FacetRec& facet, const Point& point) {
  FacetPlace place;
  const bool isInside = RaytPointInFacet(facet, point, place);
  if (!isInside && facet.VertexCount() == 4 && place.v < 0) {  // beyond the line between corners 0 and 2
    FacetRec half = facet;
    half.flags = (half.flags & ~uint32_t(kFacetKind)) | 2;
    RaytPointInFacet(half, point, place);
  }
  const double u = std::max(place.u, 0.0), v = std::max(place.v, 0.0), sum = std::max(u + v, 1.0);
  if (!std::isfinite(sum)) return {place.lastVertex, 1 / 3.0, 1 / 3.0};
  return {place.lastVertex, u / sum, v / sum};
}

static PlaceOnFacet PlaceOn(const FacetRec& facet, const Point& point) {
  const int count = facet.VertexCount();
  if (count == 1) return {};
  if (count == 2) return PlaceOnLine(facet, point);
  const auto [last, u, v] = NearestPlace(facet, point);
  return {{0, last - 1, last}, {1 - u - v, u, v}};
}

Color3 BakedIlluminationAt(const ShadingSampleRec& sample) {
  const GroupRec& group = *sample.group;
  Color3 light;
  if (group.vertexLightPlace == 0 && !group.bakedMesh) return light;
  const PlaceOnFacet place = PlaceOn(*sample.facet, sample.surfacePoint);
  if (group.vertexLightPlace != 0) light += VertexLightAt(*sample.facet, place);
  if (group.bakedMesh) light += MeshLightAt(sample, place);
  return light;
}

}  // namespace engine
