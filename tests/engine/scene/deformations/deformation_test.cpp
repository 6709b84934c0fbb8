#include "engine/scene/deformations/deformation.h"

#include <cmath>
#include <numbers>

#include "engine/runtime/vector_math.h"
#include "tests/engine/scene/deformations/deformation_fixture.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using namespace scene_writer;
using std::numbers::pi;
using test_support::StoredBytes;

// A rod of length 10 along y that bends by a quarter of a circle towards x.
scene_writer::Deformation QuarterBend(const Placement& placement = {}) {
  const Deformer bend = {.shape = Bend(), .amount = 90, .movesZ = false};
  return {.regions = {{{-1, 0, -1}, {1, 10, 1}, {bend}}}, .placement = placement};
}
constexpr double kRadius = 20 / pi;

class Deformations : public DeformationFixture {};

TEST_F(Deformations, BendARodWithoutStretchingIt) {
  Points rod(1001);
  for (size_t i = 0; i < rod.size(); ++i) rod[i].y = double(i) / 100;
  const Points bent = Deformed(QuarterBend(), rod);

  double length = 0;
  for (size_t i = 1; i < bent.size(); ++i) {
    Point step;
    length += PointLength(PointSubtract(step, bent[i], bent[i - 1]));
  }
  EXPECT_NEAR(length, 10, 1e-3);
  ExpectPoint(bent.front(), {0, 0, 0});
  ExpectPoint(bent.back(), {kRadius, kRadius, 0});
}

// On a circle they point to its centre.
TEST_F(Deformations, TurnNormalsWithTheSurface) {
  Points points(901), normals(points.size(), {2, 0, 0});
  for (size_t i = 0; i < points.size(); ++i) points[i].y = double(i) / 100 + 0.5;
  engine::Deformation bend(Block(QuarterBend()));
  ASSERT_EQ(ApplyDeformations(bend, 0, points, normals), kDeformed);
  for (size_t i = 0; i < points.size(); ++i) {
    ExpectPoint(normals[i], {2 * (kRadius - points[i].x) / kRadius, -2 * points[i].y / kRadius, 0}, 5e-3);
  }

  Point origin, none;
  ASSERT_EQ(ApplyDeformations(bend, 0, {&origin, 1}, {&none, 1}), kDeformed);
  EXPECT_EQ(none, Point());
}

TEST_F(Deformations, HappenInTheSpaceOfTheirObjectAndRegion) {
  const Placement object = TurnedAboutX(0.5) * At({1, 2, 3}), region = TurnedAboutY(1) * At({-4, 0, 2});
  scene_writer::Deformation bend = QuarterBend(object);
  bend.regions[0].placement = region;
  const Vector place = (region * object).Apply({0, 10, 0}),
               bent = (region * object).Apply({kRadius, kRadius, 0});
  ExpectPoint(Deformed(bend, {{place.x, place.y, place.z}})[0], {bent.x, bent.y, bent.z});
}

TEST_F(Deformations, ActWhereThePointsWereBeforeThem) {
  const struct {
    uint32_t sides;
    Point before, after;
  } cases[] = {
      {0, {9, 9, 9}, {36, 36, 36}},
      {kAllSides, {1, 1, 1}, {4, 4, 4}},
      {kAllSides, {-1, -1, -1}, {-4, -4, -4}},
      {kLeastX, {-2, 9, 9}, {-4, 18, 18}},
      {kMostX, {-2, 9, 9}, {-8, 36, 36}},
      {kMostX, {2, 0, 0}, {4, 0, 0}},
      {kLeastY, {9, -2, 9}, {18, -4, 18}},
      {kMostY, {0, 2, 0}, {0, 4, 0}},
      {kLeastZ, {9, 9, -2}, {18, 18, -4}},
      {kMostZ, {0, 0, 2}, {0, 0, 4}},
  };
  for (const auto& [sides, before, after] : cases) {
    SCOPED_TRACE(testing::Message() << "sides " << sides);
    const Deformer everywhere = {.shape = Scale()}, inside = {.shape = Scale(), .sides = sides};
    ExpectPoint(Deformed({.regions = {{{-1, -1, -1}, {1, 1, 1}, {everywhere, inside}}}}, {before})[0], after);
  }
}

// ---- Blocks ----

std::string Chunk(const char (&id)[5], const std::string& body = {}) {
  return StoredBytes().Raw(id).Put(uint32_t(body.size())).Raw(body).bytes;
}
std::string Header(uint32_t version, size_t chunkSize) {
  return StoredBytes().Put(version, 0, uint32_t(16 + chunkSize), 0).bytes;
}
std::string BlockOf(const std::string& chunks) { return Header(4, chunks.size()) + chunks; }
std::string Zeros(size_t count) { return std::string(count, '\0'); }

// The chunks of a block that doubles what it is given, without the chunks of one kind.
std::string DoublingWithout(std::string_view id) {
  const std::string block = StoredDeformation({.regions = {{{}, {}, {{.shape = Scale()}}}}});
  std::string chunks;
  for (size_t place = 16; place < block.size();) {
    const size_t size = 8 + LoadBigEndian<uint32_t>(&block[place + 4]);
    if (block.compare(place, 4, id) != 0) chunks += block.substr(place, size);
    place += size;
  }
  return chunks;
}

TEST_F(Deformations, NeedAHierarchyARegionAndADeformer) {
  for (const auto& [missing, result] :
       {std::pair{"none", 6}, {"OCLS", 6}, {"OBCT", 6}, {"HCLS", 3}, {"RCLS", 3}, {"DCLS", 3}, {"DPRC", 3}}) {
    engine::Deformation deformation(Block(BlockOf(DoublingWithout(missing))));
    ExpectPoint(Deformed(deformation, {{3, 0, 0}})[0], {double(result), 0, 0});
  }
}

TEST_F(Deformations, LeaveEverythingInPlaceForBlocksThatAreNotSound) {
  const std::string doubling = DoublingWithout("none");
  const auto skin = [](const std::string& lists, uint32_t type, const std::string& records) {
    return Chunk("SKIN") + Chunk("SKNT", StoredBytes().Put(1, type).bytes) + lists + Chunk("SKND", records) +
           Chunk("SKNP");
  };
  const auto weighed = [](uint32_t entryCount, uint32_t weightList, uint32_t byteList) {
    return StoredBytes().Put(0, entryCount, weightList, 0, 0, 0, byteList, 0).bytes + Zeros(512);
  };
  const std::string oneList = Chunk("SKBW", Zeros(4)) + Chunk("SKBP", Zeros(16));
  const auto bone = [](size_t size) {
    const std::string record =
        StoredBytes().Raw(Zeros(8)).Put(uint16_t(11)).Raw(Zeros(278)).Put(1).Raw(Zeros(252)).bytes;
    return Chunk("HCLS", Zeros(32)) + Chunk("RCLS", Zeros(392)) + Chunk("DCLS", record) +
           Chunk("WORK", Zeros(size)) + Chunk("DPRC");
  };

  const struct {
    const char* what;
    std::string block;
    int32_t error;
  } cases[] = {
      {"no chunks", BlockOf(""), kDeformed},
      {"an older version", Header(3, doubling.size()) + doubling, kDeformationVersion},
      {"no header", "none", kBadDeformation},
      {"an end beyond the block", Header(4, 8), kBadDeformation},
      {"an unknown chunk", BlockOf(doubling + Chunk("WHAT")), kBadDeformation},
      {"half a chunk head", BlockOf(doubling + "DFRM"), kBadDeformation},
      {"a body beyond the block", BlockOf(doubling + StoredBytes().Raw("DFRM").Put(1).bytes),
       kBadDeformation},
      {"a short object", BlockOf(Chunk("OCLS", Zeros(255))), kBadDeformation},
      {"a short region", BlockOf(Chunk("RCLS", Zeros(391))), kBadDeformation},
      {"a short deformer", BlockOf(Chunk("DCLS", Zeros(543))), kBadDeformation},
      {"more lists than there is room for", BlockOf(Chunk("WCLS", Zeros(7)) + Chunk("WPRC") + Chunk("WPRC")),
       kBadDeformation},
      {"a list without a beginning", BlockOf(Chunk("SKUP", Zeros(4))), kBadDeformation},
      {"a bone", BlockOf(bone(432)), kDeformed},
      {"a short bone", BlockOf(bone(431)), kBadDeformation},
      {"a sound skin", BlockOf(skin(oneList, 1, weighed(1, 1, 0))), kDeformed},
      {"a skin of an unknown type", BlockOf(skin("", 3, "")), kDeformed},
      {"more weights than stored", BlockOf(skin(oneList, 1, weighed(2, 1, 0))), kBadDeformation},
      {"weights from a missing list", BlockOf(skin(oneList, 1, weighed(1, 2, 0))), kBadDeformation},
      {"bytes from a missing list", BlockOf(skin(oneList, 1, weighed(1, 1, 1))), kBadDeformation},
      {"a short skin record", BlockOf(skin(oneList, 1, weighed(1, 1, 0).substr(1))), kBadDeformation},
      {"a short skin record of type 2", BlockOf(skin("", 2, Zeros(871))), kBadDeformation},
  };
  for (const auto& [what, block, error] : cases) {
    SCOPED_TRACE(what);
    Point point = {1, 2, 3}, normal = {1, 0, 0};
    engine::Deformation deformation(Block(block));
    EXPECT_EQ(ApplyDeformations(deformation, 0, {&point, 1}, {&normal, 1}), error);
    if (!error) continue;
    EXPECT_EQ(point, (Point{1, 2, 3}));
    EXPECT_EQ(normal, (Point{1, 0, 0}));
  }
}

// ---- Patches ----

TEST_F(Deformations, ArePatchedUpToTheFirstPatchThatDoesNotFit) {
  const std::string plain(16, '.');
  const auto patch = [](uint32_t offset, const std::string& text, size_t filling) {
    return StoredBytes().Put(offset, uint32_t(text.size())).Raw(text + std::string(filling, '-')).bytes;
  };
  const std::string first = patch(1, "abcde", 3);
  const struct {
    std::string patches, result;
    int32_t error;
  } cases[] = {
      {"", plain, kDeformed},
      {first, ".abcde..........", kDeformed},
      {first + patch(8, "12345678", 8) + patch(0, "", 8) + patch(15, "z", 0), ".abcde..1234567z", kDeformed},
      {first + "1234567", ".abcde..........", kDeformed},
      {first + patch(9, "12345678", 8) + first, ".abcde..........", kBadDeformation},
      {first + patch(0xFFFFFFFF, "12345678", 8), ".abcde..........", kBadDeformation},
      {first + patch(8, "12345678", 0).substr(0, 15), ".abcde..........", kBadDeformation},
  };
  for (const auto& [patches, result, error] : cases) {
    SCOPED_TRACE(patches);
    std::string block = plain;
    std::vector<uint8_t> bytes(patches.begin(), patches.end());
    EXPECT_EQ(ApplyPatchRecords(reinterpret_cast<DeformationBlock*>(block.data()), block.size(),
                                {bytes.data(), bytes.size()}),
              error);
    EXPECT_EQ(block, result);
  }
}

// A chunk of 8 bytes can ask for a whole skin again.
TEST_F(Deformations, TakeTheirMemoryFromTheBudget) {
  const std::string doubling = DoublingWithout("none");
  std::string chunks = doubling;
  for (int i = 0; i < 40'000; ++i) chunks += Chunk("DPRC");
  DeformationBlock* const block = Block(BlockOf(chunks));
  const uint64_t used = HeapGetStats().usedBytes;
  {
    engine::Deformation deformation(block);
    Points points(1);
    EXPECT_EQ(ApplyDeformations(deformation, 0, points, {}), kBadDeformation);
  }
  EXPECT_EQ(Error(), "RRTN 9");
  EXPECT_EQ(errors.kind, kOutOfMemory);
  EXPECT_EQ(HeapGetStats().usedBytes, used);
}

// Ways between spaces keep no points. A large rig has thousands of them.
TEST_F(Deformations, TakeLittleForTheWaysBetweenRegions) {
  std::string chunks = DoublingWithout("none");
  for (int i = 0; i < 4000; ++i) chunks += Chunk("RPRC");
  DeformationBlock* const block = Block(BlockOf(chunks));
  const uint64_t used = HeapGetStats().usedBytes;
  engine::Deformation deformation(block);
  Points points(1);
  EXPECT_EQ(ApplyDeformations(deformation, 0, points, {}), 0);
  const uint64_t taken = HeapGetStats().usedBytes - used;
  EXPECT_GT(taken, 4000u * 128);
  EXPECT_LT(taken, 2u << 20);
}

TEST_F(Deformations, GiveTheHostItsTurnBetweenSteps) {
  std::string chunks = DoublingWithout("none");
  for (int i = 0; i < 1000; ++i) chunks += Chunk("DPRC");
  engine::Deformation deformation(Block(BlockOf(chunks)));
  static InterfaceRec record;
  static int turns;
  record.callbackDue = 1;
  record.progressCallback = [] { record.abort = ++turns == 10; };
  SetHost(&record);
  Points points(1);
  ApplyDeformations(deformation, 0, points, {});
  SetHost(nullptr);
  EXPECT_EQ(turns, 10);
}

}  // namespace
}  // namespace engine
