#include "engine/lighting/caustics/caustics.h"

#include <gtest/gtest.h>

#include "engine/lighting/caustics/caustic_map.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/ray_scene.h"

using namespace engine;

TEST(Caustics, NeedALightASourceAndAReceiverOfOneKind) {
  LightRec light;
  GroupRec glass, floor;
  glass.next = &floor;
  lights.first = &light;
  groups.first = &glass;
  for (GroupRec* group : {&glass, &floor}) {
    group->material.refractionCaustic.receiver = group->material.reflectionCaustic.receiver = 0;
  }
  light.causticStrength = 1;
  EXPECT_FALSE(CausticsNeeded());
  glass.material.refractionCaustic.source = 1;
  floor.material.reflectionCaustic.receiver = 1;
  EXPECT_FALSE(CausticsNeeded());
  floor.material.refractionCaustic.receiver = 1;
  EXPECT_TRUE(CausticsNeeded());
  light.causticStrength = 0;
  EXPECT_FALSE(CausticsNeeded());
  lights = {};
  groups = {};
}

// Parallel light comes down at that angle to a pane in the plane y = 0, which covers 400 of its rays or less.
// Screens stand far away on both sides of it.
class CausticPane : public testing::Test {
 protected:
  CausticPane() {
    pane.material.opacity = 0;
    pane.material.initialOpacity = 0;
    pane.flags |= kGroupTransparent;
    pane.material.refractionCaustic.source = 1;
    pane.material.refractionIndex = 1.5f;
    pane.material.reflectivity = {1, 0.5f, 0};
    test_support::RayScene::AddFacet(pane, {{-1, 0, -1}, {1, 0, -1}, {1, 0, 1}, {-1, 0, 1}});
    for (const auto& [screen, y] : {std::pair{&above, 50}, {&below, -50}}) {
      test_support::RayScene::AddFacet(
          *screen,
          {{-999, double(y), -999}, {999, double(y), -999}, {999, double(y), 999}, {-999, double(y), 999}});
    }
    light.flags = kLightParallel;
    light.flags2 = 1 << 6;  // in all passes
    light.causticStrength = 100;
    light.color = {1, 1, 1};
    lights.first = lights.firstOfAll = &light;
  }

  void ShineAt(double degrees) {
    const double sine = std::sin(degrees * M_PI / 180), cosine = std::cos(degrees * M_PI / 180);
    Matrix4d& m = light.transform;
    m = {};
    m[0][0] = cosine, m[0][1] = sine, m[0][2] = 0;
    m[1][0] = 0, m[1][1] = 0, m[1][2] = 1;
    m[2][0] = sine, m[2][1] = -cosine, m[2][2] = 0;
    light.position = {-10 * sine, 10 * cosine, 0};
    test_support::RayScene::Prepare();
    ASSERT_FALSE(errors.AbortFlag);
  }

  // For each unit of the pane as the light sees it.
  Color3 LightOn(const GroupRec& screen, double degrees) const {
    Color3 sum;
    if (!screen.causticMaps) return sum;
    for (const CausticPhoton& photon : screen.causticMaps->map->photons) {
      if ((photon.place.y > 0) == (&screen == &above)) sum += photon.light;
    }
    return sum * float(1 / (4 * std::cos(degrees * M_PI / 180) * light.causticStrength));
  }

  test_support::RayScene scene;
  GroupRec &pane = scene.AddGroup(), &above = scene.AddGroup(), &below = scene.AddGroup();
  LightRec light;
};

// Fresnel's share of the mirrored light, 0.3879, counts as 0.3879 s(0.68) with a smooth step s.
TEST_F(CausticPane, DividesTheLightIfItsMaterialSaysSo) {
  pane.material.flags = kMaterialCausticFresnel;
  ShineAt(80);
  EXPECT_NEAR(LightOn(below, 80).red, 0.706, 0.05);
  EXPECT_NEAR(LightOn(above, 80).red, 0.294, 0.02);
}

TEST_F(CausticPane, LosesMirroredLightOtherwise) {
  ShineAt(80);
  EXPECT_NEAR(LightOn(below, 80).red, 0.706, 0.05);
  EXPECT_EQ(LightOn(above, 80).red, 0);
}

TEST_F(CausticPane, TintsWhatItMirrors) {
  pane.material.refractionCaustic.source = 0;
  pane.material.reflectionCaustic.source = 1;
  pane.material.causticTint = {0.5f, 1, 1};
  pane.material.flags = kMaterialCausticTint;
  ShineAt(0);
  EXPECT_NEAR(LightOn(above, 0).red, 0.5, 0.02);
  EXPECT_NEAR(LightOn(above, 0).green, 0.5, 0.02);
  EXPECT_EQ(below.causticMaps, nullptr);
}

TEST_F(CausticPane, StandsBehindWhatTheLightShinesOn) {
  GroupRec& cover = scene.AddGroup();
  test_support::RayScene::AddFacet(cover, {{-2, 5, -2}, {2, 5, -2}, {2, 5, 2}, {-2, 5, 2}});
  uint8_t excluded = 0;
  cover.excludedLights = &excluded;
  ShineAt(0);
  EXPECT_EQ(below.causticMaps, nullptr);
  RaytReset();
  excluded = 128;
  ShineAt(0);
  EXPECT_NEAR(LightOn(below, 0).red, 1, 0.02);
}

// The mean sum is 44.15, and a few places have up to 1 % more.
TEST_F(CausticPane, SendsAsMuchLightAsItsMapExpects) {
  ShineAt(0);
  ASSERT_TRUE(below.causticMaps);
  const CausticMap& map = *below.causticMaps->map;
  EXPECT_NEAR(map.evenSum, 44.42, 0.05);
  EXPECT_NEAR(CausticMapLookup(map, {0, -50, 0}).red, 1, 0.02);
  EXPECT_EQ(CausticMapLookup(map, {0, -49, 0}).red, 0);
  EXPECT_EQ(CausticMapLookup(map, {3, -50, 0}).red, 0);

  ShadingSampleRec sample;
  sample.surfacePoint = {0, -50, 0};
  sample.group = &below;
  below.material.refractionCaustic.receiver = 0.5f;
  Color3 color{0, 1, 0};
  AddCausticLight(sample, {0.5f, 1, 1}, color);
  EXPECT_NEAR(color.red, 0.25, 0.01);
  EXPECT_NEAR(color.green, 1.5, 0.01);
  uint8_t excluded = 128;
  below.excludedLights = &excluded;
  color = {};
  AddCausticLight(sample, {1, 1, 1}, color);
  EXPECT_EQ(color.red, 0);
}

TEST_F(CausticPane, ShapesItsLight) {
  light.color = {0.5f, 0.5f, 0.5f};
  pane.material.refractionCaustic = {.source = 3, .spread = 0, .exponent = 2, .receiver = 0};
  ShineAt(0);
  ASSERT_TRUE(below.causticMaps);
  EXPECT_NEAR(below.causticMaps->map->radius, 0.1, 1e-9);  // no smaller than the way between two rays
  RaytReset();
  below.causticMaps = nullptr;
  pane.material.refractionCaustic.spread = 2;
  ShineAt(0);
  ASSERT_TRUE(below.causticMaps);
  EXPECT_NEAR(CausticMapLookup(*below.causticMaps->map, {0, -50, 0}).red, 3 * 0.25, 0.2);
}

// However they lie to each other, and to the place that asks. They are sorted with less memory than they
// take.
TEST(CausticMap, FindsAllPhotonsWithinItsRadius) {
  test_support::RayScene scene;
  const BellCurve bell;
  GroupRec group;
  CausticMap map;
  map.bell = &bell;
  map.radius = 0.5;
  RandomSteps random{7};
  const auto somewhere = [&](double size) -> Point {
    return {size * random.Offset(), size * random.Offset(), size * random.Offset()};
  };
  for (int i = 0; i < 3000; ++i) CausticDeposit(map, somewhere(i % 3 ? 1 : 6), {1, 1, 1}, group);
  CausticDeposit(map, {1e9, 0, 0}, {1, 1, 1}, group);
  HeapReserve(int64_t(HeapFreeBudget()) - 60'000);
  CausticIndexMap(map);
  ASSERT_FALSE(errors.AbortFlag);
  for (int i = 0; i < 2000; ++i) {
    const Point place = somewhere(i % 2 ? 2 : 7);
    double sum = 0;
    for (const CausticPhoton& photon : map.photons) {
      sum += bell.At(std::pow(PointDistance(PointFromVec3(photon.place), place) / map.radius, 2));
    }
    ASSERT_NEAR(map.SumAround(place).red, sum, 1e-3 * (1 + sum));
    ASSERT_TRUE(sum == 0 || map.reach.Holds(place));
  }
}

// Its rays are measured by their distance at the group's place, which may be the lamp's own.
TEST_F(CausticPane, MayBelongToItsLamp) {
  light.flags = 0;
  pane.transform[3][1] = 10;
  ShineAt(0);
  EXPECT_NEAR(LightOn(below, 0).red, 1, 0.05);
}

// The light falls on whatever is there, shown or not.
TEST_F(CausticPane, ThrowsLightWhenItIsHiddenOrSeenFromOneSide) {
  pane.flags &= ~uint32_t(kGroupVisible | kGroupCastsShadows);
  for (const SeenSides sides : {SeenSides::both, SeenSides::facing, SeenSides::averted}) {
    pane.seenSides = sides;
    ShineAt(0);
    EXPECT_NEAR(LightOn(below, 0).red, 1, 0.02) << int(sides);
    RaytReset();
    below.causticMaps = nullptr;
  }
}

// Without a distance of its own, the lamp takes that to the group's place, or to its surface.
TEST_F(CausticPane, IsAsBrightHoweverItIsDivided) {
  constexpr double kHalf = 20;
  uint8_t excluded = 128;
  double y = 0;  // each pane lies below the last one, which the lamp leaves out
  light.flags = 0;
  pane.excludedLights = &excluded;
  for (const double height : {0.0, 10.0}) {  // of the group's place; that of the lamp is 10
    float light[2] = {};
    for (const int side : {1, 8}) {
      GroupRec& wide = scene.AddGroup();
      wide.material = pane.material;
      wide.flags = pane.flags;
      wide.transform[3][1] = height;
      const double size = 2 * kHalf / side;
      y -= 0.01;
      for (int i = 0; i < side * side; ++i) {
        const double x = i % side * size - kHalf, z = i / side * size - kHalf;
        test_support::RayScene::AddFacet(
            wide, {{x, y, z}, {x + size, y, z}, {x + size, y, z + size}, {x, y, z + size}});
      }
      ShineAt(0);
      light[side > 1] = LightOn(below, 0).red;
      RaytReset();
      below.causticMaps = nullptr;
      wide.excludedLights = &excluded;
    }
    EXPECT_GT(light[0], 50);
    EXPECT_NEAR(light[1], light[0], 0.02 * light[0]) << height;
  }
}

// Only light that lands takes memory. Most rays towards two far parts of a group would pass between them.
TEST_F(CausticPane, MayHavePartsFarApart) {
  test_support::RayScene::AddFacet(pane, {{299, 0, 299}, {301, 0, 299}, {301, 0, 301}, {299, 0, 301}});
  for (const uint32_t flags : {uint32_t(kLightParallel), 0u}) {
    light.flags = flags;
    light.causticDistance = 10;
    HeapReserve(int64_t(HeapFreeBudget()) - (int64_t{48} << 20));
    ShineAt(0);
    EXPECT_NEAR(LightOn(below, 0).red, flags ? 2 : 1, 0.05);
    HeapReserve(-int64_t(HeapReserved()));
    RaytReset();
    below.causticMaps = nullptr;
  }
}

// Its size along the light tells nothing about the rays that it needs.
TEST_F(CausticPane, MayHoldALongPole) {
  constexpr double kEnd = 1e21;
  test_support::RayScene::AddFacet(pane, {{0, 0, 0}, {0, 0, 0.01}, {0, -kEnd, 0.01}, {0, -kEnd, 0}});
  ShineAt(0);
  EXPECT_NEAR(LightOn(below, 0).red, 1, 0.05);
}

// Most of these rays pass beside all there is. The host has its turn all the same.
TEST(Caustics, EndWhereTheirRaysAreTooManyToCount) {
  static InterfaceRec record;
  record.callbackDue = 1;
  record.progressCallback = [] { record.abort = 1; };
  test_support::RayScene scene;
  GroupRec& pane = scene.AddGroup();
  pane.material.refractionCaustic.source = 1;
  scene.AddFacet(pane, {{-1, 0, -1}, {1, 0, -1}, {1, 0, 1}, {-1, 0, 1}});
  scene.Prepare();
  LightRec light;
  light.color = {1, 1, 1};
  lights.first = &light;
  for (const uint32_t flags : {uint32_t(kLightParallel), 0u}) {
    for (const float strength : {1e10f, 1e15f, 1e24f, 1e36f}) {
      SCOPED_TRACE(testing::Message() << flags << ", " << strength);
      light.flags = flags;
      light.causticStrength = strength;
      light.position = {0, flags ? 10 : 1e9, 0};  // so far that the pane hardly takes an angle
      record.abort = 0;
      SetHost(&record);
      BuildCaustics();
      SetHost(nullptr);
      EXPECT_TRUE(errors.AbortFlag);
      ResetErrorState();
    }
  }
}
