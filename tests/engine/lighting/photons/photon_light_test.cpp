#include "engine/lighting/photons/photon_light.h"

#include <gtest/gtest.h>

#include "engine/lighting/light_contribution.h"
#include "tests/engine/lighting/photons/landed_photons.h"
#include "tests/engine/shading/lit_surface.h"

namespace engine {
namespace {

// The surface lies one unit before the eye; the photons come from there, and from the side.
class PhotonLight : public testing::Test, protected LandedPhotons {
 protected:
  PhotonLight() : light(surface.AddLight(0, 0, 1)) {
    surface.sample.baseNormal = surface.sample.normal;
    settings = &AddLamp(light);
    settings->referenceDistance = 1;
    settings->radius[0] = settings->radius[1] = settings->radius[2] = 0.1f;
    photonMap.isBuilt = true;
  }

  void ShineFrom(const Vec3& direction) {
    photonMap.photons.count = 0;
    const double density = settings->count / (4 * std::numbers::pi);
    for (int i = 0; i < int(density); ++i) {
      Land(light, {float(Share() - 0.5), float(Share() - 0.5), 1}, direction, {0, 0, -1});
    }
    PhmpBalanceKdTree();
  }

  float Brightness() {
    surface.sample.hasPhotonLight = false;
    surface.sample.photonLight = surface.sample.ambientLight = {};
    AddPhotonLight(surface.sample);
    EXPECT_EQ(surface.sample.photonLight.red, surface.sample.ambientLight.red);
    return surface.sample.ambientLight.red;
  }

  LitSurface surface;
  LightRec& light;
  LightPhotonSettings* settings;
};

TEST_F(PhotonLight, TakesThePlaceOfDirectLight) {
  ShineFrom({0, 0, 1});
  light.intensity = 0.5f;  // of which photons know nothing
  EXPECT_NEAR(surface.Brightness(), 0.5, 0.02);
  EXPECT_NEAR(surface.Brightness(), 0.5, 0.02);  // once for a sample
  settings->flags = kPhotonsInView;
  surface.sample.ambientLight = {};
  EXPECT_EQ(surface.Brightness(), 1);
}

TEST_F(PhotonLight, ShowsWhereItsSettingsSay) {
  ShineFrom({0, 0, 1});
  ShadingSampleRec parent;
  struct Case {
    uint32_t flags;
    bool inView, inRays, whileGathering = true;
  };
  for (const Case& test :
       {Case{0, false, false}, {kPhotonsInRays, false, true}, {kPhotonsInView, true, true}}) {
    for (const bool bakes : {false, true}) {
      settings->flags = bakes ? kPhotonsBake | kPhotonsAreDirect : kPhotonsAreDirect | test.flags;
      photonMap.bakedFlags = bakes ? test.flags : 0;
      const auto expect = [&](bool shows) {
        EXPECT_EQ(Brightness() > 0, shows && !bakes) << test.flags;
        EXPECT_EQ(PhmpLightContribution(surface.sample, light), shows) << test.flags << bakes;
      };
      expect(test.inView);
      surface.sample.parent = &parent;
      expect(test.inRays);
      surface.sample.parent = nullptr;
      frame.pass.gatherDepth = 1;
      expect(test.whileGathering);
      frame.pass.gatherDepth = 0;
    }
  }
  settings->flags = kPhotonsInView;  // without those that come straight from the light
  EXPECT_FALSE(PhmpLightContribution(surface.sample, light));
  light.flags3 = kLightOwnsGroups;
  EXPECT_TRUE(PhmpLightContribution(surface.sample, light));
  photonMap.isBuilt = false;
  EXPECT_FALSE(PhmpLightContribution(surface.sample, light));
  EXPECT_EQ(Brightness(), 0);
}

TEST_F(PhotonLight, SparesGroupsThatExcludeTheLight) {
  ShineFrom({0, 0, 1});
  uint8_t excluded[] = {0x80};
  surface.group.excludedLights = excluded;
  EXPECT_EQ(Brightness(), 0);
  excluded[0] = 0x40;
  EXPECT_GT(Brightness(), 0.9f);
  light.flags2 = 0;  // never active
  EXPECT_EQ(Brightness(), 0);
}

// As light from that direction on the turned surface.
TEST_F(PhotonLight, FollowsBumps) {
  ShineFrom({0.6f, 0, 0.8f});
  const float plain = Brightness();
  for (const auto& [normal, cosine] : {std::pair{Vec3{-0.6f, 0, -0.8f}, 1.0f},
                                       {Vec3{0.6f, 0, -0.8f}, 0.28f},
                                       {Vec3{0.8f, 0, -0.6f}, 0.0f},
                                       {Vec3{0.96f, 0, -0.28f}, 0.0f}}) {
    surface.sample.normal = normal;
    EXPECT_NEAR(Brightness() / plain, cosine / 0.8f, 0.02);
  }
}

TEST_F(PhotonLight, ShinesThroughTranslucentSurfaces) {
  ShineFrom({0, 0, -1});
  EXPECT_EQ(Brightness(), 0);
  surface.material.translucency = {0.5f, 0.5f, 0.5f};
  EXPECT_NEAR(Brightness(), 0.5, 0.02);
  surface.sample.normal = {0.6f, 0, -0.8f};
  EXPECT_NEAR(Brightness(), 0.4, 0.02);
}

}  // namespace
}  // namespace engine
