#pragma once

#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"

namespace engine {

// Work on a band of the picture. Stages that follow each other have neighbouring colours.
struct BandWork {
  uint32_t total;
  uint32_t done = 0;
  uint32_t color, nextColor;
};

inline void BeginBandProgress(const PString& title, const Rect& pixels, const BandWork& work) {
  const Rect& image = frame.settings.raster.imageRect;
  BeginProgress2(title, TempPString("Facet"), 0, FrameFacetCount(), work.done ? FrameFacetCount() : 0,
                 {.total1 = work.total,
                  .total2 = uint32_t(image.height),
                  .value1 = work.done,
                  .segmentStart = uint32_t(pixels.top - image.top),
                  .segmentEnd = uint32_t(pixels.bottom - image.top),
                  .colorWords = {work.color, work.nextColor, 0, 255}});
}

}  // namespace engine
