#pragma once

#include "engine/maps/map_records.h"

namespace engine {

// True when the image was read just now, not found in the cache.
bool TrtnLoadLayerImage(MapLayerRec& layer);
bool TrtnFillMapImage(MapImageRec& image);

void TrtnFreeLayer(MapLayerRec& layer);  // its files, data and tone curve
void TrtnCloseMapFiles(MapImageRec& image);

}  // namespace engine
