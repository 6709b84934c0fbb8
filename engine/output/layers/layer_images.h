#pragma once

#include "engine/output/blur/motion_blur.h"
#include "engine/output/layers/layer_store.h"
#include "engine/shading/band_record.h"

// Images of layers, on their way into the layer file.
namespace engine {

void LayrEndBand(BandRec& band);  // uses up the band's rows

// Turns a layer's samples, which fill the band's rows, into pixels and stores them.
void StoreLayerSamples(BandRec& band, LayerRec& layer);

// Rows of the whole picture from its top on.
void LayrWriteGlowRow(const uint32_t* row, const Rect& image, int32_t rowNumber);
void LayrWriteBlurRow(const BlurredPixel* row, const Rect& image, int32_t rowNumber);

}  // namespace engine
