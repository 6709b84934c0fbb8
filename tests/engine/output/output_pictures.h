#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/output/output_image.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "tests/engine/runtime/engine_files.h"

// Frames on their way into a file, band by band, with a host that looks on.
class OutputPictures : public EngineFiles {
 protected:
  using Pixels = std::function<uint32_t(int32_t x, int32_t y)>;

  OutputPictures() {
    engine::frame = engine::FrameState();
    engine::run = engine::RunState();
    engine::run.animation.fieldFile = std::make_unique<engine::TemporaryFile>("Field");
    engine::frame.environment.background = {0, 0, 255, 0};
    engine::frame.environment.backgroundGrey = 200;
    engine::SetHost(record.get());
  }
  ~OutputPictures() override {
    engine::SetHost(nullptr);
    engine::frame = engine::FrameState();
    engine::run = engine::RunState();
  }

  static void SetPicture(int32_t width, int32_t height, uint32_t depth) {
    engine::SetRect(engine::frame.settings.raster.imageRect, 0, 0, width, height);
    engine::frame.settings.bitsPerPixel = depth;
  }

  static void WriteBand(engine::FileSpec* file, int32_t top, int32_t bottom, const Pixels& pixels) {
    const int32_t width = engine::frame.settings.raster.imageRect.width;
    std::vector<uint32_t> words(size_t(width) * (bottom - top), 0xABABABAB);
    std::vector<uint32_t*> rows;
    for (int32_t y = top; y < bottom; ++y) {
      uint32_t* row = &words[size_t(width) * (y - top)];
      for (int32_t x = 0; x < width && pixels; ++x) row[x] = pixels(x, y);
      rows.push_back(row);
    }
    engine::Rect band;
    engine::SetRect(band, 0, top, width, bottom);
    engine::WriteOutputRows(file, rows.data(), band, bool(pixels), true);
  }

  void WritePicture(const std::string& name, const Pixels& pixels, int32_t bandHeight = 3) {
    const int32_t height = engine::frame.settings.raster.imageRect.height;
    engine::FileSpec* file = Spec(name);
    engine::OpenOutputImage(file);
    for (int32_t top = 0; top < height; top += bandHeight) {
      WriteBand(file, top, std::min(top + bandHeight, height), pixels);
    }
    engine::CloseOutputImage(file);
  }

  std::unique_ptr<InterfaceRec> record = std::make_unique<InterfaceRec>();
};
