#include "engine/raytracing/secondary_rays.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

constexpr double kDegree = std::numbers::pi / 180;

// A sample on the surface of a glass body, with rays that may follow it. The surface lies across the z axis,
// and the eye at smaller z.
struct SeenGlass : test_support::RayScene {
  GroupRec& group = AddGroup();
  ShadingSampleRec sample;
  MaterialRec material;

  explicit SeenGlass(bool fromInside = false) {
    group.material.refractionIndex = 1.5f;
    FacetRec& facet = AddFacet(group, {{-1, -1, 5}, {1, -1, 5}, {0, 1, 5}});
    Prepare();
    SetSampleDefaults(sample);
    material = group.material;
    sample.material = &material;
    sample.group = &group;
    sample.facet = &facet;
    sample.surfacePoint = {0, 0, 5};
    sample.normal = {0, 0, -1};
    sample.transmission = {1, 1, 1};
    if (fromInside) {
      RaytToggleInside(sample.insideList, &group);
      sample.mediumIndex = 1.5f;
    }
    RaytPrepareInsideLists(sample);
    SeeAt(0);
  }

  void SeeAt(double degrees) {
    sample.eye = {-float(std::sin(degrees * kDegree)), 0, -float(std::cos(degrees * kDegree))};
  }

  const RayContextRec& Send(void (*kind)(RayContextRec&, ShadingSampleRec&, Color3&)) {
    RayContextRec* ray = RaytPushContextClamped();
    Color3 color;
    kind(*ray, sample, color);
    RaytPopContext();
    return *ray;
  }
};

double AngleOf(const RayContextRec& ray) { return std::atan2(ray.direction.x, ray.direction.z) / kDegree; }

}  // namespace

TEST(RefractedRay, BendsBySnellsLaw) {
  struct Case {
    bool fromInside;
    double seen, expected;
  };
  for (const auto& [fromInside, seen, expected] : {Case{false, 0, 0},
                                                   {false, 45, 28.135},
                                                   {false, 89.9, 41.825},
                                                   {true, 28.135, 45},
                                                   {true, 41.8, 88.2}}) {
    for (const float side : {1.0f, -1.0f}) {  // bumps may turn the normal away from the eye
      SeenGlass glass(fromInside);
      glass.SeeAt(seen);
      glass.sample.normal.z *= side;
      const RayContextRec& ray = glass.Send(RaytRefract);
      EXPECT_NEAR(AngleOf(ray), expected, expected > 80 ? 0.1 : 0.001) << seen;
      EXPECT_NEAR(PointLength(ray.direction), 1, 1e-6);
      EXPECT_EQ(ray.sample.insideList.count, fromInside ? 0u : 1u);
      EXPECT_EQ(ray.sample.mediumIndex, fromInside ? 1.0003f : 1.5f);
    }
  }
}

TEST(RefractedRay, StaysInsideWhenItIsTotallyReflected) {
  SeenGlass glass(true);
  glass.material.reflectivity = {1, 1, 1};
  glass.SeeAt(41.84);
  const RayContextRec& ray = glass.Send(RaytRefract);
  EXPECT_NEAR(AngleOf(ray), 180 - 41.84, 0.001);
  EXPECT_EQ(ray.sample.insideList.count, 1u);
  EXPECT_EQ(ray.sample.mediumIndex, 1.5f);
  EXPECT_EQ(glass.material.reflectivity.red, 0);  // it carries all of the light
}

TEST(RefractedRay, TakesTheIndexThatMapsLeave) {
  SeenGlass glass;
  glass.SeeAt(45);
  glass.material.refractionIndex = 2;
  EXPECT_NEAR(AngleOf(glass.Send(RaytRefract)), std::asin(1.0003 * std::sin(45 * kDegree) / 2) / kDegree,
              0.001);
  EXPECT_EQ(glass.sample.crossedList.media[1].refractiveIndex, 2);
}

TEST(TransmittedRay, GoesStraightOn) {
  SeenGlass glass;
  glass.SeeAt(45);
  const RayContextRec& ray = glass.Send(RaytTransmit);
  EXPECT_NEAR(AngleOf(ray), 45, 0.001);
  EXPECT_EQ(ray.sample.mediumIndex, 1.5f);
  EXPECT_EQ(ray.sample.insideList.count, 1u);
}

TEST(ReflectedRay, LeavesAtTheAngleInWhichItCame) {
  SeenGlass glass;
  glass.SeeAt(30);
  glass.material.reflectivity = {0.5f, 0.25f, 0};
  glass.sample.opacity = 0.5f;
  const RayContextRec& ray = glass.Send(RaytReflect);
  EXPECT_NEAR(AngleOf(ray), 150, 0.001);
  EXPECT_EQ(ray.sample.insideList.count, 0u);
  EXPECT_EQ(ray.sample.rayWeight, 0.25f);
  EXPECT_EQ(ray.sample.rayWeightColor.green, 0.125f);
}

// As long as the parts of what rays weigh multiply, trees of rays end.
TEST(SecondaryRays, EndWhereTheyWeighTooLittle) {
  SeenGlass glass;
  glass.material.reflectivity = {1, 1, 1};
  glass.sample.rayWeight = 0.003f;
  glass.sample.rayWeightColor = {0.003f, 0.003f, 0.003f};
  for (const auto kind : {RaytReflect, RaytRefract, RaytTransmit}) {
    EXPECT_EQ(glass.Send(kind).sample.parent, nullptr);
  }
}

TEST(SecondaryRays, BehindAMirrorSeeWhatMirrorsSee) {
  SeenGlass glass;
  EXPECT_EQ(glass.Send(RaytRefract).kind, kRefractionRay);
  RaytPushContextClamped()->kind = kReflectionRay;
  EXPECT_EQ(glass.Send(RaytRefract).kind, kRefractionInReflection);
  EXPECT_EQ(glass.Send(RaytTransmit).kind, kRefractionInReflection);
  RaytPopContext();
}

TEST(SecondaryRays, SeeTheBackgroundWhereNoneMayFollow) {
  SeenGlass glass;
  glass.sample.facet = nullptr;  // so that they would hit the glass
  glass.material.reflectivity = {1, 1, 1};
  frame.environment.background = {255, 0, 255, 0};
  RaytReset();
  glass.Prepare(0);
  for (const auto kind : {RaytReflect, RaytRefract, RaytTransmit}) {
    const RayContextRec& ray = glass.Send(kind);
    EXPECT_EQ(ray.hit.facet, nullptr);
    EXPECT_EQ(ray.sample.color.green, 1);
  }
}

TEST(ShaderRay, MeasuresTheWay) {
  SeenGlass glass;
  glass.sample.facet = nullptr;
  double distance = -1;
  RaytTraceForShader(glass.sample, {0, 0, 1}, {0, 0, 2}, nullptr, &distance);
  EXPECT_NEAR(distance, 2, 1e-9);  // in lengths of the direction
  EXPECT_EQ(rayTracer.contexts[0].sample.insideList.count, 1u);
  RaytTraceForShader(glass.sample, {0, 0, 1}, {0, 0, -2}, nullptr, &distance);
  EXPECT_EQ(distance, 0);
  EXPECT_EQ(rayTracer.contexts[0].sample.insideList.count, 0u);
  EXPECT_EQ(rayTracer.depth, 0u);

  RaytReset();
  Color3 color{1, 1, 1};
  distance = -1;
  RaytTraceForShader(glass.sample, {0, 0, 1}, {0, 0, 1}, &color, &distance);
  EXPECT_EQ(distance, 0);
  EXPECT_EQ(color.red, 0);
}

}  // namespace engine
