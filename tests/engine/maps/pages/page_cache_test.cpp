#include <cstring>
#include <span>

#include "engine/maps/map_records.h"
#include "engine/maps/pages/paged_rectangle.h"
#include "tests/engine/maps/cache_run.h"

using namespace engine;

using PageCache = CacheRuns;

// Pages against plain bytes, while other allocations take frames away and give them back.
TEST_F(PageCache, KeepsWhatIsWrittenHoweverFewFramesThereAre) {
  constexpr uint32_t kPages = 60;
  for (const uint64_t heapBudget : {40'000u, 150'000u, 600'000u, 100'000'000u}) {
    SCOPED_TRACE(heapBudget);
    BeginRun(heapBudget);
    CacbSetFrameBudget();
    std::vector<PageDesc> pages(kPages);
    std::vector<uint8_t> model(kPages * kPageSize);
    CacbInitPageRun(pages.data(), CacbAllocRun(kPages)->offset, kPages);
    void* other = nullptr;
    for (int i = 0; i < 20'000; ++i) {
      const uint32_t page = random() % kPages, place = random() % (kPageSize - 100);
      uint8_t* expected = &model[page * kPageSize + place];
      if (random() % 3 == 0) {
        const std::vector<uint8_t> bytes = RandomBytes(random() % 100);
        std::copy(bytes.begin(), bytes.end(), expected);
        std::copy(bytes.begin(), bytes.end(), CacbPageForWrite(pages[page]) + place);
      } else {
        ASSERT_EQ(std::memcmp(CacbPageBytes(pages[page]) + place, expected, 100), 0) << i;
      }
      if (i % 200 == 0) {
        EngineFree(other);
        other = EngineAlloc(random() % (heapBudget / 3));
        EXPECT_NE(other, nullptr);
      }
      if (i % 1000 == 0) CacbSetFrameBudget();
    }
    EngineFree(other);
    EXPECT_FALSE(errors.AbortFlag);
    CacbFlushAll();
    AnioFreeFileSpec(run.settings.cachePageFile);
    const std::string file = folder.Read("CachePageFile");
    EXPECT_EQ(file.compare(kPageSize, model.size(), std::string(model.begin(), model.end())), 0);
    FreeAllHeaps();
  }
}

TEST_F(PageCache, NeverGivesUpItsLastFrame) {
  BeginRun(40'000);
  PageDesc page;
  CacbInitPageRun(&page, CacbAllocRun(1)->offset, 1);
  *CacbPageForWrite(page) = 7;
  EXPECT_EQ(EngineAlloc(30'000), nullptr);
  EXPECT_EQ(*CacbPageBytes(page), 7);

  FreeAllHeaps();
  InitHeaps(10'000);
  CacbInit();
  EXPECT_TRUE(errors.AbortFlag);
}

TEST_F(PageCache, GoesOnWithoutWritingWhenTheRunStops) {
  BeginRun();
  const std::span<PageDesc> pages(AddMap(32, 250, 250)->pages[0], 16);
  for (PageDesc& page : pages) CacbPageForWrite(page);
  errors.AbortFlag = true;
  for (int round = 0; round < 3; ++round) {
    for (PageDesc& page : pages) EXPECT_NE(CacbPageForWrite(page), nullptr);
  }
  EndRun();
  EXPECT_FALSE(folder.Has("CachePageFile"));
}

TEST_F(PageCache, SpreadsRowsOverTiles) {
  BeginRun();  // with a single frame
  for (const uint32_t depthCode : {8, 16, 32, 48, 65}) {
    for (const auto& [width, height] : {std::pair{1, 1}, {64, 42}, {300, 43}, {257, 130}}) {
      const CachedMapRec& map = *AddMap(depthCode, width, height);
      const std::vector<uint8_t> pixels = RandomBytes(size_t(width * height) * BytesPerPixel(depthCode));
      Store(map, 0, pixels);
      EXPECT_EQ(Pixels(map, 0), pixels) << depthCode << ' ' << width;
    }
  }
}

TEST_F(PageCache, MergesAMatteIntoTheAlpha) {
  BeginRun();
  const CachedMapRec& map = *AddMap(32, 100, 70);
  std::vector<uint8_t> pixels = RandomBytes(100 * 70 * 4);
  const std::vector<uint8_t> matte = RandomBytes(pixels.size());
  Store(map, 0, pixels);
  CacbStoreChannelRows(map.pages[0], map.tilesAcross, matte.data(), 400, 70);
  for (size_t i = 0; i < pixels.size(); i += 4) pixels[i] = matte[i];
  EXPECT_EQ(Pixels(map, 0), pixels);
}

TEST_F(PageCache, ReadsAndWritesRectanglesPastTheFrames) {
  BeginRun(4'000'000);
  CacbSetFrameBudget();
  for (const uint32_t depthCode : {8, 32, 49, 64}) {
    constexpr int32_t kWidth = 700, kHeight = 300;
    const uint32_t texelBytes = BytesPerPixel(depthCode);
    MapImageRec image;
    image.cachedMap = AddMap(depthCode, kWidth, kHeight, 6);
    Store(*image.cachedMap, 3, RandomBytes(size_t{kWidth * kHeight} * texelBytes));
    const std::vector<uint8_t> pixels = RandomBytes(size_t{kWidth * kHeight} * texelBytes);
    ASSERT_TRUE(TcnvWriteRect(image, 3, pixels.data()));
    EXPECT_EQ(Pixels(*image.cachedMap, 3), pixels);

    for (int i = 0; i < 50; ++i) {
      const int32_t left = random() % kWidth, top = random() % kHeight;
      const int32_t right = left + 1 + random() % (kWidth - left),
                    bottom = top + 1 + random() % (kHeight - top);
      const Rect part = {top, left, bottom, right, right - left, bottom - top};
      uint8_t* read = TcnvReadRect(image, 3, i == 0 ? nullptr : &part);
      ASSERT_NE(read, nullptr);
      const Rect& shown = i == 0 ? image.cachedMap->imageRect : part;
      const size_t rowBytes = size_t(shown.width) * texelBytes;
      for (int32_t y = 0; y < shown.height; ++y) {
        const size_t place = (size_t(shown.top + y) * kWidth + shown.left) * texelBytes;
        ASSERT_EQ(std::memcmp(read + y * rowBytes, &pixels[place], rowBytes), 0) << depthCode << ' ' << i;
      }
      EngineFree(read);
      CacbPageBytes(image.cachedMap->pages[3][random() % 15]);  // changes what is in memory
    }
    uint8_t* unwritten = TcnvReadRect(image, 0, nullptr);
    ASSERT_NE(unwritten, nullptr);
    EXPECT_EQ(std::count(unwritten, unwritten + pixels.size(), 0), ptrdiff_t(pixels.size()));
    EngineFree(unwritten);
  }
}
