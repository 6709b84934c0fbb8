#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Shades one sample of the band's current facet and leaves its colour and transmission in the band. The block
// is the group's shading block around the sample, given by its top left sample.
void ShadeSample(BandRec& band, int32_t column, int32_t row, int32_t blockColumn, int32_t blockRow);

// For shaders that tell whether anything is there.
void SetUpSampleToClip(BandRec& band, int32_t column, int32_t row, const SurfacePosition& at);

// For what the eye sees: its distance from the point, and the direction.
void SetEyeVector(ShadingSampleRec& sample, const Point& point);

}  // namespace engine
