#include "engine/lighting/area_lights/mesh_emission.h"

#include <algorithm>

#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/sample_defaults.h"

namespace engine {

static Point Place(const FacetRec& facet, const FacetPlace& place) {
  const Point &a = facet.vertex[0]->InSpace(), &b = facet.vertex[place.lastVertex - 1]->InSpace(),
              &c = facet.vertex[place.lastVertex]->InSpace();
  const double rest = 1 - place.u - place.v;
  return {a.x * rest + b.x * place.u + c.x * place.v, a.y * rest + b.y * place.u + c.y * place.v,
          a.z * rest + b.z * place.u + c.z * place.v};
}

// Seen from its lit side.
static Color3 EmittedColorAt(RayContextRec& ray, FacetRec& source, const FacetPlace& place,
                             const Vec3& normal) {
  static_cast<FacetPlace&>(ray.hit) = place;
  ray.hit.facet = &source;
  ray.hit.group = source.group;
  ray.hit.point = Place(source, place);
  ray.origin = {ray.hit.point.x + normal.x, ray.hit.point.y + normal.y, ray.hit.point.z + normal.z};
  ray.direction = {-normal.x, -normal.y, -normal.z};
  RaytShowSurface(ray);
  const MaterialRec& material = ray.material;
  Color3 color = material.surface * std::max(material.colorMix, 0.0f);
  if (ray.sample.flags & kFeatureAddedColor) color += material.addedColor;
  return color * ray.sample.opacity;
}

// The surface looks the same all over a triangle.
static bool IsEven(const GroupRec& group) { return group.channels == 0 && !(group.flags & kGroupHasColors); }

Color3 MeshLightEmission(const MeshLightFacet& facet, double sampleCount) {
  constexpr uint32_t kSeed = 2184;
  ShadingSampleRec asker;
  SetSampleDefaults(asker);
  RayContextRec& ray = RaytShadowContext();
  BeginRay(ray, asker, kShadowRay);

  Color3 color;
  RandomSteps random{kSeed};
  for (int triangle = 0; triangle < (facet.isQuad ? 2 : 1); ++triangle) {
    FacetRec& source = facet.Source(triangle);
    const float share = triangle == 0 ? facet.firstShare : 1 - facet.firstShare;
    const int count = IsEven(*source.group) ? 1 : std::max(TruncateToInt(sampleCount * share + 0.5), 1);
    FacetPlace place{facet.lastVertex[triangle], 1 / 3.0, 1 / 3.0};
    Color3 sum;
    for (int i = 0; i < count && CheckHostCallback(); ++i) {
      sum += EmittedColorAt(ray, source, place, facet.normal);
      place.u = random.Fraction(), place.v = random.Fraction();
      if (place.u + place.v > 1) place.u = 1 - place.u, place.v = 1 - place.v;
    }
    color += sum * (share / float(count));
  }
  return color;
}

}  // namespace engine
