#pragma once

#include "engine/shading/band_record.h"

// Puts what the layers have of each shaded sample into the records of the band.
namespace engine {

// Around each pass over the surfaces of a band, counted from 0.
void LayrCaptureBand(BandRec& band, int32_t pass, bool before, bool isLast);

// Whether surfaces behind those at a place can still bring light into a folder, by its place in the store.
bool FolderTakesLight(int64_t folder, int32_t column, int32_t row);

void BeginLayerSample();                                  // before it is shaded
void CaptureLayerSample(const ShadingSampleRec& sample);  // once its layer shaders have had their say
void LayrCaptureSpan(int32_t column, int32_t row);        // another place that shows the last sample

// The record of the sample's place, as the surfaces in front have left it; good until any other is asked for.
// Null when there are none.
const uint8_t* StoredLayerRecord(const ShadingSampleRec& sample);

void FreeLayerRecords();

}  // namespace engine
