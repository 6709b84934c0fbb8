#include "engine/lighting/photons/photon_tracing.h"

#include "engine/lighting/falloff_curve.h"
#include "tests/engine/lighting/photons/photon_scene.h"
#include "tests/support/mapped_sample.h"

namespace engine {

// As exactly as photons store it.
static void ExpectPower(const Photon& photon, const Color3& expected) {
  const Color3 power = UnpackPower(photon.power);
  EXPECT_NEAR(power.red, expected.red, 0.005);
  EXPECT_NEAR(power.green, expected.green, 0.005);
  EXPECT_NEAR(power.blue, expected.blue, 0.005);
}

class PhotonWays : public PhotonScene {
 protected:
  PhotonWays() { settings.mostBounces = 0; }

  // One photon of white light from the origin, and where it has landed.
  const Photon& Trace(const Point& direction, uint32_t seed = 1) {
    Place();
    if (!rayTracer.contexts) scene.Prepare();
    photonMap.lights.count = photonMap.photons.count = 0;
    settings.light = &light;
    photonMap.lights.Append(settings);
    Point towards = Difference(InScene(direction), InScene({}));
    PhotonTracing(0).PhmpTracePhoton(seed, light.position, PointSetLength(towards, 1), {1, 1, 1}, nullptr);
    static const Photon none{.place = {NAN, NAN, NAN}};
    return photonMap.photons.count ? photonMap.photons[photonMap.photons.count - 1] : none;
  }
  float TotalPower() const {
    float sum = 0;
    for (const Photon& photon : photonMap.photons) sum += UnpackPower(photon.power).red;
    return sum / 1.6f / float(settings.count);
  }
  static void MakeClear(GroupRec& group, const Color3& color = {1, 1, 1}) {
    group.flags |= kGroupTransparent;
    group.material.transparency = color;
  }
  static void MakeGlass(GroupRec& group, float index) {
    MakeClear(group);
    group.featureFlags |= kFeatureRefractsRays;
    group.material.refractionIndex = index;
  }
};

// Light that a closed box of one colour keeps sending back and forth is a geometric series.
TEST_F(PhotonWays, FillAClosedBoxWithLight) {
  placement = TurnedPlacement();
  GroupRec& box = scene.AddGroup();
  AddBox(box, 2);
  settings.count = 100'000;
  settings.mostBounces = 3;
  const auto expectPower = [&](const char* name, float survival, float color, double expected) {
    settings.survival = box.photonReflectance = survival;
    box.featureFlags |= kFeatureDiffuseFactors;
    box.material.diffuseFactors = {color, color, color};
    Emit();
    EXPECT_NEAR(TotalPower(), expected, 0.02 * expected) << name;
  };
  expectPower("white", 1, 1, 4);
  EXPECT_NEAR(photonMap.photons.count, 400'000, 20);  // some leave through an edge
  expectPower("grey", 1, 0.5f, 1.875);
  expectPower("taking half of the photons", 0.5f, 1, 1.875);
  expectPower("black", 1, 0, 0);
  settings.flags &= ~kPhotonsAreDirect;
  expectPower("without direct light", 1, 1, 3);
  for (const Photon& photon : photonMap.photons) EXPECT_FALSE(photon.path & Photon::kIsDirect);
  settings.flags |= kPhotonsAskSurface;
  expectPower("as the surface says", 0.5f, 1, 0.875);
}

// Each meeting with the wall either mirrors a photon or scatters it, and takes nothing of it.
TEST_F(PhotonWays, KeepTheirPowerBetweenMirrors) {
  GroupRec& box = scene.AddGroup();
  AddBox(box, 2);
  box.material.reflectivity = {1, 1, 1};
  settings.mostBounces = 9;
  Emit();
  EXPECT_NEAR(TotalPower(), 10 * 0.5, 0.1);
}

TEST_F(PhotonWays, TakeTheColorsOfSurfacesAlong) {
  GroupRec& wall = scene.AddGroup();
  wall.featureFlags |= kFeatureDiffuseFactors;
  wall.material.diffuseFactors = {1, 0.5f, 0.25f};
  AddBox(wall, 2);
  settings.mostBounces = 1;
  ExpectPower(Trace({0, 0, 1}), {1, 0.5f, 0.25f});
  photonMap.saturation = 0;
  ExpectPower(Trace({0, 0, 1}), {1, 1, 1});
  photonMap.saturation = 1;

  wall.material.diffuseFactors = {};
  wall.material.reflectivity = {0.5f, 1, 1};
  settings.mostBounces = 0;
  EXPECT_TRUE(std::isnan(Trace({0, 0, 1}).place.x));
}

TEST_F(PhotonWays, TakeTheColorsOfMaps) {
  GroupRec& wall = scene.AddGroup();
  AddBox(wall, 2);
  MappedSample picture(4, 4, [](int, int) { return AlphaColor{1, {1, 0.5f, 0.25f}}; });
  picture.layer.image.wrapX = picture.layer.image.wrapY = MapWrap::repeat;
  wall.maps = &picture.layer;
  wall.mapFlags = kMapsObjectSpace | kMapsTexture;
  settings.mostBounces = 1;
  ExpectPower(Trace({0, 0, 1}), {1, 0.5f, 0.25f});
  wall.maps = nullptr;
}

TEST_F(PhotonWays, PassClearSurfacesStraightOn) {
  placement = TurnedPlacement();
  AddSquare(scene.AddGroup(), 9, 9);
  GroupRec& pane = scene.AddGroup();
  MakeClear(pane);
  AddSquare(pane, 3, 9);
  const Photon& photon = Trace({0.1, 0.2, 1});
  const Point expected = InScene({0.9, 1.8, 9});
  EXPECT_LT(PointDistance(PointFromVec3(photon.place), expected), 1e-5);
  EXPECT_TRUE(photon.path & Photon::kIsDirect);
  ExpectPower(photon, {1, 1, 1});
}

TEST_F(PhotonWays, TakeTheColorOfAGelOnce) {
  AddSquare(scene.AddGroup(), 9, 9);
  GroupRec& pane = scene.AddGroup();
  MakeClear(pane);
  AddSquare(pane, 3, 9);
  MappedSample picture(4, 4, [](int, int) { return AlphaColor{1, {1, 0.5f, 0.25f}}; });
  picture.layer.image.wrapX = picture.layer.image.wrapY = MapWrap::repeat;
  picture.layer.kind = MapListEntry::kReflectionMap;
  picture.group.maps = picture.group.lastMap = &picture.layer;
  light.gel = &picture.group;
  ExpectPower(Trace({0.1, 0.2, 1}), {1, 0.5f, 0.25f});
}

// Light from a point thins out by the inverse square alone.
TEST_F(PhotonWays, FollowTheFalloffOfTheLight) {
  AddSquare(scene.AddGroup(), 2, 9);
  FalloffRec falloff;
  falloff.distance = 8;
  falloff.centerValue = 3;
  FalloffBuildTable(falloff);
  light.falloff = &falloff;
  const auto expected = float(FalloffCurve(falloff, 2) * (2 * 2) / (8 * 8));
  ExpectPower(Trace({0, 0, 1}), {expected, expected, expected});
}

// Snell's law: a thick pane shifts light sideways.
TEST_F(PhotonWays, BendInGlass) {
  AddSquare(scene.AddGroup(), 9, 99);
  GroupRec& pane = scene.AddGroup();
  MakeGlass(pane, 1.5f);
  AddSquare(pane, 2, 50);
  AddSquare(pane, 5, 50);
  const double sine = 0.6 / 1.5, inside = sine / std::sqrt(1 - sine * sine);
  const Photon& photon = Trace({0.6, 0, 0.8});
  EXPECT_NEAR(photon.place.x, 6 * 0.75 + 3 * inside, 1e-4);
  EXPECT_NEAR(photon.place.z, 9, 1e-5);
}

TEST_F(PhotonWays, AreMirrored) {
  AddSquare(scene.AddGroup(), -4, 99);
  GroupRec& mirror = scene.AddGroup();
  mirror.featureFlags |= kFeatureDiffuseFactors;
  mirror.material.diffuseFactors = {};
  mirror.material.reflectivity = {1, 0.5f, 0.25f};
  AddSquare(mirror, 2, 50);
  settings.mostBounces = 1;
  const Photon& photon = Trace({0.6, 0, 0.8});
  EXPECT_NEAR(photon.place.x, 8 * 0.75, 1e-5);
  EXPECT_FALSE(photon.path & Photon::kIsDirect);
  ExpectPower(photon, {1, 0.5f, 0.25f});
}

// A wall inside scatters light so that total reflection keeps some of it there.
TEST_F(PhotonWays, EndInABlockOfGlass) {
  AddBox(scene.AddGroup(), 20);
  GroupRec& block = scene.AddGroup();
  MakeGlass(block, 1.5f);
  AddBox(block, 4);
  AddSquare(scene.AddGroup(), 0, 0.05);
  placement[3][2] = -10;
  settings.count = 10'000;
  settings.mostBounces = 1;
  light.flags = kLightSpot;
  light.outerCosine = light.innerCosine = 0.99999f;
  Emit();
  EXPECT_GT(photonMap.photons.count, 10'000);
}

TEST_F(PhotonWays, LieLessDenselyCloseToTheLight) {
  AddBox(scene.AddGroup(), 1);
  settings.count = 100'000;
  settings.referenceDistance = 20;
  Emit();
  EXPECT_LT(photonMap.photons.count, 60'000);
  EXPECT_NEAR(TotalPower(), 1, 0.01);
}

}  // namespace engine
