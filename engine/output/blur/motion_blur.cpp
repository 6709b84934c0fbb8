#include "engine/output/blur/motion_blur.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/output/blur/motion_smears.h"
#include "engine/output/layers/layer_images.h"
#include "engine/runtime/band_progress.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/motion_image.h"

namespace engine {

static const Rect& Image() { return frame.settings.raster.imageRect; }

// ---- While the frame is rendered ----

void RfrmAllocBlurBuffer() {
  if (!frame.settings.vectorBlur) return;
  const int32_t width = Image().width + 2;
  const uint64_t size = uint64_t(width) * uint64_t(Image().height + 2) * sizeof(MotionVector);
  motionImage = {static_cast<MotionVector*>(EngineAlloc(size)), width};
  if (!motionImage.pixels) return ReportOutOfMemory(FourCC("RFRM"), 1, size);
  ClearBuffer(motionImage.pixels, size / sizeof(uint32_t));
}

void MblrStoreImage(uint32_t** rows, const Rect& band, bool hasPixels) {
  BeginBandProgress(TempPString("Storing Image"), band,
                    {.total = uint32_t(band.height), .color = 0, .nextColor = 64});
  for (int32_t i = 0; hasPixels && i < band.height && !errors.AbortFlag; ++i) {
    MotionVector* pixels = motionImage.Row(band.top - Image().top + i);
    for (int32_t column = 0; column < band.width; ++column) pixels[column].color = rows[i][column];
    WorkStep2(uint32_t(band.height), uint32_t(i + 1), FrameFacetCount());
  }
  EndProgress();
}

// ---- Passes over the whole frame ----

template <class Work>
static void ForEachRow(const char* title, uint32_t color, uint32_t nextColor, int32_t rowCount, Work work) {
  const auto height = uint32_t(Image().height);
  BeginProgress2(
      TempPString(title), TempPString("Scanline"), 0, int32_t(height), 0,
      {.total1 = height, .total2 = height, .segmentEnd = height, .colorWords = {color, nextColor, 0, 255}});
  for (int32_t row = 0; row < rowCount && !errors.AbortFlag; ++row) {
    work(row);
    WorkStep2(uint32_t(row + 1), uint32_t(row + 1), row + 1);
  }
  EndProgress();
}

// ---- Movement of pixels ----

// What has passed close to the camera comes from far away. There nobody sees how thin its light gets.
static void LimitWay(MotionVector& way) {
  if (!std::isfinite(way.dx) || !std::isfinite(way.dy)) way.dx = way.dy = 0;  // the scene may be damaged
  const auto farthest = float(4 * std::max(Image().width, Image().height));
  const float longest = std::max(std::abs(way.dx), std::abs(way.dy));
  if (longest <= farthest) return;
  way.dx *= farthest / longest;
  way.dy *= farthest / longest;
}

// In pixels, and smooth: the mean of the movements around the pixel. What stands still does not count, so
// that edges, which hold something of the moving surface, move with it.
static void SmoothMovement(int32_t column, int32_t row) {
  const int32_t columns = column < Image().width ? 3 : 2, rows = row < Image().height ? 3 : 2;
  float dx = 0, dy = 0;
  int count = 0;
  for (int32_t i = 0; i < rows; ++i) {
    const MotionVector* vectors = motionImage.Row(row + i) + column;
    for (int32_t k = 0; k < columns; ++k) {
      if (!vectors[k].IsMoving()) continue;
      dx += vectors[k].dx;
      dy += vectors[k].dy;
      ++count;
    }
  }
  // No later pixel reads this one's movement.
  MotionVector& smooth = motionImage.Row(row)[column];
  const float scale = count ? 1.0f / float(frame.settings.raster.samplesPerSide) / float(count) : 0;
  smooth.dx = dx * scale;
  smooth.dy = dy * scale;
  LimitWay(smooth);
  if (count && !smooth.IsMoving()) smooth.dx = 1e-10f;
}

static void ComputeMotion() {
  ForEachRow("Computing Motion Blur", 192, 255, Image().height + 1, [](int32_t row) {
    for (int32_t column = 0; column <= Image().width; ++column) SmoothMovement(column, row);
  });
}

// ---- Sums ----

static void* AllocOrReport(uint64_t size) {
  void* block = EngineAlloc(size);
  if (!block) ReportOutOfMemory(FourCC("MBLR"), 1, size);
  return block;
}

static uint16_t ContentOf(const MotionVector& pixel) {
  const uint8_t alpha = ColorOfWord(pixel.color).alpha;
  return alpha == 0 || pixel.IsMoving() ? alpha : kStandsStill;
}

// False without memory.
static bool ExpandMotionRows(SmearImage& smears) {
  const auto width = uint64_t(motionImage.width), count = width * uint64_t(Image().height);
  smears.sums =
      static_cast<BlurredPixel*>(AllocOrReport(count * (sizeof(*smears.sums) + sizeof(*smears.contents))));
  if (!smears.sums) return false;
  smears.contents = reinterpret_cast<uint16_t*>(smears.sums + count);
  ForEachRow("Expanding Motion Blur", 128, 192, Image().height, [&](int32_t row) {
    const MotionVector* pixels = motionImage.Row(row);
    std::fill_n(smears.sums + uint64_t(row) * width, width, BlurredPixel());
    std::transform(pixels, pixels + width, smears.contents + uint64_t(row) * width, ContentOf);
  });
  return true;
}

static void DrawMotion(const SmearImage& smears) {
  ForEachRow("Drawing Motion Blur", 64, 128, Image().height, [&](int32_t row) {
    Smearer smearer(smears);
    const MotionVector* pixels = motionImage.Row(row);
    for (int32_t column = 0; column < Image().width && CheckHostCallback(); ++column) {
      if (pixels[column].IsMoving()) smearer.SmearPixel(column, row);
    }
  });
}

// ---- The finished picture ----

static uint8_t LimitedByte(uint32_t value) { return uint8_t(std::min(value, 255u)); }

// The smear lies over what stands still, or over what its surface has uncovered. Some of its coverage may
// come from beside the picture, where the sums know nothing.
static uint32_t BlendedColor(const BlurredPixel& smear, float coverage, ColorARGB behind,
                             uint32_t leastCoverage, uint32_t dither) {
  constexpr float kOne = 255 << 16;
  const auto channel = [&](float sum) { return (uint32_t(sum * kOne / smear.coverage) + dither) >> 16; };
  const uint32_t red = channel(smear.red), green = channel(smear.green), blue = channel(smear.blue);
  if (coverage >= 1) return WordOfColor({255, LimitedByte(red), LimitedByte(green), LimitedByte(blue)});

  const uint32_t share = (uint32_t(coverage * kOne) + dither) >> 16;
  const uint32_t alpha = std::max<uint32_t>(share, behind.alpha);
  const auto finalAlpha = uint8_t(std::max(alpha, leastCoverage));
  if (finalAlpha == 0) return 0;
  if (behind.alpha == 0)
    return WordOfColor({finalAlpha, LimitedByte(red), LimitedByte(green), LimitedByte(blue)});
  const uint32_t rest = (256 - share) * behind.alpha >> 8;
  const uint32_t whole = (alpha + share + rest) / 2;
  const auto blend = [&](uint32_t back, uint32_t front) {
    return LimitedByte((back * rest + front * share) / whole);
  };
  return WordOfColor(
      {finalAlpha, blend(behind.red, red), blend(behind.green, green), blend(behind.blue, blue)});
}

// In place: the words are shorter than the sums.
static uint32_t* ConvertMotionRow(BlurredPixel* sums, const MotionVector* pixels, int32_t width) {
  auto* words = reinterpret_cast<uint32_t*>(sums);
  RandomNumbers random;
  for (int32_t column = 0; column < width; ++column) {
    const MotionVector& pixel = pixels[column];
    const BlurredPixel smear = sums[column];
    const bool isMoving = pixel.IsMoving();
    const uint32_t behind = isMoving ? pixel.colorBehind : pixel.color;
    const float coverage = smear.coverage + (isMoving ? pixel.CoverageFromOutside() : 0);
    words[column] = smear.coverage == 0
                        ? behind
                        : BlendedColor(smear, coverage, ColorOfWord(behind),
                                       isMoving ? uint32_t(pixel.AlphaMet()) : 0, random.Draw(16));
  }
  return words;
}

static uint32_t** ConvertMotionRows(BlurredPixel* sums) {
  auto** rows = static_cast<uint32_t**>(AllocOrReport(uint64_t(Image().height) * sizeof(uint32_t*)));
  if (!rows) return nullptr;
  ForEachRow("Converting Motion Blur", 32, 64, Image().height, [&](int32_t row) {
    BlurredPixel* const rowSums = sums + int64_t(row) * motionImage.width;
    if (CapturesLayers()) LayrWriteBlurRow(rowSums, Image(), row);
    rows[row] = ConvertMotionRow(rowSums, motionImage.Row(row), Image().width);
  });
  return rows;
}

uint32_t** MblrRenderMotionBlur() {
  SmearImage smears;
  ComputeMotion();
  if (errors.AbortFlag || !ExpandMotionRows(smears)) return nullptr;
  DrawMotion(smears);
  return errors.AbortFlag ? nullptr : ConvertMotionRows(smears.sums);
}

}  // namespace engine
