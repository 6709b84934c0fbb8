#include "engine/lighting/shadow_settings_reader.h"

#include <cstring>
#include <limits>

#include "engine/frame/frame_settings.h"
#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "examples/scene_writer/shared_parts.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

namespace {

struct StoredShadow {
  uint32_t file = 0;
  float strength = 1, red = 0, green = 0, blue = 0;
  float bias = 0, softness = 0, footprintScale = 2, minimumFootprint = 3;
  int32_t mostSamples = 20, fewestSamples = 10;
};

class ShadowSettings : public FrameTest {
 protected:
  ShadowSettings() { RfrmSetRenderParams({.quality = 2}); }

  // The light's settings; null when it has none.
  const ShadowSettingsRec* Read(const StoredShadow& shadow, uint32_t flags = 0, uint32_t flags2 = 0) {
    Open(StoredBytes()
             .Put(shadow.file, shadow.strength, shadow.red, shadow.green, shadow.blue, shadow.bias)
             .Put(shadow.softness, shadow.footprintScale, shadow.minimumFootprint, shadow.mostSamples)
             .Put(shadow.fewestSamples));
    scene_writer::SharedParts files;
    files.Reference("shadow");
    const std::string table = files.ReferenceTable();
    control.file->referenceTable = static_cast<uint8_t*>(EngineAlloc(table.size()));
    std::memcpy(control.file->referenceTable, table.data(), table.size());

    light = LightRec();
    light.flags = kLightShadowBuffer | flags;
    light.flags2 = flags2;
    ReadShadowSettings(light);
    EXPECT_TRUE(AllRead());
    EXPECT_EQ((light.flags & kLightShadowBuffer) != 0, light.shadow != nullptr);
    return light.shadow;
  }

  LightRec light;
};

TEST_F(ShadowSettings, KeepWhatTheyAreGivenWithinItsLimits) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const struct {
    StoredShadow stored;
    float bias, softness, footprintScale, minimumFootprint;
    uint32_t mostSamples, fewestSamples;
  } cases[] = {
      {{.bias = 0.5f, .softness = 4}, 0.5f, 4, 2, 3, 20, 10},
      {{.bias = -0.5f, .softness = -4, .footprintScale = 0}, 0.5f, 4, 0, 3, 20, 10},
      {{.footprintScale = -1, .minimumFootprint = 1}, 0, 0, 1, 1.01f, 20, 10},
      {{.bias = kInfinity, .softness = -kInfinity}, 0, 0, 2, 3, 20, 10},
      {{.mostSamples = 5, .fewestSamples = 9}, 0, 0, 2, 3, 9, 9},
      {{.mostSamples = INT32_MIN, .fewestSamples = 0}, 0, 0, 2, 3, 64, 1},
      {{.mostSamples = 0, .fewestSamples = 1000}, 0, 0, 2, 3, 64, 64},
  };
  for (const auto& expected : cases) {
    SCOPED_TRACE(&expected - cases);
    const ShadowSettingsRec* settings = Read(expected.stored);
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->bias, expected.bias);
    EXPECT_EQ(settings->softness, expected.softness);
    EXPECT_EQ(settings->footprintScale, expected.footprintScale);
    EXPECT_EQ(settings->minimumFootprint, expected.minimumFootprint);
    EXPECT_EQ(settings->mostSamples, expected.mostSamples);
    EXPECT_EQ(settings->fewestSamples, expected.fewestSamples);
    EXPECT_EQ(AnioGetFileName(settings->file).View(), "shadow");
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(ShadowSettings, LeaveTheShadowsColorInTheLight) {
  EXPECT_FALSE(Read({})->isColored);
  const ShadowSettingsRec* settings = Read({.strength = 0.5f, .red = 1, .green = 0.5f, .blue = -3});
  EXPECT_TRUE(settings->isColored);
  EXPECT_EQ(settings->passing.red, 1);
  EXPECT_EQ(settings->passing.green, 0.75f);
  EXPECT_EQ(settings->passing.blue, 0);
  EXPECT_EQ(settings->shadowed.red, 0);
  EXPECT_EQ(settings->shadowed.green, 0.25f);
  EXPECT_EQ(settings->shadowed.blue, 1);
}

TEST_F(ShadowSettings, LightWhatLiesOutsideTheBufferOnlyWithoutACone) {
  EXPECT_TRUE(Read({})->outsideIsLit);
  EXPECT_TRUE(Read({}, kLightSpot | kLightParallel)->outsideIsLit);
  EXPECT_FALSE(Read({}, kLightSpot)->outsideIsLit);
  EXPECT_FALSE(Read({.mostSamples = -20})->outsideIsLit);
}

TEST_F(ShadowSettings, AreDroppedWhereNothingCastsShadows) {
  EXPECT_FALSE(Read({}, 0, kLightAmbient));
  RfrmSetRenderParams({.quality = 2 | 1 << 4});
  EXPECT_FALSE(Read({.file = 99}));
  EXPECT_EQ(Error(), "");
  RfrmSetRenderParams({.quality = 2});
  Read({.file = 99});
  EXPECT_EQ(Error(), "ANIO 26");
}

}  // namespace
