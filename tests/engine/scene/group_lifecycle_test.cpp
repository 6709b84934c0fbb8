#include "engine/scene/group_lifecycle.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/record_stores.h"
#include "engine/scene/scene_services.h"

namespace engine {
namespace {

class GroupLifecycle : public testing::Test {
 protected:
  GroupLifecycle() {
    ResetErrorState();
    InitHeaps(1 << 24);
    BuildByteFractionTable();
    groups = {};
    frame.settings.renderingLevel = 3;
    frame.settings.raster.sampleRect = {-50, -50, 50, 50, 100, 100};
    frame.camera.projection.scale = 50;
  }
  ~GroupLifecycle() override {
    ResetFacetTable();
    FreeAllHeaps();
    ResetErrorState();
    groups = {};
    frame = {};
    run = {};
    sceneServices = {};
  }

  // A triangle before the camera.
  static void AddTriangle(GroupRec* group) {
    GrprFinishGroup(group, false);
    FacetRec facet;
    facet.vertex[0] = RrtnAddVertex(group, 0, 0, 5);
    facet.vertex[1] = RrtnAddVertex(group, 1, 0, 5);
    facet.vertex[2] = RrtnAddVertex(group, 0, 1, 5);
    RrtnAddFacet(group, facet, 3, QuadSplit::none);
  }

  static GroupRec* NewTriangle(uint32_t flags) {
    GroupRec* group = GrprNewGroup(-1, nullptr, false);
    group->flags |= flags;
    AddTriangle(group);
    return group;
  }

  template <class Block>
  static Block* NewBlock(const char* text) {
    void* block = EngineAlloc(std::strlen(text));
    std::memcpy(block, text, std::strlen(text));
    return static_cast<Block*>(block);
  }
};

TEST_F(GroupLifecycle, CopiesOwnWhatTheyHold) {
  sceneServices.layer.copy = [](const MapListEntry* entry) {
    auto* copy = EngineNew<MapListEntry>();
    *copy = *entry;
    return copy;
  };
  sceneServices.layer.free = [](MapListEntry* entry) { EngineFree(entry); };
  sceneServices.shader = sceneServices.layer;

  GroupRec* model = GrprNewGroup(-1, nullptr, true);
  model->excludedLights = NewBlock<uint8_t>("1234");
  model->deformation = model->previousDeformation = NewBlock<DeformationBlock>("bend");
  model->settings->info.box[0] = 7;
  model->glowGroup = 8;
  model->childLinks = 0;
  int shared;
  model->pluginData = &shared;
  model->maps = EngineNew<MapListEntry>();
  model->maps->next = model->lastMap = EngineNew<MapListEntry>();
  model->lastMap->kind = MapListEntry::kShader;

  GroupRec* copy = GrprNewGroup(-1, model, false);
  EXPECT_EQ(copy->glowGroup, 8);
  EXPECT_EQ(copy->pluginData, &shared);
  EXPECT_EQ(copy->settings->info.box[0], 7);
  EXPECT_EQ(copy->flags & (kGroupPluginGeometry | kGroupActive), kGroupActive);
  EXPECT_EQ(copy->deformation, copy->previousDeformation);
  EXPECT_EQ(copy->lastMap->kind, MapListEntry::kShader);
  EXPECT_EQ(copy->maps->next, copy->lastMap);
  EXPECT_EQ(copy->lastMap->next, nullptr);

  copy->previousDeformation = NewBlock<DeformationBlock>("other");
  GroupRec* second = GrprNewGroup(-1, copy, false);
  EXPECT_NE(second->deformation, second->previousDeformation);
  GrprUnlinkGroup(model);
  EXPECT_EQ(std::memcmp(second->excludedLights, "1234", 4), 0);
  EXPECT_EQ(std::memcmp(second->deformation, "bend", 4), 0);
  EXPECT_EQ(std::memcmp(second->previousDeformation, "other", 5), 0);
  GrprUnlinkGroup(copy);
  GrprUnlinkGroup(second);
  EXPECT_EQ(HeapGetStats().blockCount, 0u);
  EXPECT_EQ(groups.first, nullptr);
  EXPECT_EQ(groups.last, nullptr);
  EXPECT_EQ(frame.counters.groups, 0u);
  EXPECT_EQ(frame.counters.groupsMade, 3u);
}

TEST_F(GroupLifecycle, GroupsOutliveTheirParent) {
  GroupRec* first = GrprNewGroup(-1, nullptr, false);
  GroupRec* parent = groups.currentParent = GrprNewGroup(-1, nullptr, true);
  GroupRec* child = GrprNewGroup(-1, nullptr, false);
  GroupRec* droppedChild = GrprNewGroup(-1, nullptr, false);
  groups.currentParent = nullptr;
  GroupRec* last = GrprNewGroup(-1, nullptr, false);
  EXPECT_TRUE(child->flags & kGroupPluginGeometry);

  GrprUnlinkGroup(droppedChild);
  EXPECT_EQ(parent->childLinks, 1);
  GrprUnlinkGroup(parent);
  EXPECT_EQ(child->parent, nullptr);
  EXPECT_EQ(first->next, child);
  EXPECT_EQ(child->previous, first);
  EXPECT_EQ(child->next, last);
}

TEST_F(GroupLifecycle, CompleteGroupsAreReadyOrGone) {
  const struct {
    uint32_t flags, mapFlags;
    bool globalIllumination;
    bool stays, isProjected;
  } cases[] = {
      {kGroupActive, 0, false, true, true},
      {kGroupActive, 0, true, true, false},
      {0, 0, false, false, false},
      {kGroupPluginGeometry, 0, false, true, false},
      {kGroupActive, kMapsDisplace, false, true, false},
      {0, kMapsDisplace, false, false, false},
  };
  for (const auto& c : cases) {
    frame.counters = {};
    frame.globalIllumination = c.globalIllumination;
    GroupRec* group = NewTriangle(c.flags);
    group->mapFlags |= c.mapFlags;
    GrprCompleteGroup(group);
    EXPECT_EQ(frame.counters.inactiveGroups, !c.stays);
    EXPECT_EQ(frame.counters.activeFacets, c.isProjected);
    EXPECT_EQ(frame.counters.activeCoordinates, c.isProjected ? 3u : 0u);
    if (!c.stays) continue;
    EXPECT_EQ(ClcsVertexAt(group, 1)->position.x, c.isProjected ? 10 : 1);
    GrprUnlinkGroup(group);
  }
  GrprCompleteGroup(GrprNewGroup(-1, nullptr, false));
  EXPECT_EQ(groups.first, nullptr);
}

TEST_F(GroupLifecycle, GroupsOutsideThePictureAreNotRead) {
  const auto isActive = [](float x, bool fromGeometryFile) {
    GroupRec* group = GrprNewGroup(-1, nullptr, false);
    group->flags |= kGroupActive;
    const float box[6] = {x - 1, -1, 4, x + 1, 1, 6};
    std::memcpy(group->box, box, sizeof box);
    GrprFinishGroup(group, fromGeometryFile);
    return (group->flags & kGroupActive) != 0;
  };
  EXPECT_TRUE(isActive(0, true));
  EXPECT_FALSE(isActive(100, true));
  EXPECT_TRUE(isActive(100, false));
  frame.settings.rayTracing = true;  // others may reflect it
  EXPECT_TRUE(isActive(100, true));
  frame.settings.rayTracing = false;
  run.settings.groupCulling = false;
  EXPECT_TRUE(isActive(100, true));
}

TEST_F(GroupLifecycle, GeometryOutlivesItsPlugin) {
  frame.settings.colorBlending = true;
  GroupRec* plugin = GrprNewGroup(-1, nullptr, true);
  plugin->flags |= kGroupActive | kGroupReadsColors | kGroupReadsNormals;
  AddTriangle(plugin);
  plugin->settings->changes = GroupSettingsRec::kInfo;  // looked at, and without word of the normals
  ClcsVertexAt(plugin, 2)->At<Vec3>(plugin->normalPlace).x = 9;
  VertexRec* vertex = ClcsVertexAt(plugin, 2);

  GrprAdoptPluginGeometry(plugin);
  EXPECT_FALSE(errors.AbortFlag);
  GroupRec* group = groups.first;
  ASSERT_TRUE(group);
  EXPECT_EQ(group, groups.last);
  EXPECT_EQ(group->parent, nullptr);
  EXPECT_EQ(ClcsVertexIndex(group, vertex), 2u);
  EXPECT_EQ(vertex->At<Vec3>(group->normalPlace).x, 9);
  ASSERT_EQ(group->facets.count, 1u);
  EXPECT_EQ(ClcsFacetAt(group, 0)->group, group);
  EXPECT_EQ(ClcsFacetAt(group, 0)->vertex[2], vertex);
  GrprUnlinkGroup(group);
  ResetFacetTable();
  EXPECT_EQ(HeapGetStats().blockCount, 0u);
}

TEST_F(GroupLifecycle, EdgeLinesJoinTheFacetsOfTheirGroup) {
  GroupRec* group = NewTriangle(kGroupActive | kGroupEdgeLines);
  group->outline.flags = OutlineRec::kBorders;
  GrprCompleteGroup(group);
  EXPECT_EQ(group->facets.count, 4u);
}

}  // namespace
}  // namespace engine
