#include "engine/output/layers/layer_processing.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <utility>

#include "engine/maps/frame_memory.h"
#include "engine/output/layers/layer_images.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layer_view.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/shading/shaders/shader_state.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

using plugin_protocol::ProcLayersRecord;

static bool IsProcessed(const LayerRec& layer) {
  return layer.Has(LayerDesc::kPostProcessed) && layer.shader &&
         layer.shader->call.needFlags & kShaderProcessesLayers && layer.shader->module->procLayers;
}

template <class Visit>
static void ForEachProcessedLayer(Visit visit) {
  for (LayerFolderRec& folder : layerStore.folders) {
    for (LayerRec& layer : folder.layers) {
      if (IsProcessed(layer) && !errors.AbortFlag) visit(layer);
    }
  }
}

// ---- Rows ----

// A band without surfaces, for as many rows of the frame as free memory allows.
class Slice : public BandRec {
 public:
  Slice() {
    sampleRect = frame.settings.raster.sampleRect;
    colorRows = NewPointers(5);
    transmissionRows = frame.layeredSamples ? NewPointers(6) : colorRows;
    if (!errors.AbortFlag) AllocRows();
  }
  ~Slice() {
    EngineFree(rowMemory);
    if (transmissionRows != colorRows) EngineFree(transmissionRows);
    EngineFree(colorRows);
  }
  Slice(const Slice&) = delete;

  void Clear() {
    for (int32_t i = 0; i < sampleRect.height; ++i) {
      std::fill_n(transmissionRows[i], sampleRect.width, kNoTransmission);
      std::fill_n(colorRows[i], sampleRect.width, 0);
      ExtentOf(transmissionRows[i]) = {0, sampleRect.width};
    }
  }

 private:
  static uint32_t** NewPointers(int32_t errorNumber) {
    const uint64_t size = uint64_t(frame.settings.raster.sampleRect.height) * sizeof(uint32_t*);
    auto** rows = static_cast<uint32_t**>(EngineAlloc(size));
    if (!rows) ReportOutOfMemory(kTag, errorNumber, size);
    return rows;
  }

  void AllocRows() {
    const uint64_t rowSize = uint64_t(sampleRect.width) * sizeof(uint32_t) + sizeof(RowExtent);
    const int32_t samples = frame.settings.raster.samplesPerSide;
    const uint64_t pixelRowSize = rowSize * uint64_t(samples) * (frame.layeredSamples ? 2 : 1);
    int32_t pixelRows = sampleRect.height / samples;
    rowMemory = AllocBandRows(pixelRowSize, SharedRows() / samples + 1, pixelRows);
    if (!rowMemory) return ReportOutOfMemory(kTag, 7, 0);
    capacity = pixelRows * samples;
    auto* memory = static_cast<uint8_t*>(rowMemory);
    const auto nextRow = [&] { return reinterpret_cast<uint32_t*>(std::exchange(memory, memory + rowSize)); };
    for (int32_t i = 0; i < capacity; ++i) {
      colorRows[i] = nextRow();
      if (frame.layeredSamples) transmissionRows[i] = nextRow();
    }
  }
};

// ---- A shader's work ----

// What its rows go to, during a call.
struct LayerProcessing {
  Slice* slice = nullptr;
  const ProcLayersRecord* record = nullptr;
  bool isShown = false;
  ProgressMeter progress = {};
};
static LayerProcessing processing;

static void ShowProgress(const Slice& slice) {
  const plugin_protocol::Text& status = processing.record->status;
  const std::string title(status.characters, status.length);
  const auto rows = uint32_t(slice.sampleRect.height);
  ProgressMeterBegin(processing.progress, title.c_str(), "Line", rows, rows);
  processing.isShown = true;
}

static int32_t LayrProcLineCallback(int32_t row, const void* colors, const void* transmissions) {
  if (!processing.slice) return -1;
  const Slice& slice = *processing.slice;
  const Rect& samples = slice.sampleRect;
  if (row < samples.top || row >= samples.bottom) return -1;
  if (!processing.isShown) ShowProgress(slice);
  const auto copy = [&](uint32_t** rows, const void* words) {
    if (words) std::memcpy(rows[row - samples.top], words, uint64_t(samples.width) * sizeof(uint32_t));
  };
  copy(slice.colorRows, colors);
  if (frame.layeredSamples) copy(slice.transmissionRows, transmissions);
  return ProgressMeterAdd(processing.progress, 1) ? 0 : -1;
}

static bool CallShader(Slice& slice, const LayerRec& layer) {
  ShaderRec& shader = *layer.shader;
  ProcLayersRecord record;
  record.instance = shader.call.instance;
  record.view = LayerViewOf(slice);
  record.layer = layer.desc.id;
  record.hasTransmission = frame.layeredSamples;
  record.putRow = LayrProcLineCallback;
  processing = {.slice = &slice, .record = &record};
  const ShaderCallScope scope(shader, nullptr);
  const int32_t result = CallOutside(shader.module->procLayers, &record);
  if (processing.isShown) EndProgress();
  processing = LayerProcessing();
  if (result != 0) ReportOutOfMemory(kTag, 22, 0);
  return !errors.AbortFlag;
}

// ---- The frame ----

void ProcessLayers() {
  bool isWanted = false;
  ForEachProcessedLayer([&](const LayerRec&) { isWanted = true; });
  if (!isWanted) return;
  FreeLayerPages();  // slices can have their memory
  const auto slice = std::make_unique<Slice>();
  const int32_t bottom = frame.settings.raster.sampleRect.bottom;
  int32_t sampleRow = frame.settings.raster.sampleRect.top, pixelRow = frame.settings.raster.imageRect.top;
  while (!errors.AbortFlag) {
    PlaceNextBand(*slice, sampleRow, pixelRow);
    ForEachProcessedLayer([&](LayerRec& layer) {
      slice->Clear();
      if (CallShader(*slice, layer)) StoreLayerSamples(*slice, layer);
    });
    if (slice->sampleRect.bottom >= bottom) return;
  }
}

}  // namespace engine
