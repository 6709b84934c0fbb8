#include "engine/output/layers/layer_images.h"

#include <algorithm>
#include <memory>

#include "common/byte_order.h"
#include "common/saturated.h"
#include "engine/output/layers/layer_file.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/packed_rows.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/shared_tables.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

// ---- Samples ----

// Samples of one page, in rows of the band.
struct PagePart {
  const BandRec& band;
  const Rect& samples;
  const uint8_t* bytes;

  template <class WordOfRecord>
  void Fill(uint32_t** rows, WordOfRecord wordOfRecord) const {
    const int64_t recordSize = layerStore.recordSize;
    for (int32_t y = samples.top; y < samples.bottom; ++y) {
      const uint8_t* record = bytes + PlaceInLayerPage(samples.left, y);
      uint32_t* row = rows[y - band.sampleRect.top] + (samples.left - band.sampleRect.left);
      for (int32_t x = 0; x < samples.width; ++x, record += recordSize) row[x] = wordOfRecord(record);
    }
  }
};

static uint32_t OpaqueWord(uint8_t red, uint8_t green, uint8_t blue) {
  return WordOfColor({255, red, green, blue});
}

static void ShowMask(const PagePart& part, uint32_t** rows, const LayerRec& layer) {
  const LayerRec* bits = FindLayer(layer.desc.bits);
  const uint32_t place = (bits ? bits : &layer)->offset + layer.bit / 8, bit = layer.bit % 8;
  part.Fill(rows,
            [=](const uint8_t* record) { return record[place] >> bit & 1 ? WordOfColor(kOpaqueWhite) : 0; });
}

static void ShowLayer(const PagePart& part, uint32_t** rows, const LayerRec& layer) {
  const uint32_t place = layer.offset;
  switch (layer.desc.type) {
    case LayerDesc::kColor:
      return part.Fill(rows,
                       [=](const uint8_t* record) { return LoadLittleEndian<uint32_t>(record + place); });
    case LayerDesc::kOpaqueColor:
      return part.Fill(rows, [=](const uint8_t* record) {
        const uint8_t* color = record + place;
        return OpaqueWord(color[0], color[1], color[2]);
      });
    case LayerDesc::kByte:
      return part.Fill(rows, [=](const uint8_t* record) {
        const uint8_t grey = record[place];
        return OpaqueWord(grey, grey, grey);
      });
    case LayerDesc::kMasks:
      return ShowMask(part, rows, layer);
  }
}

// What passes through a sample counts only where a layer of its own tells it: else its alpha says all.
static bool FillSamples(BandRec& band, const LayerRec& layer) {
  const LayerRec* passing = frame.layeredSamples ? FindLayer(layer.transparencyLayer) : nullptr;
  if (frame.layeredSamples) {
    const RowExtent extent = passing ? RowExtent{0, band.sampleRect.width} : RowExtent();
    for (int32_t i = 0; i < band.sampleRect.height; ++i) band.ExtentOf(band.transmissionRows[i]) = extent;
  }
  return ForEachLayerPage(band.sampleRect, [&](const Rect& samples, int32_t page) {
    const PagePart part = {band, samples, LayerPageBytes(page)};
    ShowLayer(part, band.colorRows, layer);
    if (passing) ShowLayer(part, band.transmissionRows, *passing);
  });
}

// ---- Pixels ----

// Light that is added to what lies behind shines as its brightest channel says.
static void TurnToLight(ColorARGB& color) {
  const uint32_t brightest = BrightestChannel(color);
  if (color.alpha == 0 || brightest == 255) return;
  if (brightest > 0) {
    for (uint8_t* channel : {&color.red, &color.green, &color.blue})
      *channel = uint8_t(*channel * 255u / brightest);
  }
  color.alpha = uint8_t(brightest * color.alpha / 255);
}

static void DivideByMask(ColorARGB& color, uint32_t mask) {
  if (mask != 0 && mask != 255) color.alpha = uint8_t(std::min(color.alpha * 255u / mask + 1, 255u));
}

template <class Change>
static void ChangePixels(BandRec& band, Change change) {
  for (int32_t y = 0; y < band.pixelRect.height; ++y) {
    uint32_t* row = band.colorRows[y];
    for (int32_t x = 0; x < band.pixelRect.width; ++x) {
      ColorARGB color = ColorOfWord(row[x]);
      change(color, int64_t(y) * band.pixelRect.width + x);
      row[x] = WordOfColor(color);
    }
  }
}

static void SampleLayer(BandRec& band, const LayerRec& layer) {
  const Kept hasSurfaces(band.hasSurfaces);
  const Kept keepsTransmission(frame.keepsTransmission);
  band.hasSurfaces = true;
  frame.keepsTransmission = false;
  const PString& name = TempPString(layer.desc.name.View());
  SamplePixels(band, &ConcatPStrings(TempPString(" ("), name, TempPString(")")));
}

static void StoreChannel(const BandRec& band, LayerRec& layer, uint32_t channel) {
  if (errors.AbortFlag) return;
  ImageChunkDesc piece = BeginLayerPiece(layer.desc.id, band.pixelRect, channel);
  {
    PackedRows rows(OpenLayerFile(), band.pixelRect.width, band.pixelRect.height);
    for (int32_t y = 0; y < band.pixelRect.height && CheckHostCallback(); ++y) {
      const auto* bytes = reinterpret_cast<const uint8_t*>(band.colorRows[y]) + channel;
      rows.Add([=](int32_t x) { return bytes[x * sizeof(uint32_t)]; });
    }
  }
  EndLayerPiece(piece);
  if (!layer.pieces.Append(piece)) ReportOutOfMemory(kTag, 1, 0);
}

// `mask` holds the alphas of the folder's mask, or nothing.
static void StorePixels(BandRec& band, LayerRec& layer, const uint8_t* mask) {
  if (layer.Has(LayerDesc::kOpaque)) {
    ChangePixels(band, [](ColorARGB& color, int64_t) { color.alpha = 255; });
  } else if (layer.Has(LayerDesc::kAdditive)) {
    ChangePixels(band, [](ColorARGB& color, int64_t) { TurnToLight(color); });
  }
  if (mask && layer.Has(LayerDesc::kDividedByFolderMask))
    ChangePixels(band, [=](ColorARGB& color, int64_t pixel) { DivideByMask(color, mask[pixel]); });
  const uint32_t channelCount = layer.Has(LayerDesc::kFolderMask) ? 1 : 4;
  for (uint32_t channel = 0; channel < channelCount; ++channel) StoreChannel(band, layer, channel);
}

void StoreLayerSamples(BandRec& band, LayerRec& layer) {
  SampleLayer(band, layer);
  StorePixels(band, layer, nullptr);
}

// ---- Folders ----

using Alphas = std::unique_ptr<uint8_t[], decltype(&EngineFree)>;

static Alphas CopyAlphas(BandRec& band) {
  const uint64_t size = uint64_t(band.pixelRect.width) * uint64_t(band.pixelRect.height);
  Alphas alphas(static_cast<uint8_t*>(EngineAlloc(size)), EngineFree);
  if (alphas) {
    ChangePixels(band, [&](const ColorARGB& color, int64_t pixel) { alphas[pixel] = color.alpha; });
  } else {
    ReportOutOfMemory(kTag, 1, size);
  }
  return alphas;
}

static bool IsCaptured(const LayerRec& layer) {
  return layer.Has(LayerDesc::kImage | LayerDesc::kImageWithMasks) && !layer.Has(LayerDesc::kPostProcessed);
}

// The mask comes first: layers on both sides of it may need it.
static void StoreFolder(BandRec& band, LayerFolderRec& folder) {
  Alphas mask(nullptr, EngineFree);
  LayerRec* const maskLayer = FolderMask(folder);
  if (maskLayer && IsCaptured(*maskLayer) && FillSamples(band, *maskLayer)) {
    SampleLayer(band, *maskLayer);
    mask = CopyAlphas(band);
    StorePixels(band, *maskLayer, nullptr);
  }
  for (LayerRec& layer : folder.layers) {
    if (!IsCaptured(layer) || layer.Has(LayerDesc::kFolderMask)) continue;
    if (!FillSamples(band, layer)) return;
    SampleLayer(band, layer);
    StorePixels(band, layer, mask.get());
  }
}

void LayrEndBand(BandRec& band) {
  if (errors.AbortFlag || !OpenLayerFile()) return;
  const Kept randomState(tables.EngineRandomState);  // the frame's own picture is the same without layers
  for (LayerFolderRec& folder : layerStore.folders) StoreFolder(band, folder);
}

// ---- Whole pixels ----

static bool TakesWholePixels() { return LayrIsActive() && !errors.AbortFlag && OpenLayerFile(); }

static ImageChunkDesc BeginWholePiece(uint32_t kind, const Rect& image) {
  const int64_t size = int64_t(image.width) * image.height * int64_t(sizeof(uint32_t));
  return BeginLayerPiece(kind, image, ImageChunkDesc::kWholePixels, size);
}

void LayrWriteGlowRow(const uint32_t* row, const Rect& image, int32_t rowNumber) {
  if (!TakesWholePixels()) return;
  if (rowNumber == image.top) BeginWholePiece(kGlowPiece, image);
  BfioWriteBytes(OpenLayerFile(), row, uint64_t(image.width) * sizeof *row);
}

static ColorARGB ToColor(const BlurredPixel& pixel) {
  const float share = pixel.coverage > 0.001f ? pixel.coverage : 1;
  const auto toByte = [](float value) { return Saturated<uint8_t>(value * 255); };
  return {toByte(pixel.coverage), toByte(pixel.red / share), toByte(pixel.green / share),
          toByte(pixel.blue / share)};
}

void LayrWriteBlurRow(const BlurredPixel* row, const Rect& image, int32_t rowNumber) {
  if (!TakesWholePixels()) return;
  if (rowNumber == image.top) {
    const ImageChunkDesc piece = BeginWholePiece(kBlurPiece, image);
    // Otherwise a later command finds it in the file.
    if (layerStore.document && !AddWholePiece(kBlurPiece, piece)) return ReportOutOfMemory(kTag, 1, 0);
  }
  for (int32_t x = 0; x < image.width; ++x) {
    const ColorARGB color = ToColor(row[x]);
    BfioWriteBytes(OpenLayerFile(), &color, sizeof color);
  }
}

}  // namespace engine
