#include <cmath>

#include "engine/runtime/vector_math.h"
#include "tests/engine/scene/deformations/deformation_fixture.h"

namespace engine {
namespace {

using namespace scene_writer;

class Skins : public DeformationFixture {
 protected:
  static scene_writer::Deformation Only(const Skin& skin) { return {.regions = {}, .skins = {skin}}; }
};

// ---- Weights for each vertex ----

const WeighedSkin kTwoBones = {{{.move = At({10, 0, 0}), .weights = {{0, 1}, {1, 1}, {300, 2}}},
                                {.move = At({0, 4, 0}),
                                 .weights = {{1, 3}, {2, 0.5}, {300, 2}},
                                 .vertexBytes = std::string("\xFF\x55\xFF", 3)}}};

TEST_F(Skins, FollowTheirBonesByWeight) {
  const Points points = Deformed(Only(kTwoBones), Points(301, {1, 1, 1}));
  ExpectPoint(points[0], {11, 1, 1});
  ExpectPoint(points[1], {6, 3, 1});  // a byte of 85 leaves a third of the second bone
  ExpectPoint(points[2], {1, 5, 1});
  ExpectPoint(points[3], {1, 1, 1});
  ExpectPoint(points[300], {6, 3, 1});  // has no byte
}

TEST_F(Skins, TurnNormalsWithTheirBones) {
  engine::Deformation skin(Block(Only(WeighedSkin{
      {{.move = {}, .weights = {{0, 1}, {1, 1}}}, {.move = TurnedAboutY(2), .weights = {{0, 1}}}}})));
  Points points(3), normals(3, {0, 0, 5});
  ASSERT_EQ(ApplyDeformations(skin, 0, points, normals), kDeformed);
  ExpectPoint(normals[0], {std::sin(1), 0, std::cos(1)});
  ExpectPoint(normals[1], {0, 0, 1});
  ExpectPoint(normals[2], {0, 0, 1});
}

TEST_F(Skins, FindWeightsOnlyFromVertexToVertex) {
  DeformationBlock* block = Block(Only(kTwoBones));
  engine::Deformation now(block), previous(block);
  const auto moved = [](engine::Deformation& skin, int32_t vertex) {
    return Deformed(skin, {{}}, vertex)[0] != Point();
  };
  for (int pass = 0; pass < 2; ++pass) {
    for (int32_t vertex = 0; vertex < 3; ++vertex) {
      EXPECT_TRUE(moved(now, vertex)) << vertex;
      EXPECT_TRUE(moved(previous, vertex)) << vertex;
    }
  }
  EXPECT_FALSE(moved(now, 1));  // gone by
  EXPECT_FALSE(moved(now, -1));
  EXPECT_TRUE(moved(now, 300));
  EXPECT_FALSE(moved(now, 300));
  EXPECT_TRUE(moved(now, 0));
  EXPECT_FALSE(moved(now, 2));  // the entry for vertex 1 still waits
}

// ---- Weights by distance ----

// Lies along y from its foot up to its length, and moves by `way` along z.
Bone Upright(double x, double way, double length = 0) {
  const Placement atRest = TurnedAboutX(-std::numbers::pi / 2) * At({x, 0, 0});
  return {.atRest = atRest, .now = atRest * At({0, 0, way}), .length = length};
}

TEST_F(Skins, FollowTheirNearestBones) {
  constexpr auto kFirst = DistancePower::first;
  const Bone left = Upright(0, 10), right = Upright(4, 20);
  const auto with = [](Bone bone, const auto& change) {
    change(bone);
    return bone;
  };
  const auto smoothly = with(left, [](Bone& bone) { bone.envelope = {1, 3}; });
  const struct {
    const char* what;
    EnvelopeSkin skin;
    Point point;
    double way;
  } cases[] = {
      {"halfway", {{left, right}}, {2, 0, 0}, 15},
      // Squared distances of 1 and 9 weigh 9 to 1.
      {"a quarter of the way", {{left, right}, kFirst}, {1, 0, 0}, 11},
      {"to the second power", {{left, right}}, {1, 0, 0}, (81 * 10 + 20) / 82.0},
      {"on a bone", {{left, right}}, {4, 0, 0}, 20},
      {"almost on a bone", {{left, right}, DistancePower::thirtySecond}, {1e-6, 0, 0}, 10},
      {"beside a long bone", {{Upright(0, 10, 5), right}, kFirst}, {1, 5, 0}, (34 * 10 + 20) / 35.0},
      {"above a long bone", {{Upright(0, 10, 5)}}, {0, 9, 0}, 10},
      {"only the nearest", {{right, left}, kFirst, 1}, {1, 0, 0}, 10},
      {"without the faint", {{left, right}, kFirst, 9, 0.11}, {1, 0, 0}, 10},
      {"in an envelope", {{smoothly, right}, kFirst}, {1, 0, 0}, 11},
      {"beyond an envelope", {{smoothly, right}, kFirst}, {3.5, 0, 0}, 20},
      {"beyond all envelopes", {{smoothly}}, {3.5, 0, 0}, 0},
      // The squared distance, 5, is halfway between 1 and 9.
      {"halfway out",
       {{smoothly, with(right, [](Bone& bone) { bone.strength = 0.5; })}, kFirst},
       {std::sqrt(5), 0, 0},
       (10 / 5.0 + 20 / std::pow(4 - std::sqrt(5), 2)) / (1 / 5.0 + 1 / std::pow(4 - std::sqrt(5), 2))},
      {"by a third", {{with(left, [](Bone& bone) { bone.vertexBytes = "\x55"; }), right}}, {2, 0, 0}, 17.5},
      {"by nothing",
       {{with(left, [](Bone& bone) { bone.vertexBytes = std::string(1, '\0'); })}},
       {2, 0, 0},
       0},
  };
  for (const auto& [what, skin, point, way] : cases) {
    SCOPED_TRACE(what);
    ExpectPoint(Deformed(Only(skin), {point})[0], {point.x, point.y, point.z + way});
  }
}

}  // namespace
}  // namespace engine
