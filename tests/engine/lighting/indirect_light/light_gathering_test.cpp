#include "engine/lighting/indirect_light/light_gathering.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_preparation.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/runtime/color_math.h"
#include "tests/support/ray_scene.h"
#include "tests/support/resident_map.h"

using namespace engine;
using test_support::RayScene;

namespace {

// A place on the floor of a small scene, which looks up.
class LightGathering : public testing::Test {
 protected:
  LightGathering() {
    gi = GiState();
    gi.settings.directions = gi.settings.hitDirections = 1000;
    gi.settings.coneAngle = 176;
    gi.settings.isSurrounded = 1;
    gi.settings.surroundings = GiSettings::plain;
    gi.settings.surroundingsIntensity = 1;
    gi.settings.plainColor = {1, 1, 1};
  }
  ~LightGathering() override {
    gi = GiState();
    giGathering = GiGathering();
    indirectLight = IndirectLight();
  }

  Point At(double x, double y, double z) const { return {x * scale, y * scale, (z + 10) * scale}; }

  FacetRec& AddFloor() {
    return scene->AddFacet(*floor, {At(-9, 0, -9), At(9, 0, -9), At(9, 0, 9), At(-9, 0, 9)});
  }
  // Upright, facing the place from the right; as good as endless to both sides.
  FacetRec& AddWall(GroupRec& group, double x, double height) {
    return scene->AddFacet(group, {At(x, 0, -900), At(x, height, -900), At(x, height, 900), At(x, 0, 900)});
  }
  FacetRec& AddCeiling(GroupRec& group, double height) {
    return scene->AddFacet(
        group, {At(-900, height, -900), At(900, height, -900), At(900, height, 900), At(-900, height, 900)});
  }
  static GroupRec& Shining(GroupRec& group, const Color3& color) {
    group.featureFlags |= kFeatureAddedColor;
    group.material.addedColor = color;
    return group;
  }

  SeenLight Seen(FacetRec& facet, uint32_t recursion = 10) {
    scene->Prepare(recursion);
    EXPECT_FALSE(errors.AbortFlag);
    return SeenAgain(facet);
  }
  SeenLight SeenAgain(FacetRec& facet) {
    gi.lights = {};
    EXPECT_TRUE(GillBuildDirections() && gi.lights.Begin());
    GiSample sample;
    sample.facet = &facet;
    sample.position = At(0, 0, 0);
    sample.normal = {0, 1, 0};
    EXPECT_TRUE(GillEvaluateSample(sample));
    EXPECT_FALSE(GillEvaluateSample(sample));
    EXPECT_EQ(frame.pass.gatherDepth, 0);
    EXPECT_EQ(rayTracer.depth, 0u);
    return SeenBy(sample);
  }

  void ClearScene() {
    scene.reset();
    scene = std::make_unique<RayScene>();
    floor = &scene->AddGroup();
  }

  double scale = 1;
  std::unique_ptr<RayScene> scene = std::make_unique<RayScene>();
  GroupRec* floor = &scene->AddGroup();
};

void ExpectNear(const Color3& color, const Color3& expected, double tolerance) {
  EXPECT_NEAR(color.red, expected.red, tolerance);
  EXPECT_NEAR(color.green, expected.green, tolerance);
  EXPECT_NEAR(color.blue, expected.blue, tolerance);
}

}  // namespace

TEST_F(LightGathering, FindsAllOfTheSurroundingsOnAnOpenFloor) {
  const SeenLight seen = Seen(AddFloor());
  ExpectNear(seen.light.diffuse, {1, 1, 1}, 1e-5);
  EXPECT_GT(seen.direction.y, 0.1);
  EXPECT_LT(seen.direction.y, 0.3);  // from everywhere above
}

// A picture around the scene gives as much as a plain colour, and hangs where mirrors show it.
TEST_F(LightGathering, FindsAPictureOfTheSurroundings) {
  constexpr int32_t kSide = 32;
  ResidentMap map(64, 2 * kSide, kSide);
  MapLayerRec layer;
  layer.kind = MapListEntry::kReflectionMap;
  layer.projection = kSpherical;
  layer.image = map.image;
  layer.offset = {kSide, kSide / 2, 0};
  layer.scale = {kSide / float(M_PI), kSide / float(M_PI), 1};
  layer.filterSize = 0.1f;
  GroupRec stack;
  stack.maps = stack.lastMap = &layer;
  surroundings.illumination = surroundings.reflection = &stack;
  // Black beyond that column.
  const auto paint = [&](int32_t firstBlack) {
    for (int32_t column = 0; column < 2 * kSide; ++column) {
      for (int32_t row = 0; row < kSide; ++row) {
        std::memset(map.Texel(column, row), column < firstBlack ? 255 : 0, 8);
        std::memset(map.Texel(column, row), 255, 2);
      }
    }
  };
  FacetRec& facet = AddFloor();
  GroupRec& ceiling = Shining(scene->AddGroup(), {0.5f, 0.5f, 0.5f});
  AddCeiling(ceiling, 3);
  scene->Prepare();
  for (const auto kind : {GiSettings::painted, GiSettings::image}) {
    SCOPED_TRACE(kind);
    gi.settings.surroundings = kind;
    gi.settings.bounces = 1;
    ceiling.flags |= kGroupVisible | kGroupCastsShadows;
    ExpectNear(SeenAgain(facet).light.diffuse, {0.5f, 0.5f, 0.5f}, 0.001);
    ceiling.flags &= ~(kGroupVisible | kGroupCastsShadows);
    paint(2 * kSide);
    ExpectNear(SeenAgain(facet).light.diffuse, {1, 1, 1}, 0.02);
    paint(kSide);
    const SeenLight half = SeenAgain(facet);
    ExpectNear(half.light.diffuse, {0.5f, 0.5f, 0.5f}, 0.02);
    const Vec3 &from = half.direction, opposite{-from.x, from.y, -from.z};
    EXPECT_GT(GillEnvironmentForRay(kReflectionRay, from).color.red, 0.9f);
    EXPECT_LT(GillEnvironmentForRay(kReflectionRay, opposite).color.red, 0.1f);
  }
  surroundings = Surroundings();
}

// Seen from a place, a wall as high as it is far away takes (1 - cos 45°) / 2 of the sky.
TEST_F(LightGathering, MissesTheSkyBehindAWall) {
  const double open = (1 + std::sqrt(0.5)) / 2;
  struct Case {
    double scale;
    int32_t bounces;
    uint32_t recursion;
  };
  std::vector<SeenLight> answers;
  for (const Case& test :
       {Case{1, 0, 10}, {1, 1, 10}, {1, 2, 0}, {1000, 0, 10}, {1000, 1, 10}, {0.001, 1, 10}}) {
    SCOPED_TRACE(testing::Message() << test.scale << ", " << test.bounces << " bounces");
    scale = test.scale;
    ClearScene();
    AddWall(scene->AddGroup(), 3, 3);
    gi.settings.bounces = test.bounces;
    const SeenLight seen = Seen(AddFloor(), test.recursion);
    ExpectNear(seen.light.diffuse, {float(open), float(open), float(open)}, 0.03 * open);
    EXPECT_LT(seen.direction.x, -0.05);  // away from the wall
    answers.push_back(seen);
    ExpectNear(seen.light.diffuse, answers[0].light.diffuse, 1e-5);
  }
}

TEST_F(LightGathering, FollowsWhatSurfacesMakeOfShadows) {
  for (const int32_t bounces : {0, 1}) {
    SCOPED_TRACE(bounces);
    gi.settings.bounces = bounces;
    ClearScene();
    GroupRec& ceiling = scene->AddGroup();
    AddCeiling(ceiling, 3);
    FacetRec& facet = AddFloor();
    ceiling.featureFlags = 0;  // no light of the scene casts shadows
    ExpectNear(Seen(facet).light.diffuse, {}, 1e-5);
    // It is none of the 32 lights that may leave the group out.
    uint8_t excluded[4] = {255, 255, 255, 255};
    ceiling.excludedLights = excluded;
    ExpectNear(SeenAgain(facet).light.diffuse, {}, 1e-5);
    ceiling.material.attributeFlags = kAttributeNoShadow;
    ExpectNear(SeenAgain(facet).light.diffuse, {1, 1, 1}, 1e-5);
    ceiling.material.attributeFlags = 0;
    floor->material.attributeFlags = kAttributeUnshadowed;
    ExpectNear(SeenAgain(facet).light.diffuse, {1, 1, 1}, 1e-5);
  }
}

// The nearer something is, the more it hides.
TEST_F(LightGathering, SeesPastWhatIsFarAway) {
  struct Case {
    double height;
    float open;
  };
  gi.settings.coneAngle = 2;
  gi.settings.occlusionDistance = 4;
  for (const int32_t bounces : {0, 1}) {
    gi.settings.bounces = bounces;
    for (const Case& test : {Case{0.01, 0}, {1, 0.15625f}, {2, 0.5f}, {4.1, 1}}) {
      SCOPED_TRACE(testing::Message() << test.height << ", " << bounces << " bounces");
      ClearScene();
      AddCeiling(scene->AddGroup(), test.height);
      AddCeiling(scene->AddGroup(), 1.5 * test.height);
      ExpectNear(Seen(AddFloor()).light.diffuse, {test.open, test.open, test.open}, 0.001);
    }
  }
}

TEST_F(LightGathering, BringsTheLightOfSurfaces) {
  gi.settings.bounces = 1;
  AddCeiling(Shining(scene->AddGroup(), {1, 0.5f, 0.25f}), 3);
  ExpectNear(Seen(AddFloor()).light.diffuse, {1, 0.5f, 0.25f}, 1e-4);
}

// A shining floor lights the ceiling, which sends some of it back.
TEST_F(LightGathering, BringsLightOverFurtherSurfacesInTheirColors) {
  GroupRec& ceiling = scene->AddGroup();
  ceiling.featureFlags |= kFeatureDiffuseFactors;
  ceiling.material.diffuseFactors = {0.5f, 0.25f, 0};
  AddCeiling(ceiling, 3);
  Shining(*floor, {1, 1, 1}).featureFlags |= kFeatureDiffuseFactors;
  floor->material.diffuseFactors = {0.5f, 0.5f, 0.5f};
  FacetRec& facet = AddCeiling(*floor, 0);
  const Color3 once{0.5f, 0.25f, 0}, twice{0.5f + 0.125f, 0.25f + 0.03125f, 0};
  const Color3 expected[] = {{}, {}, once, once, twice, twice};
  for (int32_t bounces = 1; bounces <= 5; ++bounces) {
    SCOPED_TRACE(bounces);
    gi.settings.bounces = bounces;
    ExpectNear((bounces == 1 ? Seen(facet) : SeenAgain(facet)).light.diffuse, expected[bounces], 1e-4);
  }
}

TEST_F(LightGathering, IsTintedByGlass) {
  GroupRec& glass = scene->AddGroup();
  glass.flags |= kGroupTransparent;
  glass.material.transparency = {1, 0.25f, 0};
  AddCeiling(glass, 2);
  FacetRec& facet = AddFloor();
  gi.settings.bounces = 1;
  ExpectNear(Seen(facet).light.diffuse, {1, 0.25f, 0}, 1e-4);
  gi.settings.bounces = 0;
  ExpectNear(SeenAgain(facet).light.diffuse, {1, 0.25f, 0}, 1e-4);
}

// A slab of water that takes half of the light.
TEST_F(LightGathering, IsDimmedByVolumes) {
  GroupRec& water = scene->AddGroup();
  water.featureFlags |= kFeatureVolume;
  water.material.absorptionLogarithm = {-std::log(2.f), 0, 0};
  water.material.volumeScale = 2;
  AddCeiling(water, 1);
  AddCeiling(water, 3);
  FacetRec& facet = AddFloor();
  gi.settings.coneAngle = 2;
  for (const int32_t bounces : {0, 1}) {
    SCOPED_TRACE(bounces);
    gi.settings.bounces = bounces;
    ExpectNear((bounces == 0 ? Seen(facet) : SeenAgain(facet)).light.diffuse, {0.5f, 1, 1}, 1e-3);
  }
}

// Its curve answers to the mean of all that the light brings, over whatever surfaces.
TEST_F(LightGathering, KnowsWhatEachLightHasBrought) {
  GroupRec& glass = scene->AddGroup();
  glass.flags |= kGroupTransparent;
  glass.material.initialOpacity = 0.5f;
  AddCeiling(glass, 1);
  AddCeiling(scene->AddGroup(), 3);
  FacetRec& facet = AddFloor();
  LightRec lamp;
  lamp.flags2 = 1 << 6;
  lamp.position = At(1, 0.5, 0);
  lamp.color = {0.5f, 0.25f, 0.125f};
  lights.first = &lamp;
  ShdwBuildLightList();
  gi.settings.isSurrounded = 0;
  gi.settings.bounces = 3;
  const Color3 plain = Seen(facet).light.diffuse;
  EXPECT_GT(plain.blue, 0.02);

  const LightResponseCurve halves{nullptr, 0.8f, 0.4f, 0.9f, 0.9f, {}};
  LightAccumulation accumulation;
  accumulation.curve = &halves;
  indirectLight.first = lamp.accumulation = &accumulation;
  ExpectNear(SeenAgain(facet).light.diffuse, plain * 0.5f, 1e-4);
}

// What stands before one light need not throw a shadow for the next.
TEST_F(LightGathering, KeepsTheShadowsOfLightsApart) {
  GroupRec &ceiling = scene->AddGroup(), &wall = scene->AddGroup();
  AddCeiling(ceiling, 4);
  AddWall(wall, 2, 2);
  ceiling.featureFlags |= kFeatureShadows;
  FacetRec& facet = AddFloor();
  uint8_t excluded[] = {0, 128};  // light 8
  wall.excludedLights = excluded;
  LightRec lamps[2];
  for (LightRec& lamp : lamps) {
    lamp.flags = kLightRayTracedShadows;
    lamp.flags2 = 1 << 6;
    lamp.position = At(4, 1, 0);
    lamp.color = {1, 1, 1};
  }
  lamps[1].number = 8;
  gi.settings.isSurrounded = 0;
  gi.settings.bounces = 1;
  scene->Prepare();
  const auto seenWith = [&](LightRec& first, LightRec* second) {
    lights.first = &first;
    first.next = second;
    ShdwBuildLightList();
    return SeenAgain(facet).light.diffuse;
  };
  const Color3 shaded = seenWith(lamps[0], nullptr), open = seenWith(lamps[1], nullptr);
  EXPECT_GT(shaded.red, 0.01);
  EXPECT_GT(open.red, 1.2f * shaded.red);
  ExpectNear(seenWith(lamps[0], &lamps[1]), shaded + open, 1e-4);
}

// ---- Lights that only shine on such places ----

namespace {

class GlobalLight : public LightGathering {
 protected:
  GlobalLight() {
    frame.globalIllumination = true;
    gi.settings.isSurrounded = 0;
    shape.width = shape.height = 1;
    sampler.shape = &shape;
    area.transform[1][1] = area.transform[2][2] = 0;
    area.transform[1][2] = 1;
    area.transform[2][1] = -1;
    area.transform[3][0] = area.position.x = At(1, 0, 0).x;
    area.transform[3][1] = area.position.y = 4;
    area.transform[3][2] = area.position.z = At(0, 0, 0).z;
    area.direction = {0, 1, 0};
    area.color = {1, 0.5f, 0.25f};
    area.flags = kLightSpot;
    area.innerCosine = 1.5f;
    area.outerCosine = 0;
    area.flags2 = 1 << 6;
    area.flags3 = kLightArea;
    area.sampler = &sampler;
    lamp.number = 1;
    area.next = &lamp;
    lights.first = &area;
    ShdwBuildLightList();
  }

  AreaLightShape shape;
  AreaLightSampler sampler;
  LightRec area, lamp;
};

}  // namespace

TEST_F(GlobalLight, GivesWhatItWouldGiveToTheSample) {
  FacetRec& facet = AddFloor();
  floor->featureFlags |= kFeatureSpecular;
  floor->material.specularIntensity = 1;
  floor->material.specularExponent = 1;
  RfrmPrepareLights();
  SurfacePointRec point;
  ShdwBeginFrame(point);
  ShadingSampleRec& sample = ShdwPrepareHitSample(point, facet, At(0, 0, 0), {0, 1, 0});
  ASSERT_TRUE(LightContribution(sample, area, sample.normal));
  const LightSampleState direct = AnswerOf(sample, area);
  ExpectNear(Seen(facet).light.diffuse, {}, 0);

  area.flags3 |= kLightGlobal;
  RfrmPrepareLights();
  ShdwSeparateGlobalLights();
  EXPECT_EQ(lights.first, &lamp);
  const SeenLight seen = Seen(facet);
  ExpectNear(seen.light.diffuse, direct.color * (direct.factor * direct.cosine), 0.001);
  ExpectNear(seen.light.specular, direct.specular * direct.factor, 0.001);
  EXPECT_NEAR(seen.direction.x, direct.direction.x, 0.01);
}

TEST_F(GlobalLight, ShinesOnWhatGatheringRaysHit) {
  AddWall(scene->AddGroup(), -2, 3);
  FacetRec& facet = AddFloor();
  gi.settings.bounces = 1;
  RfrmPrepareLights();
  const Color3 overWall = Seen(facet).light.diffuse;
  EXPECT_GT(overWall.blue, 0.001);
  area.flags3 |= kLightGlobal;
  area.flags |= kLightNoDiffuse;
  RfrmPrepareLights();
  ShdwSeparateGlobalLights();
  ExpectNear(Seen(facet).light.diffuse, {}, 0);
  area.flags &= ~kLightNoDiffuse;
  gi.settings.bounces = 0;
  const Color3 direct = SeenAgain(facet).light.diffuse;
  gi.settings.bounces = 1;
  ExpectNear(SeenAgain(facet).light.diffuse, direct + overWall, 1e-4);
}
