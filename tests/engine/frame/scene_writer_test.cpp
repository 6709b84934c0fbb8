#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"
#include "tests/engine/frame/scene_fixture.h"
#include "tests/support/shadow_buffer_file.h"

using namespace engine;
using namespace scene_writer;

// What callers write down must reach the engine as they mean it.
class SceneWriter : public SceneTest {
 protected:
  SceneWriter() { scene.settings.quality = kRayTraced | kTransparency; }

  const GroupRec& Loaded(const Surface& surface, uint32_t info = kPlainGroup) {
    scene.groups = {{.geometry = "scene.geo",
                     .box = {{-1, -1, 1}, {1, 1, 20}},
                     .formOffset = AddTriangle(2),
                     .info = info,
                     .surface = surface}};
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(AllRead());
    return *groups.first;
  }
};

TEST_F(SceneWriter, TellsHowASurfaceTreatsRays) {
  const GroupRec& plain = Loaded({});
  constexpr uint32_t kRays = kFeatureReflectsRays2 | kFeatureRefractsRays | kFeatureVolume;
  EXPECT_EQ(plain.featureFlags & kRays, 0u);
  EXPECT_EQ(plain.material.flags, 0u);

  const GroupRec& glass = Loaded({.glazed = true,
                                  .tracesReflections = true,
                                  .tracesRefractions = true,
                                  .refractionIndex = 1.5f,
                                  .fresnel = true,
                                  .absorptionThickness = 7});
  EXPECT_EQ(glass.featureFlags & kRays, kFeatureReflectsRays2 | kFeatureRefractsRays);
  EXPECT_EQ(glass.material.refractionIndex, 1.5f);
  EXPECT_EQ(glass.material.absorptionThickness, 7);
  EXPECT_EQ(glass.material.flags, kMaterialFresnelReflection | kMaterialFresnelTransmission |
                                      kMaterialPremultiplied | kMaterialRestTransparency |
                                      kMaterialOpacityApplied);

  const GroupRec& tinted = Loaded({.transparency = {255, 0, 0}, .glazed = true});
  EXPECT_EQ(tinted.material.flags, kMaterialPremultiplied);

  const GroupRec& smoke = Loaded({.body = VolumeBody{{128, 255, 0}, 3}});
  EXPECT_EQ(smoke.featureFlags & kRays, kFeatureVolume);
  EXPECT_EQ(smoke.material.volumeScale, 3);
  EXPECT_EQ(smoke.material.volumeTransmission, 1);
  EXPECT_NEAR(smoke.material.absorptionLogarithm.red, -0.69, 0.01);
}

TEST_F(SceneWriter, TellsWhichRaysAndShadowsMeetAGroup) {
  const auto seenBy = [](const GroupRec& group) { return group.flags & 15; };
  EXPECT_EQ(seenBy(Loaded({})), 15u);
  EXPECT_EQ(seenBy(Loaded({}, kPlainGroup | kHiddenFromLights)), 15 - kGroupCastsShadows);
  EXPECT_EQ(seenBy(Loaded({}, kPlainGroup | kHiddenInMirrors)), 15 - kGroupReflected);
  EXPECT_EQ(seenBy(Loaded({}, kPlainGroup | kHiddenInGlass)), 15 - kGroupRefracted);
  EXPECT_EQ(seenBy(Loaded({}, kPlainGroup | kHiddenFromCamera)), 15 - kGroupVisible);

  scene.lights = {{.rayShadows = RayShadows{}}};
  constexpr uint32_t kShadows = kFeatureCastsShadows | kFeatureShadows;
  EXPECT_EQ(Loaded({}).featureFlags & kShadows, kShadows);
  EXPECT_EQ(Loaded({.castsShadows = false}).featureFlags & kShadows, kFeatureShadows);
  EXPECT_EQ(Loaded({.takesShadows = false}).featureFlags & kShadows, kFeatureCastsShadows);
}

TEST_F(SceneWriter, TellsHowALightUsesItsShadowBuffer) {
  folder.Write("depths", test_support::ShadowBufferFile().Content());
  scene.lights = {{.shadowBuffer = ShadowBuffer{.file = "depths",
                                                .strength = 0.5f,
                                                .color = {255, 0, 51},
                                                .bias = 2,
                                                .softness = 6,
                                                .blur = 4,
                                                .minimumBlur = 5,
                                                .fewestSamples = 7,
                                                .mostSamples = 50}}};
  Load();
  EXPECT_EQ(Error(), "");
  const ShadowSettingsRec& shadow = *lights.first->shadow;
  EXPECT_EQ(shadow.shadowed.red, 0);
  EXPECT_EQ(shadow.shadowed.green, 0.5f);
  EXPECT_FLOAT_EQ(shadow.shadowed.blue, 0.4f);
  EXPECT_FLOAT_EQ(shadow.bias * float(shadow.buffer->projection.scale), 3 * 2);
  EXPECT_EQ(shadow.softness, 3);  // times the bias
  EXPECT_EQ(shadow.footprintScale, 4);
  EXPECT_EQ(shadow.minimumFootprint, 5);
  EXPECT_EQ(shadow.fewestSamples, 7u);
  EXPECT_EQ(shadow.mostSamples, 50u);
}

TEST_F(SceneWriter, TellsWhatTheCloudsInALightAreLike) {
  scene.lights = {{.kind = Light::point,
                   .volume = VisibleLight{.noise = Noise{.size = 8,
                                                         .contrast = 2,
                                                         .roughness = 0.25f,
                                                         .coverage = 0.75f,
                                                         .power = -3,
                                                         .least = 0.125f,
                                                         .layers = 5,
                                                         .samplesPerUnit = 6,
                                                         .mostSamples = 99}}}};
  Load();
  EXPECT_EQ(Error(), "");
  const NoiseTextureRec& noise = lights.first->volume->noise;
  EXPECT_EQ(noise.matrix[0][0], 0.125);
  EXPECT_EQ(noise.amplitude, 2);
  EXPECT_EQ(noise.gain, 0.25f);
  EXPECT_EQ(noise.threshold, 0.25f);
  EXPECT_EQ(noise.exponent, 3);
  EXPECT_EQ(noise.blend, 0.125f);
  EXPECT_EQ(noise.flags & ~1u, kNoiseSegments | kNoiseBlends | kNoiseCurve | kNoiseCurveFromBlack);
  EXPECT_EQ(noise.octaves, 5);
  EXPECT_EQ(noise.samplesPerUnit, 6);
  EXPECT_EQ(noise.maximumSamples, 99);
}
