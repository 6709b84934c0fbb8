#pragma once

#include <deque>
#include <string>
#include <vector>

#include "engine/maps/images/map_image_loader.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/gamma_tables.h"
#include "tests/engine/output/output_pictures.h"

// Images on disk, and maps that are read from them into the page cache.
class MapFiles : public OutputPictures {
 protected:
  MapFiles() {
    for (int i = 0; i < 256; ++i) engine::gammaTables.mapDecode[i] = float(i) / 255;
    engine::CacbInit();
    engine::AnioOpenCacheFile(nullptr, &engine::run.settings.cachePageFile);
    engine::CacbLoadPageFile();
    engine::CacbSetFrameBudget();
  }
  ~MapFiles() override {
    engine::CacbFlushAll();
    engine::gammaTables = {};
  }

  // A map that nobody has read before, with the image and the matte of these names.
  engine::MapImageRec Load(const std::string& name, const std::string& matteName = {}, uint32_t faceCount = 1,
                           int32_t frameNumber = 0, const engine::Rect& crop = {}, bool isHdr = false) {
    engine::MapImageRec image;
    image.cachedMap = &maps.emplace_back();
    image.cachedMap->faceCount = image.faceCount = faceCount;
    image.cachedMap->frameNumber = image.frameNumber = frameNumber;
    image.cachedMap->frameDuration = engine::frame.duration;
    image.imageRect = image.cropRect = crop;
    image.imageFile = Spec(name);
    if (!matteName.empty()) image.matteFile = Spec(matteName);
    if (isHdr) image.toneCurve = engine::EngineNew<engine::ToneCurveRec>();
    EXPECT_TRUE(engine::TrtnFillMapImage(image));
    return image;
  }

  // A texel as it is stored.
  static std::vector<int> Texel(const engine::MapImageRec& image, int x, int y, int face = 0) {
    const engine::TexelFormat format = engine::TexelFormatOf(image.depthCode);
    engine::PageDesc& page =
        image.pages[face][y / format.tileRows * image.tilesAcross + x / format.tileWidth];
    const uint8_t* texel = engine::CacbPageBytes(page) + y % format.tileRows * format.tileRowBytes +
                           x % format.tileWidth * format.bytes;
    return {texel, texel + format.bytes};
  }

 private:
  std::deque<engine::CachedMapRec> maps;
};
