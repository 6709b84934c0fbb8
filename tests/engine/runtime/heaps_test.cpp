#include "engine/runtime/heaps.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <initializer_list>

namespace engine {
namespace {

class Heaps : public testing::Test {
 protected:
  Heaps() { InitHeaps(1 << 20); }
  ~Heaps() override { FreeAllHeaps(); }

  static uint64_t Used() { return HeapGetStats().usedBytes; }
};

TEST_F(Heaps, CountWhatBlocksTake) {
  uint64_t expected = 0;
  for (const auto& [size, footprint] : {std::pair{1, 32}, {16, 32}, {17, 48}}) {
    void* block = EngineAlloc(uint64_t(size));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
    EXPECT_EQ(HeapBlockSize(block), uint64_t(size));
    EXPECT_EQ(Used(), expected += uint64_t(footprint));
  }
  EXPECT_EQ(HeapGetStats().requestedBytes, 34u);
  EXPECT_EQ(EngineAlloc(0), nullptr);
  EXPECT_EQ(HeapGetStats().blockCount, 3u);
  FreeAllHeaps();
  EXPECT_EQ(Used(), 0u);
  EXPECT_EQ(HeapGetStats().requestedBytes, 0u);
}

TEST_F(Heaps, FreeBackToAMark) {
  void* kept = EngineAlloc(100);
  void* cached = CacheAlloc(100);
  void* mark = EngineAlloc(4);
  void* freed = EngineAlloc(100);
  EngineAlloc(100);
  EngineAlloc(100);
  EngineFree(freed);
  EngineFreeAll(mark);
  EXPECT_EQ(HeapGetStats().blockCount, 2u);
  EngineFree(kept);
  CacheFree(cached);
  EXPECT_EQ(Used(), 0u);
}

TEST_F(Heaps, SweepAPartWithItsWhole) {
  void* ofRun = EngineAlloc(100);
  void* mark = EngineAlloc(4);
  void* ofFrame = EngineAlloc(100);
  void* kept = EngineAllocPart(EngineAllocPart(ofRun, 10), 10);
  EngineAllocPart(EngineAllocPart(ofFrame, 10), 10);
  EngineFreeAll(mark);
  EXPECT_EQ(HeapGetStats().blockCount, 3u);
  EngineFree(ofRun);
  EngineFree(kept);
  EXPECT_EQ(HeapGetStats().blockCount, 1u);
}

TEST_F(Heaps, ResizeABlockInItsPlaceOfTheList) {
  EngineAlloc(10);
  void* mark = EngineAlloc(10);
  auto* text = static_cast<char*>(EngineAlloc(10));
  EngineAlloc(10);
  std::strcpy(text, "unchanged");
  text = static_cast<char*>(EngineRealloc(text, 3 << 20));  // past the budget
  EXPECT_STREQ(text, "unchanged");
  EXPECT_EQ(Used(), 3 * 32u + HeapFootprint(3 << 20));
  EXPECT_EQ(HeapFreeBudget(), 0u);
  EXPECT_FALSE(HeapReserve(1));
  EXPECT_TRUE(HeapReserve(0));
  EngineFreeAll(mark);
  EXPECT_EQ(Used(), 32u);
  EXPECT_EQ(EngineRealloc(EngineRealloc(nullptr, 8), 0), nullptr);
  EXPECT_EQ(Used(), 32u);
}

TEST_F(Heaps, MakeRoomThroughThePurgeCallback) {
  static void* cached[4];
  static int purges;
  for (void*& block : cached) block = CacheAlloc(200 << 10);
  purges = 0;
  SetPurgeCallback([](uint64_t) {
    if (purges == 4) return false;
    CacheFree(cached[purges++]);
    return true;
  });
  EXPECT_NE(EngineAlloc(500 << 10), nullptr);
  EXPECT_EQ(purges, 2);
  uint64_t size = 900 << 10;
  EXPECT_NE(AllocLargestNoPurge(1000, &size), nullptr);
  EXPECT_EQ(purges, 2);
  EXPECT_EQ(EngineAlloc(800 << 10), nullptr);
  EXPECT_EQ(purges, 4);
}

TEST_F(Heaps, RefuseWhatCanNeverFit) {
  static bool purged;
  purged = false;
  SetPurgeCallback([](uint64_t) { return !std::exchange(purged, true); });
  void* block = EngineAlloc(100);
  for (const uint64_t size : {UINT64_MAX, UINT64_MAX - 15, UINT64_MAX - 31, uint64_t{1} << 63}) {
    EXPECT_EQ(EngineAlloc(size), nullptr);
    EXPECT_EQ(EngineRealloc(block, size), nullptr);
  }
  EXPECT_FALSE(purged);
  EXPECT_EQ(HeapBlockSize(block), 100u);
  EXPECT_EQ(Used(), HeapFootprint(100));
}

TEST_F(Heaps, ReserveBudget) {
  EngineAlloc(16);
  EXPECT_TRUE(HeapReserve(1000));
  EXPECT_EQ(Used(), 1032u);
  EXPECT_TRUE(HeapReserve(-400));
  EXPECT_EQ(HeapReserved(), 600u);
  EXPECT_FALSE(HeapReserve(INT64_MAX));
  EXPECT_EQ(Used(), 1u << 20);
  EXPECT_EQ(EngineAlloc(1), nullptr);
  EXPECT_FALSE(HeapReserve(INT64_MIN));
  EXPECT_EQ(HeapReserved(), 0u);
  EXPECT_EQ(Used(), 32u);
}

TEST_F(Heaps, TellTheLargestRequestThatFits) {
  for (const uint64_t budget : {1000, 1008, 1015, 1024}) {
    InitHeaps(budget);
    void* first = EngineAlloc(100);
    const uint64_t free = HeapFreeBudget();
    EXPECT_EQ(EngineAlloc(free + 1), nullptr) << budget;
    EXPECT_NE(EngineAlloc(free), nullptr) << budget;
    EXPECT_EQ(HeapFreeBudget(), 0u);
    EngineFreeAll(first);
  }
}

TEST_F(Heaps, FindTheLargestBlock) {
  uint64_t size = 4 << 20;
  void* block = AllocLargestBlock(1000, &size);
  EXPECT_EQ(HeapBlockSize(block), size);
  EXPECT_GT(size, (1u << 20) - (4u << 10) - 32);  // ten halvings leave 1/1024 of the range
  size = 4 << 20;
  EXPECT_EQ(AllocLargestBlock(1 << 20, &size), nullptr);
}

TEST(MemoryBudget, IsAShareOfThePhysicalMemory) {
  const double physical = double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE));
  const uint64_t budget = MemoryBudget(1572864);
  EXPECT_LE(double(budget), physical * 0.8);
  EXPECT_GT(budget, 1u);
  EXPECT_EQ(MemoryBudget(1 << 30), budget);
}

}  // namespace
}  // namespace engine
