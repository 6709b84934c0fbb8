#include <random>

#include "engine/runtime/shared_tables.h"
#include "tests/engine/scene/deformations/deformation_fixture.h"
#include "tests/support/sample_deformations.h"

namespace engine {
namespace {

class DamagedDeformations : public DeformationFixture {
 protected:
  DamagedDeformations() { InitLatticeNoise(CacheAlloc, nullptr); }
  ~DamagedDeformations() override { FreeLatticeNoise(CacheFree); }

  // A damaged block either moves all points or none.
  static int32_t Try(const std::string& bytes) {
    DeformationBlock* block = Block(bytes);
    Points points = {{0.1, 0.2, 0.3}, {0.9, 0.5, 0.1}, {2, 2, 2}}, normals(3, {0, 1, 0});
    const Points oldPoints = points, oldNormals = normals;
    engine::Deformation deformation(block);
    const int32_t error = ApplyDeformations(deformation, 0, points, normals);
    EXPECT_TRUE(error == kDeformed || error == kBadDeformation || error == kDeformationVersion) << error;
    if (error) {
      EXPECT_EQ(points, oldPoints);
      EXPECT_EQ(normals, oldNormals);
    }
    EngineFree(block);
    return error;
  }
};

TEST_F(DamagedDeformations, AreRefusedOrHarmless) {
  std::mt19937 random(1);
  const auto below = [&random](size_t limit) { return random() % limit; };
  for (const auto& [name, deformation] : test_support::EveryDeformation(3)) {
    SCOPED_TRACE(name);
    const std::string sound = StoredDeformation(deformation);
    ASSERT_EQ(Try(sound), kDeformed);
    for (size_t size = 1; size < sound.size(); size += 1 + size / 100) {
      EXPECT_NE(Try(sound.substr(0, size)), kDeformed) << "cut at " << size;
    }
    for (int i = 0; i < 2000; ++i) {
      std::string damaged = sound;
      for (size_t flips = 1 + below(3); flips > 0; --flips) {
        damaged[below(damaged.size())] ^= char(1 << below(8));
      }
      Try(damaged);
    }
    for (size_t place = 0; place + 4 <= sound.size(); place += 4) {
      for (const uint32_t word : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
        std::string damaged = sound;
        StoreBigEndian(&damaged[place], word);
        Try(damaged);
      }
    }
  }
}

}  // namespace
}  // namespace engine
