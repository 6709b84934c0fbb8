#include "engine/output/pictures/z_buffer.h"

#include <bit>
#include <limits>
#include <set>

#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "tests/engine/maps/map_files.h"

namespace engine {
namespace {

uint32_t DepthAt(int32_t x, int32_t y) { return std::bit_cast<uint32_t>(-1 / float(1 + x + 100 * y)); }

// Renders of 100 x 70 pixels, in bands that end within tiles.
class ZBuffer : public MapFiles {
 protected:
  ZBuffer() {
    SetPicture(100, 70, 0);
    frame.settings.depthMode = frame.settings.singleSample = true;
    SetRect(frame.settings.raster.sampleRect, -50, -35, 50, 35);
  }

  static const RecordList<ShadowBufferRec>& Buffers() { return pageDirectory.shadowBuffers; }

  static float Stored(const ShadowBufferRec& buffer, uint32_t page, uint32_t index) {
    float depth;
    std::memcpy(&depth, CacbPageBytes(buffer.pages[page]) + index * sizeof depth, sizeof depth);
    return depth;
  }
};

TEST_F(ZBuffer, PutsEachDepthInItsTile) {
  FileSpec* file = Spec("shadow");
  OpenOutputImage(file);
  WriteBand(file, 0, 30, DepthAt);
  WriteBand(file, 30, 40, nullptr);
  WriteBand(file, 40, 70, DepthAt);
  samplingState.minimumDepth = -1;
  samplingState.maximumDepth = -0.5f;
  CloseOutputImage(file);
  ASSERT_EQ(Error(), "");
  ASSERT_EQ(Buffers().count, 1u);
  const ShadowBufferRec& buffer = *Buffers().head;
  EXPECT_EQ(buffer.rect, frame.settings.raster.sampleRect);
  EXPECT_EQ(buffer.nearest, -1);
  EXPECT_EQ(buffer.farthest, -0.5f);
  EXPECT_EQ(Stored(buffer, 3, 1), std::bit_cast<float>(DepthAt(65, 64)));
  EXPECT_EQ(Stored(buffer, 0, 64 * 29 + 63), std::bit_cast<float>(DepthAt(63, 29)));
  EXPECT_EQ(Stored(buffer, 1, 64 * 30), 0);
  EXPECT_EQ(Stored(buffer, 2, 64 * 6), 0);  // below the last row
  EXPECT_FALSE(folder.Has("shadow"));
}

TEST_F(ZBuffer, StartsWithARangeOfItsOwn) {
  samplingState.minimumDepth = -100;
  samplingState.maximumDepth = 100;
  ZBufferBegin(Spec("shadow"));
  EXPECT_EQ(samplingState.minimumDepth, 0);
  EXPECT_EQ(samplingState.maximumDepth, -std::numeric_limits<float>::infinity());
  ZBufferEnd(nullptr);
}

TEST_F(ZBuffer, IsForgottenWhenItsRenderStops) {
  FileSpec* file = Spec("shadow");
  WritePicture("other", DepthAt);
  for (int stop = 0; stop < 3; ++stop) {
    for (int step = 0; step < 3; ++step) {
      if (step == stop) errors.AbortFlag = true;
      if (step == 0) OpenOutputImage(file);
      if (step == 1) WriteBand(file, 0, 70, DepthAt);
      if (step == 2) CloseOutputImage(file);
    }
    ResetErrorState();
    EXPECT_EQ(Buffers().count, 1u) << stop;
  }
}

TEST_F(ZBuffer, NeedsMemory) {
  CacbSetPurgeLock(true);
  FileSpec* file = Spec("shadow");
  std::set<std::string> seen;
  for (int64_t left = 0; left < 1000; left += 16) {
    const int64_t taken = int64_t(HeapFreeBudget()) - left;
    HeapReserve(taken);
    OpenOutputImage(file);
    CloseOutputImage(file);
    HeapReserve(-taken);
    seen.insert(Error());
    EXPECT_EQ(Buffers().count, Error().empty());
    ResetErrorState();
    ShdoDropBuffersOfFile(file);
  }
  EXPECT_EQ(seen, (std::set<std::string>{"", "CACB 1", "WRTI 1", "WRTI 5"}));
}

}  // namespace
}  // namespace engine
