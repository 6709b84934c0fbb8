#pragma once

#include <string>

#include "engine/maps/images/map_cache.h"
#include "tests/engine/maps/map_files.h"

// Frames that load maps, in runs that hand their page file on.
class MapRuns : public MapFiles {
 protected:
  static void NextFrame() { ++engine::run.animation.frameCounter; }

  static void NextRun() {
    engine::TrtnDropUnusedMaps();
    engine::CacbFlushAll();
    engine::CacbSavePageFile();
    engine::run.animation.frameCounter = 0;
    engine::CacbInit();
    engine::CacbLoadPageFile();
    engine::CacbSetFrameBudget();
  }

  void Write(const std::string& name, int width, int height,
             const std::function<engine::ColorARGB(int, int)>& color, uint32_t depth = 32) {
    SetPicture(width, height, depth);
    WritePicture(name, [&](int32_t x, int32_t y) { return engine::WordOfColor(color(x, y)); });
  }

  engine::MapImageRec ImageOf(const std::string& name, const std::string& matte = {}) const {
    engine::MapImageRec image;
    image.imageFile = Spec(name);
    if (!matte.empty()) image.matteFile = Spec(matte);
    return image;
  }
};
