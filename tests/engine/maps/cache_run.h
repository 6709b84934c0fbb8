#pragma once

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "engine/maps/frame_memory.h"
#include "engine/maps/images/map_cache.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "tests/support/temporary_folder.h"

// Runs of the engine as the page cache sees them, one after the other in the same folder.
class CacheRuns : public testing::Test {
 protected:
  static constexpr uint64_t kPlenty = 256 << 20;

  ~CacheRuns() override {
    engine::FreeAllHeaps();
    engine::run = engine::RunState();
    engine::AnioResetFolders();
    engine::ResetErrorState();
  }

  void BeginRun(uint64_t heapBudget = kPlenty, int32_t key = 0) {
    engine::ResetErrorState();
    engine::InitHeaps(heapBudget);
    engine::AnioSetEngineFolder((folder / "program").c_str());
    engine::AnioOpenCacheFile(nullptr, &engine::run.settings.cachePageFile);
    engine::run.cacheStamp = key;
    engine::CacbInit();
    engine::SetPurgeCallback(engine::CacbPurgeHook);
    engine::CacbLoadPageFile();
  }

  static void EndRun() {
    engine::CacbFlushAll();
    engine::CacbSavePageFile();
    engine::AnioFreeFileSpec(std::exchange(engine::run.settings.cachePageFile, nullptr));
    EXPECT_EQ(engine::HeapGetStats().blockCount, 1u);  // the last frame
    engine::FreeAllHeaps();
  }

  std::vector<uint8_t> RandomBytes(size_t count) {
    std::vector<uint8_t> bytes(count);
    for (uint8_t& byte : bytes) byte = uint8_t(random());
    return bytes;
  }

  // With pages that nobody has written yet.
  static engine::CachedMapRec* AddMap(uint32_t depthCode, int32_t width, int32_t height,
                                      uint32_t faceCount = 1) {
    const engine::TexelFormat format = engine::TexelFormatOf(depthCode);
    auto* map = engine::CacheNew<engine::CachedMapRec>();
    map->imageRect = {0, 0, height, width, width, height};
    map->depthCode = depthCode;
    map->faceCount = faceCount;
    map->tilesAcross = (width + format.tileWidth - 1) / format.tileWidth;
    const uint32_t pageCount = map->tilesAcross * ((height + format.tileRows - 1) / format.tileRows);
    map->pageRun = engine::CacbAllocRun(pageCount * faceCount);
    for (uint32_t face = 0; face < faceCount; ++face) {
      map->pages[face] = NewPages(map->pageRun->offset + face * pageCount * engine::kPageSize, pageCount);
    }
    engine::pageDirectory.maps.AddFirst(map);
    return map;
  }

  static engine::PageDesc* NewPages(uint64_t offset, uint32_t count) {
    auto* pages = static_cast<engine::PageDesc*>(engine::CacheAlloc(count * sizeof(engine::PageDesc)));
    engine::CacbInitPageRun(pages, offset, count);
    return pages;
  }

  static void Store(const engine::CachedMapRec& map, uint32_t face, const std::vector<uint8_t>& pixels) {
    engine::CacbStoreRows(map.pages[face], map.tilesAcross, pixels.data(),
                          pixels.size() / map.imageRect.height, map.imageRect.height, map.depthCode);
  }

  // Through the pages, texel by texel.
  static std::vector<uint8_t> Pixels(const engine::CachedMapRec& map, uint32_t face) {
    const engine::TexelFormat format = engine::TexelFormatOf(map.depthCode);
    std::vector<uint8_t> pixels;
    for (int32_t y = 0; y < map.imageRect.height; ++y) {
      for (int32_t x = 0; x < map.imageRect.width; ++x) {
        const uint32_t tile = y / format.tileRows * map.tilesAcross + x / format.tileWidth;
        const uint8_t* texel = engine::CacbPageBytes(map.pages[face][tile]) +
                               y % format.tileRows * format.tileRowBytes +
                               x % format.tileWidth * format.bytes;
        pixels.insert(pixels.end(), texel, texel + format.bytes);
      }
    }
    return pixels;
  }

  test_support::TemporaryFolder folder;
  std::mt19937 random{1};
};
