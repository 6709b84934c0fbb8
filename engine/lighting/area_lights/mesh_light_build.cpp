#include "engine/lighting/area_lights/mesh_light_build.h"

#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/mesh_connection.h"
#include "engine/lighting/area_lights/mesh_emission.h"
#include "engine/lighting/area_lights/mesh_light.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/linked_groups.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LOBJ");

// ---- The polygons ----

static bool Glows(const GroupRec& group) {
  return group.featureFlags & kFeatureAddedColor || group.material.colorMix > 0;
}

static bool AddPolygons(const GroupRec& group, bool normalsAreTurned, GrowArray<MeshLightFacet>& facets) {
  bool hasRoom = true;
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& polygon) {
    MeshLightFacet facet;
    if (polygon.VertexCount() >= 3 && facet.FromPolygon(polygon, normalsAreTurned)) {
      hasRoom = facets.Append(facet);
    }
    return hasRoom && CheckHostNowAndThen(facets.count);
  });
  return hasRoom;
}

static bool AddGroups(const GroupList& list, const LightRec& light, int32_t& nextComponent) {
  GrowArray<MeshLightFacet>& facets = light.sampler->facets;
  const auto fail = [](uint64_t size) {
    ReportOutOfMemory(kTag, 1, size);
    return false;
  };
  for (const GroupRec* group = list.first; group && !errors.AbortFlag; group = group->next) {
    if (!ShdwGroupLinkedToLight(*group, light) || !Glows(*group)) continue;
    const int64_t first = facets.count;
    if (!AddPolygons(*group, light.flags3 & kLightMeshFlipped, facets)) return fail(333);
    if (!MeshLightConnect(facets, first, nextComponent)) return fail(334);
  }
  return true;
}

// ---- What they shine ----

static double TotalArea(const GrowArray<MeshLightFacet>& facets) {
  double area = 0;
  for (const MeshLightFacet& facet : facets) area += facet.area;
  return area;
}

static void ShadeFacets(const LightRec& light) {
  constexpr double kSamplesPerFacet = 64;
  constexpr float kDark = 0.0001f;
  GrowArray<MeshLightFacet>& facets = light.sampler->facets;
  const double samplesPerArea = kSamplesPerFacet * double(facets.count) / TotalArea(facets);
  for (MeshLightFacet& facet : facets) {
    if (errors.AbortFlag) return;
    facet.color = light.color * MeshLightEmission(facet, facet.area * samplesPerArea + 1);
    facet.brightness = LargestPart(facet.color);
  }
  facets.KeepIf([](const MeshLightFacet& facet) { return facet.brightness > kDark; });
}

bool MeshLightBuild(LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  AreaLightShape& shape = *sampler.shape;
  sampler.facets.count = 0;
  int32_t nextComponent = 0;
  for (const GroupList* list : {&separatedGroups, &groups}) {
    if (!AddGroups(*list, light, nextComponent)) return false;
  }
  if (sampler.facets.count == 0) return true;
  if (light.falloff) {
    // From afar it is like a square of its size.
    shape.width = shape.height = float(std::sqrt(TotalArea(sampler.facets)));
    FalloffPrepareLight(light);
  }
  ShadeFacets(light);
  sampler.emittingArea = TotalArea(sampler.facets);
  if (shape.blockerDistance == 0) MeshLightFinish(light);
  return true;
}

// ---- The whole of them ----

// How much each facet matters right before it. Places where the light matters less need fewer samples.
static void MeshLightReferenceWeight(const LightRec& light) {
  const AreaLightSampler& sampler = *light.sampler;
  double& weight = sampler.shape->referenceWeight;
  weight = 0;
  if (!(sampler.optimizationDistance > 0)) return;
  const double distance = 2 * sampler.optimizationDistance;
  for (int64_t i = 0; i < sampler.facets.count && CheckHostNowAndThen(i); ++i) {
    const MeshLightFacet& facet = sampler.facets[i];
    const Point place = PointAlong(facet.center, PointFromVec3(facet.normal), distance);
    weight += facet.brightness * MeshLightWeighFacet(light, facet, place).weight;
  }
}

void MeshLightFinish(const LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  if (!MeshLightFindClusters(sampler.facets, sampler.clusters)) {
    return ReportOutOfMemory(kTag, 1, HeapLastRefused());
  }
  if (sampler.facets.count == 0) return;
  MeshLightReferenceWeight(light);
}

}  // namespace engine
