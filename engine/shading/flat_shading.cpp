#include "engine/shading/flat_shading.h"

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/illumination.h"
#include "engine/surfaces/strokes.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

static bool PolygonNormal(const FacetRec& facet, Vec3& normal) {
  Point exact;
  if (!ClcsFacetNormal(facet, exact)) return false;
  Vec3FromPoint(normal, exact);
  return true;
}

static bool NormalOfStroke(const GroupRec& group, const FacetRec& facet, Vec3& normal) {
  const Point ends[2] = {facet.vertex[0]->position, facet.vertex[facet.VertexCount() - 1]->position};
  Point exact;
  if (!StrokeNormal(group, facet, ends, exact)) return false;
  Vec3FromPoint(normal, exact);
  return true;
}

static Point Centre(const FacetRec& facet) {
  const int count = facet.VertexCount();
  Point sum;
  for (int i = 0; i < count; ++i) {
    const Point& position = facet.vertex[i]->position;
    sum = {sum.x + position.x, sum.y + position.y, sum.z + position.z};
  }
  return PointScale(sum, sum, 1.0 / count);
}

static void SetPosition(ShadingSampleRec& sample, const Point& position) {
  const double distance = PointLength(position);
  sample.point = sample.surfacePoint = position;
  sample.eyeDistance = sample.fogDistance = float(distance);
  sample.eye = {0, 0, -1};
  if (frame.camera.projection.perspective && distance > 0) {
    Point eye;
    Vec3FromPoint(sample.eye, PointScale(eye, position, -1 / distance));
  }
}

static void SetSurface(ShadingSampleRec& sample, GroupRec& group, FacetRec& facet, MaterialRec& material) {
  const auto fraction = [](uint8_t byte) { return float(byte) / 255; };
  material = group.material;
  material.alpha = group.featureFlags & kFeatureAlphaOpacity ? 1 : fraction(facet.color.alpha);
  material.surface = {fraction(facet.color.red), fraction(facet.color.green), fraction(facet.color.blue)};
  sample.material = &material;
  sample.group = &group;
  sample.facet = &facet;
  sample.flags = group.featureFlags;
  sample.specularCutoff = group.highlightCutoff;
  sample.ambientMinimum = frame.environment.ambient;
  sample.ambientLight = frame.environment.ambientTotal;
  sample.lightAnswers = lights.answers;
}

static ColorARGB ResultBytes(const ShadingSampleRec& sample) {
  const auto byte = [](float value) { return uint8_t(RoundToInt(std::clamp(value, 0.0f, 1.0f) * 255)); };
  return {byte(sample.alpha), byte(sample.color.red), byte(sample.color.green), byte(sample.color.blue)};
}

void ClcsFlatShadeFacet(GroupRec& group, FacetRec& facet) {
  const bool isPolygon = facet.VertexCount() > 2;
  if (facet.flags & kFacetRemoved || (!isPolygon && !(group.flags & kGroupSolidLines))) return;

  ShadingSampleRec sample;
  const bool lit =
      isPolygon ? PolygonNormal(facet, sample.normal) : NormalOfStroke(group, facet, sample.normal);
  const bool inGlowPass = frame.pass.glowGroup != 0;
  const bool inFog = group.featureFlags & kFeatureFog;
  if (!lit && !inGlowPass && !inFog) return;

  MaterialRec material;
  SetPosition(sample, Centre(facet));
  SetSurface(sample, group, facet, material);
  if (lit) {
    ForgetLightAnswers(sample);  // facets move in memory after this, and others take their places
    IlluminateSample(sample);
  } else {
    sample.alpha = material.alpha;
    sample.color = material.surface;
  }
  if (inFog) ApplyFog(sample);
  if (inGlowPass) AddLuminousColor(sample);
  facet.color = ResultBytes(sample);
}

}  // namespace engine
