#include "engine/output/pixels/pixel_sampling.h"

#include "engine/output/pixels/depth_samples.h"
#include "engine/output/pixels/line_drawing.h"
#include "engine/output/pixels/pixel_alpha.h"
#include "engine/output/pixels/sample_kernels.h"
#include "engine/runtime/band_progress.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rectangles.h"

namespace engine {

// ---- Samples that let light through ----

// Most samples are like the one before.
class AlphaAdjuster {
 public:
  uint32_t operator()(uint32_t color, uint32_t transmission) {
    if (color != lastColor || transmission != lastTransmission) {
      lastColor = color;
      lastTransmission = transmission;
      adjusted = AdjustPixelAlpha(color, transmission);
    }
    return adjusted;
  }

 private:
  uint32_t lastColor = 0, lastTransmission = 0, adjusted = 0;
};

static void ApplyTransmissionToAlpha(BandRec& band) {
  AlphaAdjuster adjust;
  for (int32_t row = 0; row < band.sampleRect.height && !errors.AbortFlag; ++row) {
    uint32_t* colors = band.colorRows[row];
    uint32_t* transmissions = band.transmissionRows[row];
    const RowExtent extent = band.ExtentOf(transmissions);
    for (int32_t column = extent.first; column < extent.end; ++column) {
      if (colors[column] == 0) continue;
      colors[column] = adjust(colors[column], transmissions[column]);
      transmissions[column] = 0;
    }
    CheckHostCallback();
  }
}

// ---- First stage: two samples on a pixel's side ----

// Reduces the samples of one row of pixels in place: each round writes the first of the rows that it reads.
static void ReducePixelRow(uint32_t** input, uint32_t** output, int32_t pixels, SampleKernel* reduce4x4,
                           SampleKernel* reduce2x2) {
  int32_t side = frame.settings.raster.samplesPerSide;
  for (; side > 4; side /= 4, input = output) {
    for (int32_t i = 0; i < side / 4 && CheckHostCallback(); ++i)
      reduce4x4({input + 4 * i, output[i], pixels * (side / 4)});
  }
  if (side != 4) return;
  for (int32_t i = 0; i < 2; ++i) reduce2x2({input + 2 * i, output[i], pixels * 2});
}

static void ReduceSamples(const BandRec& band, uint32_t** rows, SampleKernel* reduce4x4,
                          SampleKernel* reduce2x2) {
  const Rect& pixels = band.pixelRect;
  for (int32_t i = 0; i < pixels.height + 2 && !errors.AbortFlag; ++i) {
    ReducePixelRow(rows + i * frame.settings.raster.samplesPerSide, rows + 2 * i, pixels.width + 2, reduce4x4,
                   reduce2x2);
    WorkStep2(uint32_t(pixels.height), uint32_t(i + 1) / 2, FrameFacetCount());
  }
}

static void ReduceColorSamples(BandRec& band) {
  if (gammaTables.outputGamma) {
    ReduceSamples(band, band.colorRows, Reduce4x4Linear, Reduce2x2Linear);
  } else {
    ReduceSamples(band, band.colorRows, Reduce4x4, Reduce2x2);
  }
}

static void ReduceTransmissionSamples(BandRec& band) {
  ReduceSamples(band, band.transmissionRows, Reduce4x4, Reduce2x2);
}

// ---- Second stage: pixels ----

static void FilterRows(const BandRec& band, uint32_t** rows, SampleKernel* filter) {
  const Rect& pixels = band.pixelRect;
  for (int32_t i = 0; i < pixels.height && !errors.AbortFlag; ++i) {
    filter({rows + 2 * i + 1, rows[i], pixels.width});
    WorkStep2(uint32_t(pixels.height), uint32_t(pixels.height + i + 1) / 2, FrameFacetCount());
  }
}

static constexpr uint32_t kBox = 1, kAdaptive = 3;  // kinds of antialiasing; all others are windows

static SampleKernel* PlainFilter() {
  const bool dithers = frame.settings.dithering;
  if (frame.settings.raster.antialiasingKind == kBox) return dithers ? FilterBoxDither : FilterBox;
  return dithers ? FilterWindowDither : FilterWindow;
}

static SampleKernel* ColorFilter() {
  const bool linear = gammaTables.outputGamma;
  const uint32_t kind = frame.settings.raster.antialiasingKind;
  if (kind == kAdaptive) return linear ? FilterAdaptiveLinear : FilterAdaptive;
  if (!linear) return PlainFilter();
  return kind == kBox ? FilterBoxLinear : FilterWindowLinear;
}

static void FilterColorRows(BandRec& band) { FilterRows(band, band.colorRows, ColorFilter()); }
static void FilterTransmissionRows(BandRec& band) { FilterRows(band, band.transmissionRows, PlainFilter()); }

// ---- The band ----

static void SampleColors(BandRec& band) {
  const bool passesLight = frame.layeredSamples;
  if (passesLight && !frame.keepsTransmission) ApplyTransmissionToAlpha(band);
  if (frame.settings.raster.samplesPerSide == 1) return;
  if (passesLight && frame.keepsTransmission) {
    ReduceTransmissionSamples(band);
    FilterTransmissionRows(band);
  }
  ReduceColorSamples(band);
  FilterColorRows(band);
}

static void ShowProgress(const BandRec& band, const PString& title, int32_t rowCount) {
  BeginBandProgress(title, band.pixelRect, {uint32_t(rowCount), uint32_t(rowCount), 64, 128});
}

void SamplePixels(BandRec& band, const PString* suffix) {
  if (frame.settings.singleSample) {
    ShowProgress(band, TempPString("Sampling Z-Buffer"), band.sampleRect.height);
    SampleZBuffer(band);
  } else if (frame.settings.lineMode) {
    return SampleLineDrawing(band);
  } else {
    const PString& title = TempPString("Sampling Pixels");
    ShowProgress(band, suffix ? ConcatPStrings(title, *suffix) : title, band.pixelRect.height);
    if (band.hasSurfaces) SampleColors(band);
  }
  EndProgress();
}

// ---- Its place ----

int32_t SharedRows() {
  if (frame.settings.raster.antialiasing) return 2 * frame.settings.raster.samplesPerSide;
  return frame.settings.lineMode ? 1 : 0;
}

void PlaceNextBand(BandRec& band, int32_t& sampleRow, int32_t& pixelRow) {
  const Rect& raster = frame.settings.raster.sampleRect;
  const Rect& image = frame.settings.raster.imageRect;
  const int32_t step = band.capacity - SharedRows();
  const int32_t pixelStep = step >> frame.settings.raster.oversamplingShift;
  const bool isLast = sampleRow + band.capacity >= raster.bottom;
  SetRect(band.sampleRect, raster.left, sampleRow, raster.right,
          isLast ? raster.bottom : sampleRow + band.capacity);
  SetRect(band.pixelRect, image.left, pixelRow, image.right, isLast ? image.bottom : pixelRow + pixelStep);
  sampleRow += step;
  pixelRow += pixelStep;
}

}  // namespace engine
