#include "engine/lighting/photons/photon_estimates.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/runtime/error_state.h"
#include "tests/engine/lighting/photons/landed_photons.h"

namespace engine {
namespace {

class PhotonEstimates : public testing::Test, protected LandedPhotons {
 protected:
  float BrightnessAt(const Vec3& place, const Vec3& normal = {0, 0, -1}) {
    return PhmpEstimateAt(0, place, normal, PhotonSides::front).front.red;
  }

  LightRec light;
};

// Each kind of light has full strength at its reference distance.
TEST_F(PhotonEstimates, AreOneAtTheReferenceDistanceAndFollowTheInverseSquare) {
  AreaLightShape shape{.width = 6, .height = 4};
  AreaLightSampler sampler;
  sampler.shape = &shape;
  sampler.emittingArea = 24;
  struct Case {
    const char* name;
    std::function<void(LightPhotonSettings&)> prepare;
    std::function<Start()> send;
    double farStrength = 0.25;  // at twice the distance
  };
  const PhotonWindow window{.angle = 40, .width = 6, .height = 4};
  const Case cases[] = {
      {"point", [](auto&) {},
       [&] {
         return Start{{}, Direction(-1)};
       }},
      {"cone",
       [&](auto& settings) {
         settings.flags |= kPhotonsThroughWindow;  // which cones do without
         light.flags = kLightSpot;
         light.outerCosine = 0.9f;
       },
       [&] {
         return Start{{}, Direction(0.9)};
       }},
      {"half space", [&](auto&) { light.flags = kLightParallel; },
       [&] {
         return Start{{}, Direction(0)};
       }},
      {"window",
       [&](auto& settings) {
         settings.flags |= kPhotonsThroughWindow;
         settings.window = window;
       },
       [&] {
         for (;;) {
           const Vec3 way = Direction(window.OuterCosine());
           const double scale = window.Distance() / way.z;
           if (std::fabs(way.x * scale) < 3 && std::fabs(way.y * scale) < 2) return Start{{}, way};
         }
       }},
      {"rectangle", [&](auto&) { light.sampler = &sampler; },
       [&] {
         return Start{{float(6 * Share() - 3), float(4 * Share() - 2), 0}, Direction(0)};
       },
       0.264},  // by the solid angles
  };
  for (const Case& test : cases) {
    for (const double distance : {10, 20}) {
      photonMap = {};
      light = {};
      test.prepare(AddLamp(light));
      Shine(light, distance, test.send);
      PhmpBalanceKdTree();
      double sum = 0;
      for (const float x : {-1.f, 0.f, 1.f}) {
        for (const float y : {-1.f, 0.f, 1.f}) sum += BrightnessAt({x / 2, y / 2, float(distance)});
      }
      const double expected = distance == 10 ? 1 : test.farStrength;
      EXPECT_NEAR(sum / 9 / expected, 1, 0.05) << test.name << " " << distance;
    }
  }
}

// Found in any other way, they give the same sum; where too many lie around the place, the nearest ones do.
TEST_F(PhotonEstimates, UseAllPhotonsAround) {
  LightRec other;
  AddLamp(light);
  AddLamp(other);
  for (int i = 0; i < 50'000; ++i) {
    const double crowd = 0.1 + 2 * Share();
    const Vec3 place{float(crowd * (Share() - 0.5)), float(crowd * (Share() - 0.5)), float(0.2 * Share())};
    Land(i % 3 ? light : other, place, {0, 0, 1}, {0, 0, -1}, i % 2 ? uint32_t(Photon::kIsDirect) : 0);
  }
  const float power = UnpackPower(photonMap.photons[0].power).red;
  const std::vector<Photon> photons(photonMap.photons.begin(), photonMap.photons.end());
  std::vector<Vec3> places;
  for (const Photon& photon : photonMap.photons) {
    if ((photon.path & Photon::kLight) == 0) places.push_back(photon.place);
  }
  for (const int32_t count : {1'000, 20'000, 400'000, 4'000'000}) {
    LightPhotonSettings& settings = photonMap.lights[0];
    settings.count = count;
    std::ranges::fill(settings.radius, 0.5f);
    photonMap.photons = {};
    for (const Photon& photon : photons) photonMap.photons.Append(photon);
    PhmpBalanceKdTree();
    const double expectedCount = count / (4 * std::numbers::pi * 100) * std::numbers::pi * 0.25;
    const double most = std::max(expectedCount, std::min(16 * expectedCount, 320.0));
    const size_t room = size_t(std::max(2 * std::floor(most) - 1, 14.0));
    for (int i = 0; i < 30; ++i) {
      const Vec3 at{float(1.5 * (Share() - 0.5)), float(1.5 * (Share() - 0.5)), 0.1f};
      std::vector<double> near;
      for (const Vec3& place : places) {
        const double x = place.x - at.x, y = place.y - at.y, z = place.z - at.z;
        if (const double square = x * x + y * y + z * z; square < 0.25) near.push_back(square);
      }
      std::ranges::sort(near);
      double reach = 0.25;
      if (near.size() > room) {
        near.resize(room);
        reach = (near[room - 1] + near[room - 2]) / 2;
      }
      double sum = 0;
      for (const double square : near) sum += std::max(2 * (1 - square / reach), 0.0);
      const double expected = power * sum / (expectedCount * reach / 0.25);
      ASSERT_NEAR(BrightnessAt(at) / expected, 1, 1e-3) << count << " " << near.size();
    }
  }
}

TEST_F(PhotonEstimates, ComeFromPhotonsOfOtherSurfacesToo) {
  AddLamp(light);
  Shine(light, 10, [&] { return Start{{}, Direction(-1)}; });
  PhmpBalanceKdTree();
  const float turned = BrightnessAt({0, 0, 10}, {std::sqrt(0.75f), 0, -0.5f});
  // With half of the light for each photon, a narrower part of them tells.
  EXPECT_NEAR(turned, 0.5, 0.05);
  EXPECT_EQ(BrightnessAt({0, 0, 10}, {0, 0, 1}), 0);
  const auto [front, back] = PhmpEstimateAt(0, {0, 0, 10}, {0, 0, 1}, PhotonSides::both);
  EXPECT_EQ(front.red, 0);
  EXPECT_NEAR(back.red, 1, 0.1);
}

// The search needs no second copy of them.
TEST_F(PhotonEstimates, TakeLittleMoreThanTheirRecords) {
  constexpr int kCount = 1'000'000;
  InitHeaps(kCount * sizeof(Photon) * 8 / 5);  // an array has half as much room again when it has grown
  AddLamp(light);
  for (int i = 0; i < kCount; ++i) {
    Land(light, {float(Share() - 0.5), float(Share() - 0.5), 10}, {0, 0, 1}, {0, 0, -1});
  }
  PhmpBalanceKdTree();
  EXPECT_FALSE(errors.AbortFlag);
  EXPECT_EQ(photonSearch.photons.count, kCount);
  EXPECT_GT(BrightnessAt({0, 0, 10}), 0);
  EXPECT_LT(HeapGetStats().requestedBytes, kCount * (sizeof(Photon) + 1));
}

TEST_F(PhotonEstimates, AreDarkWithoutUsefulPhotons) {
  constexpr float kNone = std::numeric_limits<float>::quiet_NaN();
  AddLamp(light);
  const auto shineAt = [&](const Vec3& place) { Land(light, place, {0, 0, 1}, {0, 0, -1}); };
  PhmpBalanceKdTree();
  EXPECT_EQ(BrightnessAt({}), 0);
  shineAt({});
  shineAt({kNone, 0, 0});
  PhmpBalanceKdTree();
  EXPECT_EQ(photonSearch.photons.count, 1);
  EXPECT_EQ(BrightnessAt({}), 0);  // one alone tells nothing
  for (const float distance : {10.0f, 0.0f}) {
    photonMap.lights[0].referenceDistance = distance;
    for (int i = 0; i < 10'000; ++i) shineAt({});
    PhmpBalanceKdTree();
    EXPECT_TRUE(std::isfinite(BrightnessAt({})));
  }
  EXPECT_EQ(BrightnessAt({}), 0);
  PhmpBalanceKdTree();
  EXPECT_EQ(BrightnessAt({}), 0);
}

}  // namespace
}  // namespace engine
