#include "engine/frame/render_loop.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <span>
#include <utility>

#include "common/four_char_code.h"
#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/maps/frame_memory.h"
#include "engine/output/blur/motion_blur.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/output/layers/layer_capture.h"
#include "engine/output/layers/layer_images.h"
#include "engine/output/layers/layer_shading.h"
#include "engine/output/layers/layered_document.h"
#include "engine/output/output_image.h"
#include "engine/output/pixels/background.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"
#include "engine/shading/effect_rows.h"
#include "engine/shading/hidden_surfaces.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/sample_defaults.h"
#include "engine/shading/surface_shading.h"

namespace engine {

// ---- Memory ----

struct RowArray {
  uint32_t** BandRec::*rows;
  int32_t errorNumber;  // when there is no room for its pointers
};
static constexpr RowArray kRowArrays[BandRec::kRowArrays] = {{&BandRec::surfaceRows, 3},
                                                             {&BandRec::previousRows, 4},
                                                             {&BandRec::frontRows, 4},
                                                             {&BandRec::colorRows, 5},
                                                             {&BandRec::transmissionRows, 6}};

// The arrays with rows of their own. The others are the first one.
static std::span<const RowArray> SeparateRowArrays() {
  return std::span(kRowArrays).first(BandRec::RowArrays());
}

static void* AllocOrReport(uint64_t size, int32_t errorNumber) {
  void* block = EngineAlloc(size);
  if (!block && size > 0) ReportOutOfMemory(FourCC("RLOP"), errorNumber, size);
  return block;
}

static void AllocRowArrays(BandRec& band) {
  const uint64_t size = uint64_t(band.sampleRect.height) * sizeof(uint32_t*);
  for (const RowArray& array : SeparateRowArrays())
    band.*array.rows = static_cast<uint32_t**>(AllocOrReport(size, array.errorNumber));
  for (const RowArray& array : std::span(kRowArrays).subspan(SeparateRowArrays().size()))
    band.*array.rows = band.surfaceRows;
  AllocEffectRowArrays(band.sampleRect.height / frame.settings.raster.samplesPerSide);
}

static void AllocRows(BandRec& band) {
  const int32_t width = band.sampleRect.width, samples = frame.settings.raster.samplesPerSide;
  const uint64_t rowSize = uint64_t(width) * sizeof(uint32_t) + sizeof(RowExtent);
  int32_t pixelRows = band.sampleRect.height / samples;
  band.rowMemory = AllocBandRows(PixelRowSize(), SharedRows() / samples + 1, pixelRows);
  if (!band.rowMemory) return ReportOutOfMemory(FourCC("RLOP"), 7, 0);
  band.capacity = pixelRows * samples;

  auto* memory = static_cast<uint8_t*>(band.rowMemory);
  for (const RowArray& array : SeparateRowArrays()) {
    // The system clears memory when it is first touched, which takes seconds for large pictures.
    for (int32_t row = 0; row < band.capacity && CheckHostCallback(); ++row, memory += rowSize) {
      (band.*array.rows)[row] = reinterpret_cast<uint32_t*>(memory);
      band.ExtentOf((band.*array.rows)[row]) = {0, width};  // whatever the memory holds has to go
    }
  }
  PlaceEffectRows(memory, band.capacity / samples, width / samples);
}

void RlopAllocBandBuffers(BandRec& band) {
  band.sample.material = &band.material;
  SetSampleDefaults(band.sample);
  const auto samples = uint64_t(frame.settings.raster.samplesPerSide);
  band.sample.coverageMask = static_cast<uint8_t*>(AllocOrReport((samples * samples + 7) / 8, 8));
  if (band.sample.coverageMask) band.sample.coverageMask[0] = 1;  // the only sample of a pixel, or rewritten
  band.sample.lightSlots =
      static_cast<LightMapSlot*>(AllocOrReport(frame.counters.projectedMaps * sizeof(LightMapSlot), 9));
  band.sampleRect = frame.settings.raster.sampleRect;
  AllocRowArrays(band);
  if (!errors.AbortFlag) AllocRows(band);
}

void RlopFreeBandBuffers(BandRec& band) {
  for (const RowArray& array : SeparateRowArrays()) EngineFree(band.*array.rows);
  for (const RowArray& array : kRowArrays) band.*array.rows = nullptr;
  FreeEffectRowArrays();
  EngineFree(std::exchange(band.rowMemory, nullptr));
  EngineFree(std::exchange(band.sample.coverageMask, nullptr));
  EngineFree(std::exchange(band.sample.lightSlots, nullptr));
}

// ---- A band ----

// Only columns that were written hold surfaces.
static void ClearSurfaces(const BandRec& band, uint32_t** rows) {
  for (int32_t i = 0; i < band.sampleRect.height; ++i) {
    RowExtent& extent = band.ExtentOf(rows[i]);
    if (extent.first < extent.end) ClearBuffer(rows[i] + extent.first, uint64_t(extent.end - extent.first));
    extent = RowExtent();
  }
}

static void MarkWritten(const BandRec& band, uint32_t** rows) {
  for (int32_t i = 0; i < band.sampleRect.height; ++i) band.ExtentOf(rows[i]) = {0, band.sampleRect.width};
}

// Colours lie where the first layer has surfaces, and where light shows everywhere.
static void SetTransmissionExtents(const BandRec& band) {
  if (frame.visibleVolumes) return MarkWritten(band, band.transmissionRows);
  for (int32_t i = 0; i < band.sampleRect.height; ++i)
    band.ExtentOf(band.transmissionRows[i]) = band.ExtentOf(band.surfaceRows[i]);
}

// The next layer lies behind this one, and a sample never shows its first facet again.
static void KeepLayer(BandRec& band) {
  std::swap(band.surfaceRows, band.previousRows);
  if (band.layer == 1) std::swap(band.surfaceRows, band.frontRows);
}

// Once it is kept, the last layer still holds the samples that let light through.
static bool IsClearSomewhere(const BandRec& band) {
  for (int32_t i = 0; i < band.sampleRect.height; ++i) {
    const uint32_t* words = band.previousRows[i];
    const RowExtent extent = band.ExtentOf(band.previousRows[i]);
    if (std::any_of(words + extent.first, words + std::max(extent.first, extent.end),
                    [](uint32_t word) { return word != 0; }))
      return true;
  }
  return false;
}

// False when nothing lies behind them.
static bool FindSurfaces(BandRec& band, bool firstPass) {
  const bool isMoreBehind = HideSurfaces(band, firstPass);
  if (frame.globalIllumination) GillBeginBand(band.sampleRect, band.layer);
  return isMoreBehind;
}

static void ShadePass(BandRec& band, int32_t pass, bool isLast) {
  if (CapturesLayers()) LayrCaptureBand(band, pass, true, isLast);
  ShadeSurfaces(band, pass == 0);
  if (CapturesLayers()) LayrCaptureBand(band, pass, false, isLast);
}

static void RenderLayers(BandRec& band) {
  for (uint32_t** rows : {band.colorRows, band.transmissionRows}) {
    MarkWritten(band, rows);
    ClearSurfaces(band, rows);
  }
  ClearSurfaces(band, band.previousRows);
  const uint32_t limit = frame.settings.transparencyLayerLimit;
  bool isMoreBehind = true, isOnlyLight = false;
  for (uint32_t layer = 0; isMoreBehind && layer < limit; ++layer) {
    if (errors.AbortFlag) return;
    ClearSurfaces(band, band.surfaceRows);
    isMoreBehind = FindSurfaces(band, layer == 0);
    if (layer == 0) SetTransmissionExtents(band);
    if (isOnlyLight) {
      ShadeSurfaces(band, false);
    } else {
      ShadePass(band, int32_t(layer), !isMoreBehind || layer + 1 == limit);
    }
    KeepLayer(band);
    // Lights also show behind the last surface.
    if (frame.visibleVolumes && !isMoreBehind) isOnlyLight = isMoreBehind = IsClearSomewhere(band);
  }
}

static void RenderSingleLayer(BandRec& band) {
  MarkWritten(band, band.surfaceRows);  // they hold the pixels of another band
  ClearSurfaces(band, band.surfaceRows);
  FindSurfaces(band, true);
  ShadePass(band, 0, true);
}

static void RlopRenderBand(BandRec& band) {
  band.hasSurfaces = false;
  BeginEffectBand(band.sampleRect);
  if (frame.layeredSamples)
    RenderLayers(band);
  else
    RenderSingleLayer(band);
  if (!errors.AbortFlag && !frame.pass.indirectLight) SamplePixels(band, nullptr);
}

void RlopRenderNextBand(BandRec& band, int32_t& sampleRow, int32_t& pixelRow) {
  PlaceNextBand(band, sampleRow, pixelRow);
  band.sample.bandRect = band.sampleRect;
  RlopRenderBand(band);
}

// ---- The frame ----

static void StoreBand(BandRec& band, FileSpec* output) {
  if (frame.settings.vectorBlur) return MblrStoreImage(band.colorRows, band.pixelRect, band.hasSurfaces);
  if (HasFlaresOverAll()) {
    LensCompositeBackgroundFlare(band.colorRows, band.pixelRect);
    band.hasSurfaces = true;
  }
  WriteOutputRows(output, band.colorRows, band.pixelRect, band.hasSurfaces, true);
}

static void RenderBands(BandRec& band, FileSpec* output) {
  int32_t sampleRow = frame.settings.raster.sampleRect.top, pixelRow = frame.settings.raster.imageRect.top;
  for (bool goOn = !errors.AbortFlag; goOn;) {
    RlopRenderNextBand(band, sampleRow, pixelRow);
    CompositeBackground(band);
    StoreBand(band, output);
    if (CapturesLayers()) LayrEndBand(band);
    goOn = band.sampleRect.bottom < frame.settings.raster.sampleRect.bottom && CheckHostCallback();
  }
}

static void WriteBlurredFrame(FileSpec* output) {
  uint32_t** const rows = MblrRenderMotionBlur();
  if (errors.AbortFlag) return;
  const Rect& image = frame.settings.raster.imageRect;
  if (HasFlaresOverAll()) LensCompositeBackgroundFlare(rows, image);
  WriteOutputRows(output, rows, image, true, true);
}

void RlopRenderFrame(FileSpec* output) {
  RenderFlares();
  if (errors.AbortFlag) return;
  OpenOutputImage(output);
  const auto band = std::make_unique<BandRec>();
  if (!errors.AbortFlag) RlopAllocBandBuffers(*band);
  if (run.animation.showRender) PostStatusEvent(kStatusScene);
  LayrBeginCapture();
  RenderBands(*band, output);
  RlopFreeBandBuffers(*band);
  if (frame.settings.vectorBlur && !errors.AbortFlag) WriteBlurredFrame(output);
  CloseOutputImage(output);
  LayrFinishFrame();
}

}  // namespace engine
