#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/scene/group_flags.h"
#include "engine/scene/group_geometry.h"
#include "tests/engine/plugins/plugin_call.h"
#include "tests/engine/scene/group_fixture.h"

namespace engine {
namespace {

using namespace plugin_protocol;

class HostGroups : public PluginCall {
 protected:
  HostGroups() {
    frame.settings.geometricBlur = true;
    frame.counters = {};
  }

  // A box as a scene has it, seen from outside only.
  static GroupRec* LoadBox(const Matrix4d& transform, const Matrix4d& previousTransform) {
    GroupRec* group = GrprNewGroup(-1, nullptr, false);
    group->flags |= kGroupActive | kGroupReadsNormals | kGroupReadsTextures | kGroupGeometricBlur;
    group->transform = transform;
    group->inverseTransform = MatrixInvert4d(transform);
    group->previousTransform = previousTransform;
    group->inversePreviousTransform = MatrixInvert4d(previousTransform);
    group->seenSides = SeenSides::averted;
    OrientFacing(group);
    GrprFinishGroup(group, false);

    VertexRec* corner[8];
    for (int i = 0; i < 8; ++i) {
      const Vec3 at{i & 1 ? 1.f : -1.f, i & 2 ? 2.f : -2.f, i & 4 ? 3.f : -3.f};
      corner[i] = RrtnAddVertex(group, at.x, at.y, at.z);
      corner[i]->At<Vec3>(group->normalPlace) = at;
    }
    constexpr int kFaces[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                  {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    for (const auto& face : kFaces) {
      FacetRec facet;
      for (int i = 0; i < 4; ++i) facet.vertex[i] = corner[face[i]];
      RrtnAddFacet(group, facet, 4, face[0] == 0 ? QuadSplit::keepCorner : QuadSplit::none);
    }
    RrtnTransformVertices(group);
    GrprCompleteGroup(group);
    return group;
  }

  GroupRec* LoadChild(const Matrix4d& transform, const Matrix4d& previousTransform) {
    groups.currentParent = plugin;
    ++plugin->childCount;
    GroupRec* child = LoadBox(transform, previousTransform);
    groups.currentParent = nullptr;
    return child;
  }

  GroupRec* Duplicate(GroupRec* source, const Matrix4d& transform, const Matrix4d& previousTransform) {
    DuplicateGroupBlock block;
    block.source = source;
    block.object = std::bit_cast<Matrix>(transform);
    block.previousObject = std::bit_cast<Matrix>(previousTransform);
    EXPECT_EQ(Ask(Code("DUPG"), block), kHostDone);
    return static_cast<GroupRec*>(block.group);
  }

  // In front of the camera.
  static Matrix4d Place(double angle, double scaleX, double x, double z) {
    Matrix4d matrix;
    matrix[0][0] = matrix[1][1] = std::cos(angle);
    matrix[0][1] = std::sin(angle);
    matrix[1][0] = -matrix[0][1];
    Matrix4d tilt;
    tilt[1][1] = tilt[2][2] = 0.8;
    tilt[1][2] = 0.6;
    tilt[2][1] = -0.6;
    MatrixConcat4d(matrix, tilt);
    MatrixPreConcat4d(matrix, [=] {
      Matrix4d scale;
      scale[0][0] = scaleX;
      return scale;
    }());
    return MatrixTranslate4d(matrix, x, 0, z);
  }

  static void ExpectSameGeometry(GroupRec* group, GroupRec* expected) {
    ASSERT_EQ(group->vertices.count, expected->vertices.count);
    EXPECT_EQ(FacetText(group), FacetText(expected));
    for (uint32_t i = 0; i < group->vertices.count; ++i) {
      SCOPED_TRACE(i);
      const VertexRec &vertex = *ClcsVertexAt(group, i), &other = *ClcsVertexAt(expected, i);
      ExpectNear(vertex.position, other.position.x, other.position.y, other.position.z);
      const Vec3 &normal = other.At<Vec3>(expected->normalPlace),
                 &motion = other.At<Vec3>(expected->motionPlace);
      ExpectNear(vertex.At<Vec3>(group->normalPlace), normal.x, normal.y, normal.z, 1e-5);
      ExpectNear(vertex.At<Vec3>(group->motionPlace), motion.x, motion.y, motion.z, 1e-5);
    }
  }
};

TEST_F(HostGroups, DuplicatesEqualObjectsLoadedInTheirPlace) {
  const struct {
    Matrix4d now, previous;
  } places[] = {
      {Place(0, 1, 0, 20), Place(0, 1, 0, 20)},
      {Place(1, 1, -3, 25), Place(0.9, 1, -4, 25)},
      {Place(2, 0.5, 3, 15), Place(2, 0.6, 3, 18)},
      {Place(0.5, -1, 3, 20), Place(0.7, -1, 3, 20)},  // mirrored
  };
  for (const auto& from : places) {
    GroupRec* source = LoadChild(from.now, from.previous);
    for (const auto& to : places) {
      SCOPED_TRACE(testing::Message() << "from " << &from - places << " to " << &to - places);
      GroupRec* duplicate = Duplicate(source, to.now, to.previous);
      GroupRec* second = Duplicate(duplicate, from.now, from.previous);
      HostCloseTarget(*call);
      ASSERT_EQ(Error(), "");
      GroupRec* expected = LoadBox(to.now, to.previous);
      EXPECT_GT(expected->facets.count, 1u);
      EXPECT_LT(expected->facets.count, 7u);
      ExpectSameGeometry(duplicate, expected);
      ExpectSameGeometry(second, LoadBox(from.now, from.previous));
    }
  }
}

TEST_F(HostGroups, DuplicatesOutOfViewStayEmpty) {
  const Matrix4d shown = Place(0, 1, 0, 20), hidden = Place(0, 1, 1000, 20);
  GroupRec* source = LoadChild(hidden, hidden);
  const auto isBuilt = [&](const Matrix4d& place) {
    GroupRec* duplicate = Duplicate(source, place, place);
    AddGroup();
    return duplicate->facets.count > 0;
  };
  EXPECT_TRUE(isBuilt(shown));
  EXPECT_FALSE(isBuilt(hidden));
  run.settings.groupCulling = false;
  EXPECT_TRUE(isBuilt(hidden));
}

TEST_F(HostGroups, DuplicatesFollowWhatWasAddedToThem) {
  const Matrix4d place = Place(0, 1, 0, 20);
  GroupRec* source = LoadChild(place, place);
  GroupRec* duplicate = Duplicate(source, place, place);
  AddVertex(0, 0, 5);
  AddGroup();
  EXPECT_EQ(FacetText(source).substr(0, 16), "310(2), 023(1), ");
  EXPECT_EQ(FacetText(duplicate).substr(0, 16), "421(3), 134(2), ");
}

TEST_F(HostGroups, StoppedRunsBuildNoDuplicates) {
  const Matrix4d place = Place(0, 1, 0, 20);
  GroupRec* duplicate = Duplicate(LoadChild(place, place), place, place);
  errors.AbortFlag = true;
  HostCloseTarget(*call);
  EXPECT_EQ(duplicate->vertices.count, 0u);
}

TEST_F(HostGroups, GroupsBelowAreFoundByNumber) {
  const Matrix4d place = Place(1, 1, 2, 20);
  GroupRec* children[] = {LoadChild(place, place), LoadChild(place, place)};
  plugin->childCount = 3;  // one more than there are
  plugin->flags |= kGroupReadsColors | kGroupVectorBlur;
  AddGroup();

  GetGroupBlock block;
  ASSERT_EQ(Ask(Code("GETG"), block), kHostDone);
  EXPECT_EQ(block.group, plugin);
  EXPECT_EQ(block.parts, kHasColors | kHasMotion);
  for (GroupRec* child : children) {
    ++block.index;
    ASSERT_EQ(Ask(Code("GETG"), block), kHostDone);
    EXPECT_EQ(block.group, child);
    EXPECT_EQ(block.parts, kHasNormals | kHasTextures | kHasMotion);
    EXPECT_EQ(block.vertexCount, 8u);
    EXPECT_EQ(block.facetCount, 9u);
    EXPECT_EQ(block.object.m[3][0], 2);
  }
  for (const uint32_t index : {3u, 4u, UINT32_MAX}) {
    block.index = index;
    EXPECT_EQ(Ask(Code("GETG"), block), kHostBadBlock);
  }

  GroupBlock deleted;
  deleted.group = children[0];
  EXPECT_EQ(Ask(Code("DELG"), deleted), kHostDone);
  EXPECT_FALSE(children[0]->flags & kGroupActive);
}

TEST_F(HostGroups, MadeGroupsAreCompletedWhenThePluginIsDone) {
  const auto addTriangle = [this](double x) {
    const uint32_t first = AddVertex(x, 0, 10);
    AddVertex(x + 1, 0, 10);
    AddVertex(x, 1, 10);
    EXPECT_EQ(AddFacet(3, first, first + 1, first + 2), kHostDone);
  };
  addTriangle(0);
  GroupRec* shown = AddGroup();
  addTriangle(3);
  GroupRec* hidden = AddGroup();
  addTriangle(1000);
  GroupRec* removed = AddGroup();
  addTriangle(0);
  AddGroup();  // stays empty

  // Until then all can be read, in camera space.
  for (GroupRec* group : {shown, hidden, removed}) {
    GetVertexBlock vertex;
    vertex.group = group;
    vertex.number = 1;
    EXPECT_EQ(Ask(Code("GETV"), vertex), kHostDone);
    EXPECT_EQ(vertex.position[2], 10);
  }
  GroupBlock deleted;
  deleted.group = removed;
  Ask(Code("DELG"), deleted);

  HostCloseTarget(*call);
  EXPECT_EQ(plugin->next, shown);
  EXPECT_EQ(groups.last, shown);
  EXPECT_EQ(frame.counters.inactiveGroups, 3u);
  EXPECT_EQ(frame.counters.activeFacets, 1u);
  EXPECT_DOUBLE_EQ(ClcsVertexAt(shown, 0)->position.x, 15);
  EXPECT_EQ(ClcsVertexAt(plugin, 1)->position.x, 1);
  HostCloseTarget(*call);
  EXPECT_EQ(groups.last, shown);
}

TEST_F(HostGroups, WithoutATargetNothingIsAdded) {
  AddVertex(0, 0, 5);
  HeapReserve(int64_t(HeapFreeBudget()));
  NewGroupBlock block;
  EXPECT_EQ(Ask(Code("ADDG"), block), kHostFailed);
  EXPECT_EQ(block.group, nullptr);
  EXPECT_EQ(Error(), "GRPR 22");

  ResetErrorState();
  HeapReserve(-int64_t(HeapReserved()));
  EXPECT_EQ(AddVertex(0, 0, 5), 0u);
  EXPECT_EQ(AddFacet(1, 1), kHostFailed);
  GetVertexBlock vertex;
  vertex.group = plugin;
  vertex.number = 1;
  EXPECT_EQ(Ask(Code("GETV"), vertex), kHostBadBlock);
  HostCloseTarget(*call);
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(plugin->vertices.count, 1u);
}

TEST_F(HostGroups, EditedRecordsTakeEffect) {
  GroupSettingsRec& settings = *plugin->settings;
  const struct {
    uint32_t code, change;
    void* record;
  } cases[] = {
      {Code("GINF"), 0x01, &settings.info},
      {Code("GBLR"), 0x02, &settings.blur},
      {Code("GATR"), 0x04, &settings.attributes},
      {Code("TATR"), 0x08, &settings.textureAttributes[0]},
      {Code("BATR"), 0x10, &settings.textureAttributes[1]},
      {Code("TMAP"), 0x20, &settings.textureMap[0]},
      {Code("BMAP"), 0x40, &settings.textureMap[1]},
      {Code("RMAP"), 0x80, &settings.reflectionMap},
  };
  GroupRecordBlock block;
  block.group = plugin;
  for (const auto& test : cases) {
    settings.changes = 0;
    ASSERT_EQ(Ask(test.code, block), kHostDone);
    EXPECT_EQ(block.record, test.record);
    EXPECT_EQ(settings.changes, test.change);
  }

  block.group = AddGroup();
  ASSERT_EQ(Ask(Code("GINF"), block), kHostDone);
  static_cast<GroupInfoRec*>(block.record)->flags |= 1u << 24;
  AddVertex(0, 0, 5);
  EXPECT_TRUE(call->target->flags & kGroupPolylines);
}

TEST_F(HostGroups, ShaderDataStaysWithTheGroupAndItsCopies) {
  AllocateBlock memory;
  memory.size = 12;
  ASSERT_EQ(Ask(Code("PMAL"), memory), kHostDone);
  GroupDataBlock block;
  block.group = plugin;
  block.data = memory.block;
  block.word = 7;
  ASSERT_EQ(Ask(Code("SETD"), block), kHostDone);
  GroupDataBlock read;
  read.group = AddGroup();
  ASSERT_EQ(Ask(Code("GETD"), read), kHostDone);
  EXPECT_EQ(read.data, memory.block);
  EXPECT_EQ(read.word, 7u);
  EXPECT_EQ(read.allocatedSize, 12u);
}

}  // namespace
}  // namespace engine
