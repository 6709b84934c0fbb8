#include <gtest/gtest.h>

#include "engine/maps/map_records.h"
#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/plugins/protocol/shader_protocol.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

using namespace engine;
using plugin_protocol::ShadedPoint;
using plugin_protocol::ShadedSurface;

// Shader plug-ins read the engine's own records in place, through structs that name the same fields again.
TEST(SharedRecords, LieWhereShaderPluginsLookForThem) {
#define EXPECT_SAME_PLACE(field)                                                   \
  EXPECT_EQ(offsetof(ShadingSampleRec, field) - offsetof(ShadingSampleRec, point), \
            offsetof(ShadedPoint, field));                                         \
  EXPECT_EQ(sizeof(ShadingSampleRec::field), sizeof(ShadedPoint::field))
  EXPECT_SAME_PLACE(leftPoint);
  EXPECT_SAME_PLACE(upPoint);
  EXPECT_SAME_PLACE(surfacePoint);
  EXPECT_SAME_PLACE(bumpLeftPoint);
  EXPECT_SAME_PLACE(bumpUpPoint);
  EXPECT_SAME_PLACE(footprintX);
  EXPECT_SAME_PLACE(footprintY);
  EXPECT_SAME_PLACE(eyeDistance);
  EXPECT_SAME_PLACE(eye);
  EXPECT_SAME_PLACE(normal);
  EXPECT_SAME_PLACE(baseNormal);
  EXPECT_SAME_PLACE(leftNormal);
  EXPECT_SAME_PLACE(upNormal);
  EXPECT_SAME_PLACE(facetNormal);
  EXPECT_SAME_PLACE(ambientMinimum);
  EXPECT_SAME_PLACE(ambientLight);
  EXPECT_SAME_PLACE(alpha);
  EXPECT_SAME_PLACE(color);
  EXPECT_SAME_PLACE(transmission);
  EXPECT_SAME_PLACE(reflection);
  EXPECT_SAME_PLACE(reflectionFootprint);
  EXPECT_SAME_PLACE(opacity);
  EXPECT_SAME_PLACE(sampleX);
  EXPECT_SAME_PLACE(sampleRow);
#undef EXPECT_SAME_PLACE
  EXPECT_EQ(offsetof(MaterialRec, specular), offsetof(ShadedSurface, specular));
  EXPECT_EQ(offsetof(MaterialRec, edgeTransparency), offsetof(ShadedSurface, edgeTransparency));
}

// The masks of render layers take a group's name from there.
TEST(SharedRecords, KeepTheNameOfAGroupInPlace) {
  EXPECT_EQ(offsetof(GroupSettingsRec, info) + offsetof(GroupInfoRec, name), 48u);
}
