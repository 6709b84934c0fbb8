#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/irradiance.h"
#include "engine/lighting/area_lights/mesh_light_build.h"
#include "tests/engine/lighting/photons/photon_scene.h"

namespace engine {
namespace {

constexpr double kDistance = 10, kPi = std::numbers::pi;

struct Emission {
  const char* name;
  void (*setUp)(LightRec& light, LightPhotonSettings& settings);
  double solidAngle;    // that the photons fill
  double backward = 0;  // light behind it, in shares of that before it
};

void MakeBall(LightRec& light) {
  light.radius = 0.3f;
  light.sampleGrid = 10;
  light.sampler = EngineNew<AreaLightSampler>();
}

void MakeRectangle(LightRec& light, float exponent, bool isTwoSided) {
  light.flags3 = kLightArea;
  light.sampler = EngineNew<AreaLightSampler>();
  auto& shape = *(light.sampler->shape = EngineNew<AreaLightShape>());
  shape.width = shape.height = 0.5f;
  shape.exponentX = shape.exponentY = exponent;
  shape.isTwoSided = isTwoSided;
}

const double kFlat = 2 * kPi * (1 - std::cos(88 * kPi / 180));  // what leaves a surface
const Emission kEmissions[] = {
    {"point", [](LightRec&, LightPhotonSettings&) {}, 4 * kPi, 1},
    {"parallel", [](LightRec& light, auto&) { light.flags = kLightParallel; }, 2 * kPi},
    {"spot", [](LightRec& light, auto&) { light.flags = kLightSpot; }, 2 * kPi * 0.2},
    {"window",
     [](LightRec&, LightPhotonSettings& settings) {
       settings.flags |= kPhotonsThroughWindow;
       settings.window = {40, 6, 3};
     },
     PhotonWindow{40, 6, 3}.SolidAngle()},
    {"ball", [](LightRec& light, auto&) { MakeBall(light); }, 4 * kPi, 1},
    {"ball with a cone",
     [](LightRec& light, auto&) {
       MakeBall(light);
       light.flags = kLightSpot;
     },
     2 * kPi * 0.2},
    {"rectangle", [](LightRec& light, auto&) { MakeRectangle(light, 0, false); }, kFlat},
    {"narrowing rectangle", [](LightRec& light, auto&) { MakeRectangle(light, 2, false); }, kFlat},
    {"rectangle with two sides", [](LightRec& light, auto&) { MakeRectangle(light, 0, true); }, 4 * kPi, 1},
};

}  // namespace

class PhotonEmission : public PhotonScene {
 protected:
  PhotonEmission() {
    placement = TurnedPlacement();
    settings.count = 1'000'000;
    settings.mostBounces = 0;
  }

  void ExpectShare(const FacetRec& facet, double expected) {
    const Color3 power = PowerOn(facet);
    EXPECT_NEAR(power.red, 1.6 * expected, 1.6 * 0.03 * expected);
    EXPECT_NEAR(power.blue, 0.4 * expected, 0.4 * 0.03 * expected);
  }

  const double seen = RectangleSolidAngleOnAxis(2, 2, kDistance);
};

TEST_F(PhotonEmission, SendsAsMuchLightAsTheSurfaceSeesOfEachLight) {
  GroupRec& group = scene.AddGroup();
  const FacetRec &before = AddSquare(group, kDistance), &behind = AddSquare(group, -kDistance);
  const LightRec plainLight = light;
  const LightPhotonSettings plainSettings = settings;
  for (const Emission& emission : kEmissions) {
    SCOPED_TRACE(emission.name);
    light = plainLight;
    settings = plainSettings;
    emission.setUp(light, settings);
    Place();
    ASSERT_TRUE(!light.sampler || light.sampler->Build(light));
    Emit();
    ExpectShare(before, seen / emission.solidAngle);
    ExpectShare(behind, emission.backward * seen / emission.solidAngle);
  }
}

// Joined triangles number their corners anew, and still have to find their normals.
TEST_F(PhotonEmission, SendsLightFromThePolygonsOfAGroup) {
  const FacetRec &before = AddSquare(scene.AddGroup(), kDistance), &behind = AddSquare(scene.AddGroup(), -1);
  GroupRec& lamp = scene.AddGroup(true);
  VertexRec* corners[4];
  for (int i = 0; i < 4; ++i) {
    corners[i] = scene.AddVertex(lamp, InScene({i == 1 || i == 2 ? 0.2 : -0.2, i < 2 ? -0.2 : 0.2, 0}));
    const Point towards = Difference(InScene({0, 0, 1}), InScene({}));
    Vec3FromPoint(corners[i]->At<Vec3>(lamp.normalPlace), towards);
  }
  MakeRectangle(light, 0, false);
  light.flags3 |= kLightMesh;
  MeshLightFacet facet, other;
  ASSERT_TRUE(facet.FromPolygon(scene.AddFacet(lamp, {corners[2], corners[0], corners[1]}), false));
  ASSERT_TRUE(other.FromPolygon(scene.AddFacet(lamp, {corners[0], corners[2], corners[3]}), false));
  facet.MergeTriangle(other, 0, 0);
  facet.color = light.color;
  ASSERT_TRUE(light.sampler->facets.Append(facet));
  light.sampler->emittingArea = facet.area;

  Emit();
  ExpectShare(before, seen / kFlat);
  EXPECT_EQ(PowerOn(behind).red, 0);
}

TEST_F(PhotonEmission, EndsForLightsThatHaveNothingToSend) {
  AddBox(scene.AddGroup(), 5);
  settings.count = 1000;
  const LightRec plainLight = light;
  const LightPhotonSettings plainSettings = settings;
  using Change = void (*)(LightRec & light, LightPhotonSettings & settings);
  for (const Change change : std::initializer_list<Change>{
           [](auto&light, auto&) { light.color = {}, light.intensity = 0; },
           [](auto&, auto&settings) { settings.count = 0; },
           [](auto&, auto&settings) { settings.referenceDistance = 0; },
           [](auto&, auto&settings) { settings.flags |= kPhotonsThroughWindow; },
           [](auto&light, auto&) { light.sampler = EngineNew<AreaLightSampler>(); },
           [](auto&light, auto&) { light.sampler = EngineNew<AreaLightSampler>(), light.flags = kLightSpot; },
           [](auto&light, auto&) { MakeRectangle(light, 0, false); },
           [](auto&light, auto&) { MakeRectangle(light, 0, false), light.flags3 |= kLightMesh; }}) {
    light = plainLight;
    settings = plainSettings;
    change(light, settings);
    Emit();
    EXPECT_EQ(photonMap.photons.count, 0);
  }
}

}  // namespace engine
