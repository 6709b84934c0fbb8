#include "engine/raytracing/ray_tracer.h"

#include <gtest/gtest.h>

#include "tests/support/ray_scene.h"

namespace engine {

TEST(RayContexts, AreLentLastInFirstOut) {
  test_support::RayScene scene;
  EXPECT_EQ(RaytPushContextClamped(), nullptr);  // no rays yet
  scene.AddFacet(scene.AddGroup(), {{-1, -1, 5}, {1, -1, 5}, {0, 1, 5}});
  scene.Prepare(1);
  ASSERT_FALSE(errors.AbortFlag);
  EXPECT_EQ(RaytCurrentRayKind(), RayCode::none);
  RayContextRec* first = RaytPushContextClamped();
  first->kind = kReflectionRay;
  EXPECT_TRUE(MayTrace());
  EXPECT_EQ(RaytPushContext(), nullptr);
  EXPECT_EQ(RaytPushContextClamped(), &RaytShadowContext());
  EXPECT_FALSE(MayTrace());
  RaytPopContext();
  EXPECT_EQ(RaytCurrentRayKind(), RayCode::mirrored);
  RaytPopContext();
  EXPECT_EQ(RaytCurrentRayKind(), RayCode::none);
}

}  // namespace engine
