#include "engine/raytracing/hit_setup.h"

#include "engine/scene/packed_color.h"
#include "engine/shading/sample_defaults.h"
#include "engine/shading/surface_values.h"

namespace engine {

void TakeMaterial(RayContextRec& ray) {
  GroupRec& group = *ray.hit.facet->group;
  ShadingSampleRec& sample = ray.sample;
  ray.material = group.material;
  sample.facet = ray.hit.facet;
  sample.group = &group;
  sample.flags = group.featureFlags;
  sample.specularCutoff = group.highlightCutoff;
  ResetSample(sample);
}

static void SetPlace(RayContextRec& ray) {
  ShadingSampleRec& sample = ray.sample;
  sample.point = sample.surfacePoint = ray.hit.point;
  Point way;
  const double distance = PointLength(PointSubtract(way, ray.origin, ray.hit.point));
  Vec3FromPoint(sample.eye, PointScale(way, way, 1 / distance));
  sample.eyeDistance = float(distance);
  sample.fogDistance = float(distance) + sample.parent->fogDistance;
}

bool HitsBack(const RayContextRec& ray) { return Vec3Dot(PlaneNormal(*ray.hit.facet), ray.sample.eye) < 0; }

static void SetNormal(RayContextRec& ray) {
  ShadingSampleRec& sample = ray.sample;
  FacetRec& facet = *ray.hit.facet;
  const GroupRec& group = *facet.group;
  sample.facetNormal = TurnedNormal(PlaneNormal(facet), sample.eye);
  if (!(group.flags & kGroupHasNormals)) {
    sample.normal = sample.baseNormal = sample.facetNormal;
    return;
  }
  const bool planeIsFlipped = facet.flags & kFacetFlipped;
  const Vec3 side = ShownSide(facet, sample.facetNormal, planeIsFlipped != HitsBack(ray));
  SetSmoothNormal(sample, BlendAtHit(ray.hit, [&](uint32_t corner) {
                    return TurnedNormal(facet.vertex[corner]->At<Vec3>(group.normalPlace), side);
                  }));
}

static void SetColor(RayContextRec& ray) {
  const FacetRec& facet = *ray.hit.facet;
  const GroupRec& group = *facet.group;
  const auto atVertices = [&](auto valueOf) {
    return BlendAtHit(ray.hit, [&](uint32_t corner) {
      return valueOf(facet.vertex[corner]->At<ColorARGB>(group.colorPlace));
    });
  };
  const bool hasColors = group.flags & kGroupHasColors, areLight = group.flags & kGroupVertexLight;
  if (hasColors && areLight) {
    ray.sample.ambientLight = atVertices([](const ColorARGB& packed) { return UnpackColorExp(packed); });
  }
  const AlphaColor color = hasColors && !areLight ? atVertices(DecodedColor) : DecodedColor(facet.color);
  ray.material.alpha = color.alpha;
  ray.material.surface = color.color;
}

void SetUpHit(RayContextRec& ray) {
  TakeMaterial(ray);
  SetPlace(ray);
  SetNormal(ray);
  SetColor(ray);
}

}  // namespace engine
