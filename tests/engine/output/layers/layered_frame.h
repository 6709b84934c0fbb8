#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/maps/pages/page_cache.h"
#include "engine/output/layers/layer_file.h"
#include "engine/output/layers/layer_images.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layered_document.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/engine/output/sample_band.h"
#include "tests/support/layered_picture.h"

namespace engine {

// A frame whose layers are filled by hand, sample by sample.
class LayeredFrame : public OutputPictures {
 protected:
  using LayeredPicture = test_support::LayeredPicture;
  using Paint = std::function<void(int32_t x, int32_t y)>;  // by Put

  LayeredFrame() {
    AnioOpenCacheFile(nullptr, &run.settings.cachePageFile);
    CacbInit();  // with room for one page
    CacbLoadPageFile();
    run.animation.layerFile = std::make_unique<TemporaryFile>("Layers");
  }
  ~LayeredFrame() override {
    EndLayers();
    CacbFlushAll();
    CacbSavePageFile();
  }

  // As a frame or a command begins, with a document or without.
  static void BeginLayers(FileSpec* document) {
    layerStore.isActive = true;
    layerStore.document = document;
  }
  static void EndLayers() {
    CloseLayerFile();
    FreeLayerPages();
    FreeLayerStore();
  }

  // `side` samples on that of a pixel.
  static void SetFrame(int32_t width, int32_t height, int32_t side = 1) {
    SetPicture(width, height, 32);
    RasterSettings& raster = frame.settings.raster;
    raster.antialiasing = side > 1;
    raster.samplesPerSide = side;
    raster.oversamplingShift = uint32_t(std::countr_zero(uint32_t(side)));
    const int32_t margin = side > 1 ? 2 : 0;
    SetRect(raster.sampleRect, 0, 0, (width + margin) * side, (height + margin) * side);
  }

  static uint32_t AddFolder(const std::string& name) {
    NewLayerFolder(TempPString(name));
    return uint32_t(layerStore.folders.count);
  }
  // To the last folder.
  static uint32_t Add(const std::string& name, uint32_t type, uint32_t flags = LayerDesc::kImage,
                      ShaderRec* shader = nullptr) {
    LayerDesc desc;
    desc.type = type;
    desc.flags = flags;
    desc.name = plugin_protocol::LayerNamed(name);
    return AddLayer(*(layerStore.folders.end() - 1), desc, shader)->desc.id;
  }

  static void Put(uint32_t layer, int32_t x, int32_t y, std::initializer_list<uint8_t> bytes) {
    std::ranges::copy(bytes, LayerRecordForWrite(x, y) + FindLayer(layer)->offset);
  }

  // Once all layers are there. Bands have `bandHeight` rows of pixels.
  static void RenderBands(int32_t bandHeight, const Paint& paint) {
    ASSERT_TRUE(LayOutRecords() && CreateLayerFile());
    const Rect& image = frame.settings.raster.imageRect;
    const int32_t side = frame.settings.raster.samplesPerSide;
    for (int32_t top = 0; top < image.height; top += bandHeight) {
      SampleBand samples(image.width, std::min(bandHeight, image.height - top));
      BandRec& band = samples.band;
      band.hasSurfaces = false;  // layers hold more than these
      OffsetRect(band.pixelRect, 0, top);
      OffsetRect(band.sampleRect, 0, top * side);
      ASSERT_TRUE(BeginLayerPages(band.sampleRect));
      for (int32_t y = band.sampleRect.top; paint && y < band.sampleRect.bottom; ++y) {
        for (int32_t x = 0; x < band.sampleRect.right; ++x) paint(x, y);
      }
      LayrEndBand(band);
    }
  }

  LayeredPicture ReadDocument(const std::string& name) const {
    return test_support::ReadLayeredPicture(folder.Read(name));
  }
};

}  // namespace engine
