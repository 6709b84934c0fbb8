#include "engine/shading/band_record.h"

#include "engine/runtime/frame_state.h"
#include "engine/shading/effect_rows.h"

namespace engine {

uint64_t PixelRowSize() {
  const auto samples = uint64_t(frame.settings.raster.samplesPerSide);
  const int32_t width = frame.settings.raster.sampleRect.width;
  const uint64_t rowSize = uint64_t(width) * sizeof(uint32_t) + sizeof(RowExtent);
  return samples * BandRec::RowArrays() * rowSize + EffectRowSize(width / int32_t(samples));
}

uint32_t BandRec::RowArrays() { return frame.layeredSamples ? kRowArrays : 1; }

}  // namespace engine
