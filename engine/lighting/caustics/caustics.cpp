#include "engine/lighting/caustics/caustics.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/lighting/caustics/caustic_map.h"
#include "engine/lighting/caustics/caustic_rays.h"
#include "engine/lighting/caustics/light_lattice.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_gels.h"
#include "engine/lighting/light_particle.h"
#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"

namespace engine {

// ---- Who takes part ----

// Areas that only global illumination looks at throw none.
template <class Visit>
static void ForEachLight(Visit visit) {
  const auto throws = [](const LightRec& light) { return light.causticStrength > 0; };
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (throws(*light)) visit(*light);
  }
  for (const LightRec* light = lights.firstGlobal; light; light = light->next) {
    if (throws(*light) && !(light->flags3 & kLightArea)) visit(*light);
  }
}

bool CausticsNeeded() {
  bool hasLight = false;
  ForEachLight([&](const LightRec&) { hasLight = true; });
  if (!hasLight) return false;
  struct Partners {
    bool source = false, receiver = false;
    void Add(const MaterialRec::Caustic& caustic) {
      source |= caustic.source > 0;
      receiver |= caustic.receiver > 0;
    }
  } refraction, reflection;
  for (const GroupRec* group = groups.first; group; group = group->next) {
    refraction.Add(group->material.refractionCaustic);
    reflection.Add(group->material.reflectionCaustic);
  }
  return (refraction.source && refraction.receiver) || (reflection.source && reflection.receiver);
}

// ---- One light ----

// Areas count as one point here, in the mean of their colours. They shine forwards, and as narrowly as they
// are shaped.
static bool IsRectangle(const LightRec& light) {
  return light.sampler && light.sampler->shape && !(light.flags3 & kLightMesh);
}

static Color3 ColorOf(const LightRec& light) {
  const bool isColoredByParts = IsRectangle(light) && GelTargetOf(light) == GelTarget::nodes;
  return isColoredByParts ? light.sampler->wholeLight.color : light.color;
}

static double LobeTowards(const LightRec& light, const Point& place) {
  if (!IsRectangle(light)) return 1;
  Point way = Difference(place, light.position);
  PointNormalize(way);
  const bool isBehind = PointDot(way, light.direction) > 0;
  return isBehind && !light.sampler->shape->isTwoSided ? 0 : RectangleView(light).Lobe(way);
}

namespace {

// Sends rays to the groups that throw its light. Their first surface must be the group's.
template <class Lattice>
class Thrower {
 public:
  Thrower(const LightRec& light, const BellCurve& bell) : light(light), bell(bell) {}

  void BuildCausticsMaps() {
    BeginProgress("Preparing caustics", "", 0);
    double count = 0;
    std::vector<std::pair<const GroupRec*, Lattice>> sources;
    for (const GroupRec* group = groups.first; group && CheckHostCallback(); group = group->next) {
      if (!Throws(*group)) continue;
      sources.emplace_back(group, Lattice(light, *group, spacing));
      count += sources.back().second.Count();
    }
    EndProgress();
    constexpr double kMost = 1e18;
    if (!std::isfinite(count)) return ReportNoMemoryForCaustics(uint64_t(kMost));
    ProgressMeterBegin(meter, "Creating caustics", "Photon", uint64_t(std::min(count, kMost)),
                       uint32_t(TruncateToInt(count)));
    for (const auto& [group, lattice] : sources) {
      if (!errors.AbortFlag) ThrowFrom(*group, lattice);
    }
    EndProgress();
    SortMaps();
    maps.Free();
  }

 private:
  bool Throws(const GroupRec& group) const {
    const MaterialRec& material = group.material;
    return (material.refractionCaustic.source > 0 || material.reflectionCaustic.source > 0) &&
           group.facets.count > 0 && !ShdwLightExcludedFromGroup(group, light);
  }

  void ThrowFrom(const GroupRec& group, const Lattice& lattice) {
    RayContextRec* const ray = RaytPushContext();
    if (!ray) return;
    CausticMap* const through = MapOf(group, &MaterialRec::refractionCaustic);
    CausticMap* const mirrored = MapOf(group, &MaterialRec::reflectionCaustic);
    lattice.ForEachRay([&](const Point& from, const Point& direction) {
      if (FallsFirstOn(group, *ray, from, direction)) {
        Color3 color = ColorOf(light) * StrengthAt(ray->hit.point);
        if (HighestPart(color) > 0) {
          RaytShowSurface(*ray);
          FilterLight(*ray, light, color);
          for (CausticMap* map : {through, mirrored}) {
            if (map) CausticTracePhoton(*ray, color, *map);
          }
        }
      }
      return ProgressMeterAdd(meter, 1);
    });
    RaytPopContext();
  }

  // Null when the group throws none of that kind.
  CausticMap* MapOf(const GroupRec& group, CausticMap::Kind kind) {
    if (!((group.material.*kind).source > 0) || errors.AbortFlag) return nullptr;
    CausticMap* const map = CausticMakeMap(light, group, kind, spacing, bell, maps);
    if (map && !maps.Append(map)) ReportNoMemoryForCaustics(sizeof map);
    return map;
  }

  // Any surface counts, hidden or not, from both sides. But groups that the light leaves out don't stand in
  // its way.
  bool FallsFirstOn(const GroupRec& group, RayContextRec& ray, const Point& from, const Point& direction) {
    SendParticle(ray, source, from, direction, nullptr);
    const Kept<uint32_t> kind(ray.kind);
    const Kept<bool> sides(ray.meetsAllSides);
    ray.kind = ~0u;
    ray.meetsAllSides = true;
    while (RaytTraceNearest(ray)) {
      if (!ShdwLightExcludedFromGroup(*ray.hit.group, light)) return ray.hit.group == &group;
      GoBack(ray, direction);
    }
    return false;
  }

  float StrengthAt(const Point& place) const {
    if (light.flags & kLightParallel) return 1;
    return AttenuationFromMiddle(light, place) * float(LobeTowards(light, place));
  }

  void SortMaps() {
    BeginProgress("Building caustics maps", "", uint32_t(maps.count));
    for (int64_t i = 0; i < maps.count && !errors.AbortFlag; ++i) {
      if (maps[i]->photons.count > 0) CausticIndexMap(*maps[i]);
      WorkStep(uint32_t(i + 1), int32_t(i + 1));
    }
    EndProgress();
  }

  const LightRec& light;
  const BellCurve& bell;
  const double spacing = 1 / std::sqrt(std::max<double>(light.causticStrength, 1e-5));
  ParticleSource source;
  GrowArray<CausticMap*> maps;
  ProgressMeter meter;
};

}  // namespace

// ---- The frame ----

void BuildCaustics() {
  if (!CausticsNeeded()) return;
  const BellCurve* const bell = EngineNew<BellCurve>();
  if (!bell) return ReportNoMemoryForCaustics(sizeof(BellCurve));
  ForEachLight([&](const LightRec& light) {
    if (errors.AbortFlag) return;
    if (light.flags & kLightParallel) {
      Thrower<ParallelLattice>(light, *bell).BuildCausticsMaps();
    } else {
      Thrower<SphericalLattice>(light, *bell).BuildCausticsMaps();
    }
  });
}

void AddCausticLight(const ShadingSampleRec& sample, const Color3& surface, Color3& color) {
  if (!sample.group->causticMaps) return;
  Color3 sum;
  for (const CausticMapListEntry* link = sample.group->causticMaps; link; link = link->next) {
    const CausticMap& map = *link->map;
    if (!map.reach.Holds(sample.surfacePoint)) continue;
    if (!LightActiveInPass(*map.light) || ShdwLightExcludedFromGroup(*sample.group, *map.light)) continue;
    sum += CausticMapLookup(map, sample.surfacePoint) * (sample.group->material.*map.kind).receiver;
  }
  color += surface * sum;
}

}  // namespace engine
