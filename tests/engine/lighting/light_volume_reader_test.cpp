#include "engine/lighting/light_volume_reader.h"

#include <cmath>
#include <numbers>

#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/scene/light_record.h"
#include "tests/engine/frame/scene_fixture.h"
#include "tests/support/shadow_buffer_file.h"

using namespace engine;
using namespace scene_writer;

namespace {

class LightVolumes : public SceneTest {
 protected:
  LightVolumes() {
    scene.settings.quality = kRayTraced;
    light.kind = Light::point;
  }

  const LightRec& Loaded() {
    scene.lights = {light};
    scene.ambient = {51, 0, 0};
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_FLOAT_EQ(frame.environment.ambient.red, 0.2f);  // what follows is read from its place
    return *lights.first;
  }
  const LightVolumeRec& LoadedVolume(const VisibleLight& volume) {
    light.volume = volume;
    return *Loaded().volume;
  }

  Light light;
};

TEST_F(LightVolumes, AreReadWithAllTheirParts) {
  folder.Write("depths", test_support::ShadowBufferFile().Content());
  light.shadowBuffer = ShadowBuffer{.file = "depths"};
  light.volumeAdds = true;
  light.glow = VisibleLight{.outerRadius = 9, .fullLength = 4, .shadowSteps = 7, .noise = Noise{.size = 4}};
  const LightVolumeRec& volume = LoadedVolume({.innerRadius = 3,
                                               .outerRadius = 2,
                                               .innerColor = {255, 0, 0},
                                               .outerColor = {0, 0, 255},
                                               .intensity = 0.5f,
                                               .shadowSteps = 20,
                                               .shadowExponent = 2});
  EXPECT_EQ(volume.flags, kVolumeMixesRgb | kVolumeAdds | kVolumeShadows | kVolumeShadowPower);
  EXPECT_EQ(volume.outerRadius, 3);
  EXPECT_EQ(volume.innerRadius, 2);
  EXPECT_EQ(volume.innerColor.red, 1);
  EXPECT_EQ(volume.outerColor.blue, 1);
  EXPECT_EQ(volume.intensity, 0.5f);
  EXPECT_EQ(volume.shadowSteps, 20u);
  EXPECT_EQ(volume.shadowExponent, 2);

  const LightVolumeRec& glow = *lights.first->glow;
  EXPECT_EQ(glow.flags, kVolumeMixesRgb | kVolumeLengthLimit | kVolumeShadows | kVolumeNoise);
  EXPECT_EQ(glow.outerRadius, 9);
  EXPECT_EQ(glow.inverseLengthLimit, 0.25f);
  EXPECT_EQ(glow.squaredLengthLimit, 16);
  EXPECT_EQ(glow.noise.matrix[1][1], 0.25);
  EXPECT_EQ(glow.noise.octaves, 3);
}

TEST_F(LightVolumes, TellTheirKindBySigns) {
  constexpr uint32_t kSharp = kVolumePower | kVolumePowerAbove1;
  struct Case {
    VisibleLight::Kind kind;
    float exponent;
    uint32_t flags;
    float storedExponent;
  };
  for (const Case& test :
       {Case{VisibleLight::inAir, 1, 0, 1}, Case{VisibleLight::inAir, 3, kSharp, 3},
        Case{VisibleLight::inAir, 0.25f, kVolumePower, 4},
        Case{VisibleLight::inAirToSurface, 3, kVolumeEndsAtSurface | kSharp, 3},
        Case{VisibleLight::onSurfaces, 1, kVolumeSpill, 1}, Case{VisibleLight::ring, 3, kVolumeRing, 1}}) {
    const LightVolumeRec& volume = LoadedVolume({.kind = test.kind, .exponent = test.exponent});
    EXPECT_EQ(volume.flags, kVolumeMixesRgb | test.flags) << test.kind << ", " << test.exponent;
    EXPECT_EQ(volume.exponent, test.storedExponent);
    EXPECT_EQ(volume.intensity, 1);
  }
}

TEST_F(LightVolumes, DropWhatTheyCannotUse) {
  EXPECT_EQ(LoadedVolume({.shadowSteps = 20}).flags, kVolumeMixesRgb);  // no buffer
  EXPECT_EQ(LoadedVolume({.noise = Noise{.contrast = 0}}).flags, kVolumeMixesRgb);
  light.shadowBuffer = ShadowBuffer{.file = "depths"};
  scene.settings.quality |= kNoShadows;
  EXPECT_EQ(LoadedVolume({.shadowSteps = 20}).flags, kVolumeMixesRgb);
}

TEST_F(LightVolumes, MixHuesTheShortWay) {
  struct Case {
    Color inner, outer;
    float innerHue, outerHue;
  };
  constexpr Color kRose{255, 0, 128}, kOrange{255, 128, 0}, kBlue{0, 0, 255};
  for (const Case& test :
       {Case{kRose, kOrange, 5.5f, 6.5f}, Case{kOrange, kRose, 6.5f, 5.5f}, Case{kRose, kBlue, 5.5f, 4},
        Case{{9, 9, 9}, kBlue, 4, 4}, Case{kBlue, {9, 9, 9}, 4, 4}}) {
    const LightVolumeRec& volume =
        LoadedVolume({.innerColor = test.inner, .outerColor = test.outer, .mixesHues = true});
    EXPECT_EQ(volume.flags, 0u);
    EXPECT_NEAR(volume.innerHsv.hue, test.innerHue, 0.01);
    EXPECT_NEAR(volume.outerHsv.hue, test.outerHue, 0.01);
  }
}

TEST_F(LightVolumes, ShowInConesNarrowerThanHalfOfTheSpace) {
  light.placement = Facing({0, 0, 4}, {0, 3, 8});
  light.cone = Light::Cone{2, 2};
  EXPECT_NEAR(Loaded().outerCosine, std::cos(2), 1e-6);  // light may reach behind its origin
  light.volume = VisibleLight{};
  EXPECT_NEAR(Loaded().outerCosine, std::cos(89.95 / 180 * std::numbers::pi), 1e-6);

  light.cone->outer = 0.5f;
  const LightRec& narrow = Loaded();
  const auto form = [&](double y, double z) {
    const Matrix3f& m = narrow.coneQuadric;
    return m[1][1] * y * y + 2 * m[1][2] * y * z + m[2][2] * z * z;
  };
  const double axis = std::atan2(3, 4);
  for (const double side : {-0.5, 0.5}) {
    EXPECT_NEAR(form(std::sin(axis + side), std::cos(axis + side)), 0, 1e-6);
    EXPECT_GT(form(std::sin(axis + 0.9 * side), std::cos(axis + 0.9 * side)), 0.01);
  }
}

}  // namespace
