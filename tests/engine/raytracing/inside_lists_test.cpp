#include "engine/raytracing/inside_lists.h"

#include <gtest/gtest.h>

#include <deque>

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"

namespace engine {

TEST(InsideLists, ForgetTheOldestOfTooManyObjects) {
  std::deque<GroupRec> objects(100);
  ShadingSampleRec sample;
  RaytInitInsideLists(sample);
  for (GroupRec& group : objects) {
    sample.group = &group;
    group.material.refractionIndex = 1 + float(&group - &objects[0]);
    EXPECT_FALSE(RaytPrepareInsideLists(sample));
    RaytCopyInsideList(sample.insideList, sample.crossedList);
  }
  EXPECT_EQ(sample.insideList.count, 99u);
  EXPECT_EQ(sample.insideList.media[0].refractiveIndex, 1.0003f);
  EXPECT_EQ(sample.insideList.media[1].group, &objects[1]);
  sample.group = &objects[2];
  EXPECT_TRUE(RaytPrepareInsideLists(sample));
  EXPECT_EQ(sample.crossedList.count, 98u);
  EXPECT_EQ(sample.crossedList.media[2].group, &objects[3]);
  EXPECT_EQ(sample.crossedList.media[98].group, &objects[99]);
}

}  // namespace engine
