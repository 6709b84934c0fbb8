#include "engine/lighting/surroundings.h"
#include "engine/frame/frame_settings.h"
#include "engine/scene/light_record.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

// Blocks of features that are still missing: a frame that gets nothing from them renders.
class Surroundings : public FrameTest {
 protected:
  struct GlobalIllumination {
    uint32_t enabled = 1, directions = 100, surroundings = 0, mode = 1, bounces = 0;
  };
  static StoredBytes Block(const GlobalIllumination& settings) {
    StoredBytes block;
    block.Raw("cgil").Put(settings.enabled, settings.directions).Repeat(8, 0);
    block.Put(settings.surroundings, 0, settings.mode).Repeat(7, 0);
    return block.Put(settings.bounces).Repeat(3, 0).Repeat(3, 0);
  }

  std::string ReadGlobalIllumination(const StoredBytes& block) {
    ResetErrorState();
    Open(StoredBytes(block).Put(42));
    GillReadSettings();
    EXPECT_TRUE(errors.AbortFlag || BfioReadLong(control.file) == 42);
    return Error();
  }
};

TEST_F(Surroundings, LightAFrameOnlyWhereTheyAreAskedTo) {
  const std::string missing = "This version of Pellix cannot simulate global illumination yet.";
  const StoredBytes bounces = Block({.bounces = 1});
  EXPECT_EQ(ReadGlobalIllumination(bounces), "");  // no rays are traced
  RfrmSetRenderParams({.quality = 3});
  EXPECT_EQ(ReadGlobalIllumination({}), "");
  EXPECT_EQ(ReadGlobalIllumination(bounces), missing);
  EXPECT_EQ(ReadGlobalIllumination(Block({.surroundings = 1})), missing);
  EXPECT_EQ(ReadGlobalIllumination(Block({})), "");
  EXPECT_EQ(ReadGlobalIllumination(Block({.enabled = 0, .bounces = 1})), "");
  EXPECT_EQ(ReadGlobalIllumination(Block({.directions = 0, .bounces = 1})), "");
  EXPECT_EQ(ReadGlobalIllumination(Block({.surroundings = 1, .mode = 0})), "");  // maps that are not there

  LightRec light;
  light.flags3 = kLightGlobal;
  lights.first = &light;
  EXPECT_EQ(ReadGlobalIllumination(Block({.directions = 0})), missing);
}

TEST_F(Surroundings, AreReadAsASkyWhenTheSettingsSaySo) {
  const auto read = [&](uint32_t quality, uint32_t layers) {
    RfrmSetRenderParams({.quality = quality});
    Open(StoredBytes().Put(4, 0, layers));
    SkyReadChunk();
    return Error();
  };
  constexpr uint32_t kSky = 1 << 6;
  EXPECT_EQ(read(0, 1), "");
  EXPECT_EQ(BfioTell(control.file), 0);
  EXPECT_EQ(read(kSky, 0), "");
  EXPECT_TRUE(AllRead());
  EXPECT_EQ(read(kSky, 1), "This version of Pellix cannot draw skies yet.");
}
