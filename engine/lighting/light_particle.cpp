#include "engine/lighting/light_particle.h"

#include <limits>

#include "engine/lighting/light_gels.h"
#include "engine/maps/light_maps.h"
#include "engine/raytracing/hit_maps.h"
#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/sample_defaults.h"

namespace engine {

ParticleSource::ParticleSource() { SetSampleDefaults(sample); }

void SendParticle(RayContextRec& ray, ParticleSource& source, const Point& from, const Point& direction,
                  FacetRec* facet) {
  source.sample.surfacePoint = from;
  source.sample.facet = facet;
  BeginRay(ray, source.sample, kGroupVisible | kGroupCastsShadows);
  ray.length = std::numeric_limits<double>::max();  // it may come from far outside the scene
  TravelBefore(ray, source.sample);
  ray.direction = direction;
}

bool FindSurface(RayContextRec& ray) {
  if (!RaytTraceNearest(ray)) return false;
  RaytShowSurface(ray);
  return true;
}

static void ProjectMap(RayContextRec& ray, const LightRec& light, Color3& color) {
  LightSampleState& answer = AnswerOf(ray.sample, light);
  answer.color = color;
  answer.lit = 1;
  SampleLightMapsAtHit(ray);
  ApplyLightMap(ray.sample, light);
  color = answer.lit ? answer.color : Color3();  // other maps than those of colour paint the surface instead
}

void FilterLight(RayContextRec& ray, const LightRec& light, Color3& color) {
  if (light.map) ProjectMap(ray, light, color);
  const GelTarget target = GelTargetOf(light);
  if (target == GelTarget::none || target == GelTarget::nodes) return;
  const Point& way = ray.direction;
  Vec3FromPoint(AnswerOf(ray.sample, light).direction, {-way.x, -way.y, -way.z});
  ShdwApplyGelColour(ShdwEvaluateLightGel(ray.sample, light), color);
}

void GoBack(RayContextRec& ray, const Point& direction) {
  ray.origin = ray.hit.point;
  ray.startFacet = ray.skipFacet = ray.hit.facet;
  ray.direction = direction;
  ray.length = MaximumRayLength();
}

void GoThrough(RayContextRec& ray, const Point& direction) {
  TravelBehind(ray, ray.sample);
  GoBack(ray, direction);
}

bool GoBent(RayContextRec& ray) {
  const ShadingSampleRec& sample = ray.sample;
  const double before = sample.mediumIndex, after = IndexBehind(sample);
  const Point normal = PointFromVec3(sample.normal);
  Point direction = ray.direction;
  const bool passes = before == after || Refract(direction, normal, before / after);
  if (passes) {
    GoThrough(ray, direction);
  } else {
    GoBack(ray, Mirrored(direction, normal));
  }
  return passes;
}

}  // namespace engine
