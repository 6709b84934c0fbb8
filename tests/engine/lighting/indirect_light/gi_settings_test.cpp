#include "engine/lighting/indirect_light/gi_settings.h"

#include "engine/frame/frame_settings.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_record.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

class GlobalIllumination : public FrameTest {
 protected:
  struct Settings {
    uint32_t enabled = 1, directions = 100, surroundings = 0, mode = 1, bounces = 0;
  };
  static StoredBytes Block(const Settings& settings) {
    StoredBytes block;
    block.Raw("cgil").Put(settings.enabled, settings.directions).Repeat(8, 0);
    block.Put(settings.surroundings, 0, settings.mode).Repeat(7, 0);
    return block.Put(settings.bounces).Repeat(3, 0).Repeat(3, 0);
  }

  // Whether the frame is to be lit.
  bool ReadSettings(const StoredBytes& block) {
    ResetErrorState();
    frame.globalIllumination = false;
    Open(StoredBytes(block).Put(42));
    GillReadSettings();
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(BfioReadLong(control.file), 42);
    return frame.globalIllumination;
  }
};

TEST_F(GlobalIllumination, LightsAFrameOnlyWhereItIsAskedTo) {
  const StoredBytes bounces = Block({.bounces = 1});
  EXPECT_FALSE(ReadSettings(bounces));  // no rays are traced
  RfrmSetRenderParams({.quality = 3});
  EXPECT_FALSE(ReadSettings({}));
  EXPECT_TRUE(ReadSettings(bounces));
  EXPECT_TRUE(ReadSettings(Block({.surroundings = 1})));
  EXPECT_FALSE(ReadSettings(Block({})));
  EXPECT_FALSE(ReadSettings(Block({.enabled = 0, .bounces = 1})));
  EXPECT_FALSE(ReadSettings(Block({.directions = 0, .bounces = 1})));
  EXPECT_FALSE(ReadSettings(Block({.surroundings = 1, .mode = 0})));  // maps that are not there

  LightRec light;
  light.flags3 = kLightGlobal;
  lights.first = &light;
  EXPECT_TRUE(ReadSettings(Block({.directions = 0})));
}

// Of what is no map and no shader only the ids are there.
TEST_F(GlobalIllumination, LeavesRoomForSurroundings) {
  StoredBytes block = Block({.enabled = 0});
  block.bytes.resize(block.bytes.size() - 12);
  EXPECT_FALSE(ReadSettings(block.Put(1, 0, 1).Raw("oddo").Put(0, 0)));
}
