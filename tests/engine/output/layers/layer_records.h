#pragma once

#include <cstring>
#include <span>
#include <string>
#include <utility>

#include "engine/output/layers/layer_capture.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/color_word.h"
#include "tests/engine/maps/cache_run.h"

namespace engine {

using plugin_protocol::LayerId;

// A band whose layers take the values that a test gives them.
class LayerRecordsTest : public CacheRuns {
 protected:
  LayerRecordsTest() { Renew(); }
  ~LayerRecordsTest() override { End(); }

  void Renew(uint64_t heapBudget = kPlenty) {
    End();
    BeginRun(heapBudget);
    CacbSetFrameBudget();
    layerStore.isActive = true;
    NewLayerFolder(PString());
  }
  static void End() {
    FreeLayerRecords();
    FreeLayerStore();
    AnioFreeFileSpec(std::exchange(run.settings.cachePageFile, nullptr));
    FreeAllHeaps();
  }

  // In the last folder. Others may move.
  static LayerId Add(LayerDesc desc) {
    const LayerRec* layer = AddLayer(*(layerStore.folders.end() - 1), desc);
    EXPECT_NE(layer, nullptr);
    return layer ? layer->desc.id : 0;
  }
  static LayerId AddRaw(uint32_t size) { return Add({.type = 100, .size = size}); }

  void BeginBand(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    SetRect(band.sampleRect, left, top, right, bottom);
    BeginPass(1);
  }
  void BeginPass(int32_t number) { LayrCaptureBand(band, number - 1, true, false); }

  static void BeginSample(int64_t touchedFolder = 0) {
    BeginLayerSample();
    for (LayerFolderRec& folder : layerStore.folders) {
      folder.isTouched = &folder == &layerStore.folders[touchedFolder];
      for (LayerRec& layer : folder.layers) layer.hasValue = false;
    }
  }
  template <class Value>
  static void SetValue(LayerId id, const Value& value) {
    LayerRec& layer = *FindLayer(id);
    std::memcpy(layer.value, &value, sizeof value);
    layer.hasValue = true;
  }
  static void SetColor(LayerId id, const ColorARGB& color) {
    const auto fraction = [](uint8_t byte) { return (float(byte) + 0.5f) / 255; };
    SetValue(id, AlphaColor{fraction(color.alpha),
                            {fraction(color.red), fraction(color.green), fraction(color.blue)}});
  }
  void Capture(int32_t column, int32_t row) {
    sample.sampleColumn = column;
    sample.sampleRow = row;
    CaptureLayerSample(sample);
  }

  static std::string Stored(LayerId id, int32_t column, int32_t row) {
    const LayerRec& layer = *FindLayer(id);
    const uint8_t* record = LayerRecordAt(column, row);
    return {reinterpret_cast<const char*>(record) + layer.offset, layer.Size()};
  }
  static ColorARGB StoredColor(LayerId id, int32_t column, int32_t row) {
    const std::string bytes = Stored(id, column, row);
    ColorARGB color{.alpha = 255};
    std::memcpy(reinterpret_cast<char*>(&color) + 4 - bytes.size(), bytes.data(), bytes.size());
    return color;
  }

  BandRec band;
  ShadingSampleRec sample;
};

}  // namespace engine
