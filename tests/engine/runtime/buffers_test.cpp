#include "engine/runtime/buffers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

class Buffers : public testing::Test {
 protected:
  Buffers() {
    ResetErrorState();
    InitHeaps(1 << 20);
    SetHost(&record);
    turns = 0;
    record.progressCallback = [] { ++turns; };
  }
  ~Buffers() override {
    SetHost(nullptr);
    FreeAllHeaps();
    ResetErrorState();
  }

  InterfaceRec record;
  static inline int turns;
};

TEST_F(Buffers, GiveTheHostItsTurnBetweenPieces) {
  constexpr uint32_t kPiece = 65536;
  std::vector<uint32_t> words(2 * kPiece + 2, 1);
  FillBuffer(words.data(), 2 * kPiece + 1, 7);
  EXPECT_EQ(turns, 3);
  EXPECT_EQ(std::count(words.begin(), words.end(), 7u), 2 * kPiece + 1);
  EXPECT_EQ(words.back(), 1u);

  record.progressCallback = [] { host.record->abort = ++turns == 5; };
  ClearBuffer(words.data(), words.size());
  EXPECT_EQ(std::count(words.begin(), words.end(), 0u), kPiece) << "the rest stays after the host's stop";
}

TEST_F(Buffers, AllocateAllBlocksOrNone) {
  const uint64_t used = HeapGetStats().usedBytes;
  EXPECT_EQ(AllocBlockArray(5, 300000), nullptr);
  EXPECT_EQ(HeapGetStats().usedBytes, used);

  for (const uint32_t count : {0, 3}) {
    uint8_t** blocks = AllocBlockArray(count, 300000);
    ASSERT_NE(blocks, nullptr);
    for (uint32_t i = 0; i < count; ++i) std::fill_n(blocks[i], 300000, uint8_t(1));
    ClearBlockArray(blocks, count, 300000);
    for (uint32_t i = 0; i < count; ++i) EXPECT_EQ(std::count(blocks[i], blocks[i] + 300000, 0), 300000);
    FreeBlockArray(blocks, count);
    EXPECT_EQ(HeapGetStats().usedBytes, used);
  }
}

}  // namespace
}  // namespace engine
