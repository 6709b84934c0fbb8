#include <algorithm>
#include <vector>

#include "engine/output/commands/finished_frames.h"
#include "engine/output/commands/frame_effects.h"
#include "engine/output/output_image.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"

// Blurs what moves between the frames of a file.
namespace engine {

// ---- The mean of frames ----

// 1, 2, .. and as soon as the ramp is over all the same, until it goes down again.
static uint64_t WeightOfFrame(uint64_t number, uint64_t frameCount, uint64_t ramp) {
  return std::min({number + 1, frameCount - number, ramp + 1});
}

// Colours count as much as they cover.
static uint32_t MixPixels(uint32_t oldWord, uint64_t oldWeight, uint32_t newWord, uint64_t newWeight) {
  const ColorARGB old = ColorOfWord(oldWord), added = ColorOfWord(newWord);
  const uint64_t oldShare = oldWeight * old.alpha, newShare = newWeight * added.alpha;
  const uint64_t both = oldShare + newShare;
  if (both == 0) return oldWord;
  const auto mix = [=](uint8_t a, uint8_t b) { return uint8_t((oldShare * a + newShare * b) / both); };
  return WordOfColor({uint8_t(both / (oldWeight + newWeight)), mix(old.red, added.red),
                      mix(old.green, added.green), mix(old.blue, added.blue)});
}

static void BlurFrames(FileSpec* file, NativeFrame picture, FrameFormat format, uint32_t frameCount,
                       uint32_t ramp, uint32_t** rows) {
  constexpr uint32_t kProgress = 256;
  BeginProgress(TempPString("Blurring Frames"), TempPString("Frame"), 0, int32_t(frameCount - 1), 0,
                kProgress, 0);
  ramp = std::min(ramp, frameCount / 2);
  std::vector<uint32_t> added(size_t(format.width));
  uint64_t weightBefore = 0;
  for (uint32_t i = 0; i < frameCount && !errors.AbortFlag; ++i) {
    if (i > 0) picture = ReadFinishedFrame(file, format);
    const uint64_t weight = WeightOfFrame(i, frameCount, ramp);
    for (int32_t y = 0; y < format.height && !errors.AbortFlag; ++y) {
      ReadNativeRow(file, picture, false, i == 0 ? rows[y] : added.data());
      for (int32_t x = 0; i > 0 && x < format.width; ++x) {
        uint32_t& mean = rows[y][x];
        if (mean != added[x]) mean = MixPixels(mean, weightBefore, added[x], weight);
      }
      const double framesDone = i + double(y) / format.height;
      WorkStep(uint32_t(framesDone * kProgress / frameCount), int32_t(i));
    }
    weightBefore += weight;
  }
  EndProgress();
}

// ---- The command ----

void MblrBlurFrames(FileSpec* source, FileSpec* output, uint32_t ramp) {
  FrameFormat format;
  NativeFrame first;
  if (!BfioOpenRead(source)) return;
  const uint32_t frameCount = ReadBlurHeader(source, format, first);
  if (errors.AbortFlag) return BfioCloseRead(source);  // perhaps a file of somebody else

  const uint64_t rowSize = uint64_t(format.width) * sizeof(uint32_t);
  uint8_t** blocks = AllocBlockArray(uint32_t(format.height), rowSize);
  auto** rows = reinterpret_cast<uint32_t**>(blocks);
  if (!rows) ReportOutOfMemory(FourCC("MBLR"), 26, rowSize * uint64_t(format.height));
  if (rows) BlurFrames(source, first, format, frameCount, ramp, rows);
  BfioCloseReadDelete(source);
  if (!errors.AbortFlag) {
    WriteResult(output, first, [=](FileSpec* image) {
      WriteOutputRows(image, rows, frame.settings.raster.imageRect, true, true);
    });
  }
  FreeBlockArray(blocks, uint32_t(format.height));
}

}  // namespace engine
