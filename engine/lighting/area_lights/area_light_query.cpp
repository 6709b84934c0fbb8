#include "engine/lighting/area_lights/area_light_query.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/ball_light.h"
#include "engine/lighting/area_lights/light_image.h"
#include "engine/lighting/area_lights/mesh_light.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/luminous_shaders.h"
#include "engine/lighting/response_curves.h"
#include "engine/lighting/scattered_light.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/illumination.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

// ---- Sums ----

static Point& AddScaled(Point& sum, const Point& direction, double scale) {
  return sum = {sum.x + direction.x * scale, sum.y + direction.y * scale, sum.z + direction.z * scale};
}

void LightSampleSum::Add(const Point& from, double itsCosine, const Color3& arriving) {
  ++count;
  AddScaled(direction, from, LargestPart(arriving));
  color += arriving * float(std::fabs(itsCosine));
}

void LightSampleSum::Finish(const Point& normal) {
  PointNormalize(direction);
  cosine = PointDot(direction, normal);
}

// ---- The question ----

static uint32_t SeedOf(const ShadingSampleRec& sample) {
  const Rect& picture = frame.settings.raster.sampleRect;
  RandomSteps row{uint32_t(TruncateToInt(float(picture.height) + sample.sampleY))};
  RandomSteps column{uint32_t(TruncateToInt(float(picture.width) + sample.sampleX))};
  return row.Step() ^ column.Step();
}

AreaLightQuery::AreaLightQuery(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal)
    : AreaLightQuery(sample, light, normal, SeedOf(sample)) {}

AreaLightQuery::AreaLightQuery(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal,
                               uint32_t seed)
    : sample(sample),
      light(light),
      sampler(*light.sampler),
      place(sample.point),
      normal(PointFromVec3(normal)),
      random{seed},
      isTranslucent(sample.flags & kFeatureTranslucency),
      scattersInside(LightsThroughBody(sample, light)),
      takesBack(isTranslucent || scattersInside),
      shines(!(light.flags & kLightNoSpecular) && ShowsHighlights(sample)),
      shadersShine(shines && HasLuminousShaders(*sample.group)) {}

bool AreaLightQuery::MayReach() const {
  const AreaLightShape* shape = sampler.shape;
  if (light.flags3 & kLightMesh) return true;
  Point way;
  PointSubtract(way, light.position, place);
  if (shape && !shape->isTwoSided && PointDot(way, light.direction) <= 0) return false;
  const double height = PointDot(way, normal);
  if (takesBack || height > 0) return true;
  if (frame.pass.Gathers()) return false;
  // The light's edge may stand higher than its middle.
  const double slope = PointDot(light.direction, normal);
  const double reach =
      shape ? shape->halfDiagonal * std::sqrt(std::max(1 - slope * slope, 0.0)) : light.radius;
  return height + reach > 0;
}

bool AreaLightQuery::Evaluate(bool withShadowRays) {
  castsRays = withShadowRays;
  sums = {};
  if (sampler.shape && sample.parent && sampler.shape->raySamples == 0) return false;
  const bool arrives = light.flags3 & kLightMesh ? MeshLightEvaluate(*this)
                       : sampler.shape           ? EvaluateRectangle(*this)
                                                 : EvaluateDisc(*this);
  for (LightSampleSum* sum : {&sums.front, &sums.back, &sums.specular}) {
    if (sampler.image) {
      sum->color = ImageColour(sampler, sum->color, sampler.imageNormalizer) * light.intensity;
    }
    sum->Finish(normal);
  }
  return arrives;
}

// ---- Steps of an answer ----

bool AreaLightQuery::IsFaced(const Point& from) const {
  Point way;
  return takesBack || PointDot(PointSubtract(way, from, place), normal) > 0;
}

// The ray carries grey light as bright as the colour, so that it tells about all others.
bool AreaLightQuery::PassesShadows(const Point& from, Color3& color) {
  if (seesAll) return true;
  wayInside = {};
  if (scattersInside) sample.translucency = &wayInside;
  const float brightness = LargestPart(color);
  Color3 grey{brightness, brightness, brightness};
  const bool arrives = RaytShadowRay(sample, light, sample.surfacePoint, from, grey);
  if (arrives && brightness > 0) {
    passing = {grey.red / brightness, grey.green / brightness, grey.blue / brightness};
    color *= passing;
  }
  sample.translucency = nullptr;
  if (arrives && outline && !scattersInside) {
    seesAll = NoShadowRayHits(sample, light, *outline);
    outline.reset();
  }
  return arrives;
}

// Shaders may make highlights of their own, and take the usual one away.
Color3 AreaLightQuery::ShadersHighlight(const Vec3& direction, double cosine, const Color3& color) const {
  LightSampleState& state = AnswerOf(sample, light);
  const Kept answer(state);
  state.color = color;
  state.factor = 1;
  state.direction = direction;
  state.cosine = float(cosine);

  Vec3 axis;
  Vec3FromPoint(axis, normal);
  ShadingSampleRec asking = sample;
  MaterialRec material = *sample.material;
  asking.material = &material;
  asking.specularSum = {};
  const AnsweredLight only(asking, light);
  ShdwEvaluateLuminousShaders(asking);
  Color3 result = asking.specularSum;
  if (material.specularIntensity > 0) result += color * HighlightAt(asking, axis, direction, state.cosine);
  return result;
}

Color3 AreaLightQuery::Highlight(const Point& direction, double cosine, const Color3& color) const {
  Vec3 towards, axis;
  Vec3FromPoint(towards, direction);
  Vec3FromPoint(axis, normal);
  return shadersShine ? ShadersHighlight(towards, cosine, color)
                      : color * HighlightAt(sample, axis, towards, float(cosine));
}

void AreaLightQuery::Add(const SeenPart& part, const Color3& color, LightSampleSums& to) const {
  constexpr double kGrazing = 0.001;
  const auto& [direction, distance, light, weight, cosine] = part;
  const BodyLight body = scattersInside ? LightThroughBody(sample, wayInside, float(cosine)) : BodyLight();
  // The sums scale light by its cosine, which what scatters does not follow.
  const float scattered = body.scattered / float(std::max(std::fabs(cosine), kGrazing));
  if (cosine < 0) return to.back.Add(direction, cosine, scattersInside ? color * scattered : color);
  to.front.Add(direction, cosine, color * (scattered + body.direct));
  if (shines && sampler.shape) {
    to.specular.Add(direction, 1, Highlight(direction, cosine, color * body.direct));
  }
}

double AreaLightQuery::RayBudget(double samples, double weight) const {
  const AreaLightShape& shape = *sampler.shape;
  if (sample.parent) {
    samples = shape.primarySamples > 0 ? samples * shape.raySamples / shape.primarySamples : shape.raySamples;
  }
  if (sampler.optimizationDistance > 0 && weight < shape.referenceWeight) {
    samples = std::max<double>(std::sqrt(weight / shape.referenceWeight) * samples, shape.fewestSamples);
  }
  return samples;
}

// Each ray finds its own way through the body.
double AreaLightQuery::GroupingShare() const { return scattersInside ? 0 : sampler.shape->groupingThreshold; }

// ---- Answers to gathering rays ----

Color3 AreaLightQuery::LightFromBehind() const {
  Color3 color = sums.back.color;
  if (isTranslucent) color *= sample.material->translucency;
  return scattersInside && isTranslucent ? color + sums.back.color : color;
}

// Surfaces may answer to the cosine by another power than the sums have.
static Color3 Reshaped(const ShadingSampleRec& sample, const Color3& color, double cosine) {
  if (!(sample.flags & kFeatureDiffuseExponent) || cosine == 0) return color;
  return color * CurvePower(float(std::fabs(cosine)), sample.material->diffuseExponent - 1);
}

bool AreaLightQuery::ResolveForGI(Color3& color, Point& direction) const {
  const auto& [front, back, specular] = sums;
  if (front.count + back.count == 0) return false;
  const Color3 before = Reshaped(sample, front.color, front.cosine);
  const Color3 behind = Reshaped(sample, LightFromBehind(), back.cosine);
  color = before + behind;
  PointScale(direction, front.direction, LargestPart(before));
  PointNormalize(AddScaled(direction, back.direction, LargestPart(behind)));
  ApplyResponseCurve(light, color);
  return true;
}

bool AreaLightQuery::SpecularForGI(Color3& color, Point& direction) const {
  constexpr float kDark = 1e-4f;
  if (sampler.shape) {
    color = sums.specular.color;
    direction = sums.specular.direction;
    ApplyResponseCurve(light, color);
    return sums.specular.count > 0;
  }
  if (!shines || sums.front.count == 0) return false;
  color = sums.front.color;
  direction = sums.front.direction;
  ApplyResponseCurve(light, color);
  color = Highlight(direction, sums.front.cosine, color);
  return LargestPart(color) > kDark;
}

bool ShdwAreaLightForRay(const LightRec& light, const Point& place, WholeLight& result) {
  const AreaLightSampler& sampler = *light.sampler;
  const AreaLightNode& whole = sampler.wholeLight;
  if (!sampler.shape) {
    PointSubtract(result.direction, light.position, place);
    const double distance = PointLength(result.direction);
    if (!(distance > 0)) return false;
    PointScale(result.direction, result.direction, 1 / distance);
    const double cosineOfEdge = distance / std::hypot(distance, light.radius);
    const double size = light.falloff ? (1 - cosineOfEdge) * FalloffNormalised(*light.falloff, distance)
                        : light.flags & kLightRange ? std::max(1 - distance / light.range, 0.0)
                                                    : 1;
    result.color = light.color * float(size);
    return size > 0;
  }
  const SeenPart part = RectangleView(light).See(whole, place);
  if (!(part.light > 0)) return false;
  result.direction = part.direction;
  result.color = whole.color * float(part.light);
  if (light.falloff) result.color *= float(FalloffNormalised(*light.falloff, part.distance));
  return true;
}

}  // namespace engine
