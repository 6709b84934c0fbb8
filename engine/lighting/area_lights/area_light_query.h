#pragma once

#include <array>
#include <optional>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/part_sampling.h"
#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// Light that arrives from many directions.
struct LightSampleSum {
  uint32_t count = 0;
  Point direction;  // each as long as its colour is bright; of length 1 once the sum is finished
  Color3 color;     // each times its cosine
  double cosine = 0;

  void Add(const Point& from, double itsCosine, const Color3& arriving);
  void Finish(const Point& normal);
};

struct LightSampleSums {
  LightSampleSum front, back;
  LightSampleSum specular;  // colours of highlights; balls leave it out
};

// One question: what does a light with a surface give to one place? All that belongs to it lies here, so that
// rays may ask the same light about other places meanwhile.
struct AreaLightQuery {
  // For a sample that is shaded. Its place in the picture starts the random numbers.
  AreaLightQuery(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal);
  // For indirect light.
  AreaLightQuery(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal, uint32_t seed);
  AreaLightQuery(const AreaLightQuery&) = delete;

  ShadingSampleRec& sample;
  const LightRec& light;
  const AreaLightSampler& sampler;
  const Point place, normal;  // what is lit
  RandomSteps random;
  const bool isTranslucent, scattersInside;
  const bool takesBack;  // light from behind counts: one of the two above
  const bool shines;     // the surface has highlights, and the light makes some
  const bool shadersShine;
  bool castsRays = false;

  LightSampleSums sums;

  // ---- Questions ----

  bool MayReach() const;               // a quick test: false when all of the light lies behind the place
  bool Evaluate(bool withShadowRays);  // fills the sums; false when no light arrives

  // What the answer gives to a gathering ray's hit. False for nothing.
  bool ResolveForGI(Color3& color, Point& direction) const;
  bool SpecularForGI(Color3& color, Point& direction) const;

  // ---- For the kinds of lights, which fill the sums ----

  bool IsFaced(const Point& from) const;  // a point above the horizon, or one that need not be

  // What shadows leave of a colour on its way from a point of the light. False when nothing arrives.
  bool PassesShadows(const Point& from, Color3& color);

  Color3 passing{1, 1, 1};  // what the last ray has left of white light: parts without a ray get this too

  // All rays go to points within these corners. Where nothing stands in between, the first ray is the last.
  void SetOutline(const std::array<Point, 4>& corners) { outline = corners; }

  // Adds light from a part's direction. Some may go on through the body that is lit, by the way that the last
  // ray has found there.
  void Add(const SeenPart& part, const Color3& color, LightSampleSums& to) const;

  // How many rays the light is worth here, when its parts have that weight together.
  double RayBudget(double samples, double weight) const;
  double GroupingShare() const;  // see PartSampling

 private:
  Color3 Highlight(const Point& direction, double cosine, const Color3& color) const;
  Color3 ShadersHighlight(const Vec3& direction, double cosine, const Color3& color) const;
  Color3 LightFromBehind() const;

  ShadingSampleRec::Translucency wayInside;
  std::optional<std::array<Point, 4>> outline;  // until it was looked at
  bool seesAll = false;                         // and nothing in between
};

// A light other than a mesh as one piece without shadows, for what gathering rays hit. False when none
// arrives.
struct WholeLight {
  Color3 color;
  Point direction;
};
bool ShdwAreaLightForRay(const LightRec& light, const Point& place, WholeLight& result);

}  // namespace engine
