#include "engine/output/layers/layer_view.h"

#include "engine/runtime/frame_state.h"

namespace engine {

using plugin_protocol::LayerRect;
using plugin_protocol::LayerView;

static LayerRect ToLayerRect(const Rect& rect) {
  return {rect.top, rect.left, rect.bottom, rect.right, rect.width, rect.height};
}

LayerView LayerViewOf(const BandRec& band) {
  const RasterSettings& raster = frame.settings.raster;
  const Projection& projection = frame.camera.projection;
  return {.frameSamples = ToLayerRect(raster.sampleRect),
          .partSamples = ToLayerRect(band.sampleRect),
          .framePixels = ToLayerRect(raster.imageRect),
          .partPixels = ToLayerRect(band.pixelRect),
          .samplesPerSide = float(raster.samplesPerSide),
          .projectionDistance = float(projection.scale),
          .pixelAspect = float(projection.aspect),
          .offsetX = float(projection.offsetX),
          .offsetY = float(projection.offsetY),
          .perspective = projection.perspective};
}

}  // namespace engine
