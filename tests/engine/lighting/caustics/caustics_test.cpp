#include "engine/lighting/caustics/caustics.h"

#include <gtest/gtest.h>

#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"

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
