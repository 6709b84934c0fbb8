#include "engine/scene/deformations/morph_targets.h"

#include <gtest/gtest.h>

#include <cstring>

#include "engine/runtime/control_input.h"
#include "examples/scene_writer/shared_parts.h"
#include "tests/engine/scene/group_fixture.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

class MorphTargets : public GroupFixture {
 protected:
  ~MorphTargets() override { control = {}; }

  struct Target {
    float weight, motionWeight;
    std::string chunks;  // the normals come last
    uint32_t normalOffset;
  };

  void Morph(const std::vector<Target>& targets) {
    scene_writer::SharedParts shared;
    group.morphCount = int32_t(targets.size());
    group.morphs = static_cast<MorphTargetRec*>(EngineAlloc(targets.size() * sizeof(MorphTargetRec)));
    for (size_t i = 0; i < targets.size(); ++i) {
      const std::string name = "target" + std::to_string(i);
      const Target& target = targets[i];
      if (!target.chunks.empty()) folder.Write("program/" + name, "head" + target.chunks);
      group.morphs[i] = {target.weight, target.motionWeight, shared.Reference(name), 4,
                         4 + target.normalOffset};
    }
    const std::string table = shared.ReferenceTable();
    control.file = AnioNewFileSpec();
    control.file->referenceTable = static_cast<uint8_t*>(EngineAlloc(table.size()));
    std::memcpy(control.file->referenceTable, table.data(), table.size());
    RrtnApplyMorphs(&group);
  }
};

template <Number... T>
std::string Chunk(const char (&id)[5], T... numbers) {
  return StoredBytes().Raw(id).Put(uint32_t((0 + ... + sizeof(T)))).Put(numbers...).bytes;
}

TEST_F(MorphTargets, PullVerticesAndNormalsByTheirWeights) {
  group.flags = kGroupHasNormals | kGroupHasMotion;
  for (uint32_t i = 0; i < 3; ++i) {
    RrtnAddVertex(&group, i, 0, 0);
    Normal(i) = {0, 0, 1};
  }
  const std::string floats = Chunk("CORD", 0.f, 0.f, 8.f, 1.f, 4.f, 0.f, 7);  // two vertices and a rest
  const std::string doubles = Chunk("DCOR", 2.0, 0.0, 0.0);
  Morph({
      {0.5f, 0.25f, floats + Chunk("NVRT", 0.f, 2.f, 1.f), uint32_t(floats.size())},
      {1, 0, doubles + Chunk("NVRT", 0.f, 0.f, 1.f, 0.f, 0.f, -1.f), uint32_t(doubles.size())},
      {0, 0, "", 0},  // there is no such file
  });
  EXPECT_EQ(Error(), "");
  ExpectNear(Vertex(0).position, 2, 0, 4);
  ExpectNear(Vertex(1).position, 1, 2, 0);
  ExpectNear(Vertex(2).position, 2, 0, 0);
  ExpectNear(Motion(0), 0, 0, 2);
  ExpectNear(Motion(1), 1, 1, 0);
  ExpectNear(Motion(2), 2, 0, 0);
  ExpectNear(Normal(0), 0, std::sqrt(0.5), std::sqrt(0.5));
  ExpectNear(Normal(1), 0, 0, -1);
  EXPECT_EQ(group.morphs, nullptr);

  // The vertices' way since the previous point in time starts at what the targets say.
  group.flags |= kGroupGeometricBlur;
  frame.motionFactor = 1;
  RrtnApplyMorphs(&group);
  RrtnTransformVertices(&group);
  ExpectNear(Vertex(0).position, 2, 0, 4);
  ExpectNear(Motion(0), 0, 0, 2);
}

TEST_F(MorphTargets, MustBeWhereTheListSays) {
  RrtnAddVertex(&group, 0, 0, 0);
  const std::string point = Chunk("CORD", 1.f, 1.f, 1.f), normal = Chunk("NVRT", 0.f, 0.f, 1.f);
  const struct {
    Target target;
    std::string error;
  } cases[] = {
      {{1, 0, normal + normal, 20}, "RRTN 6"},
      {{1, 0, point + point, 20}, "RRTN 7"},
      {{1, 0, point.substr(0, 15), 20}, "BFIO 3"},
  };
  for (const auto& test : cases) {
    ResetErrorState();
    Morph({test.target});
    EXPECT_EQ(Error(), test.error);
    ExpectNear(Vertex(0).position, 0, 0, 0);
  }
}

}  // namespace
}  // namespace engine
