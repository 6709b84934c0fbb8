#include "engine/raytracing/inside_lists.h"

#include <gtest/gtest.h>

#include <deque>

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"

namespace engine {

TEST(InsideLists, ForgetTheOldestOfTooManyObjects) {
  std::deque<GroupRec> groups(100);
  ShadingSampleRec sample;
  RaytInitInsideLists(sample);
  for (GroupRec& group : groups) {
    sample.group = &group;
    group.material.refractionIndex = 1 + float(&group - &groups[0]);
    EXPECT_FALSE(RaytPrepareInsideLists(sample));
    RaytCopyInsideList(sample.insideList, sample.crossedList);
  }
  EXPECT_EQ(sample.insideList.count, 99u);
  EXPECT_EQ(sample.insideList.media[0].refractiveIndex, 1.0003f);
  EXPECT_EQ(sample.insideList.media[1].group, &groups[1]);
  sample.group = &groups[2];
  EXPECT_TRUE(RaytPrepareInsideLists(sample));
  EXPECT_EQ(sample.crossedList.count, 98u);
  EXPECT_EQ(sample.crossedList.media[2].group, &groups[3]);
  EXPECT_EQ(sample.crossedList.media[98].group, &groups[99]);
}

}  // namespace engine
