#pragma once

#include "engine/maps/map_records.h"
#include "engine/scene/scene_services.h"

namespace engine {

void TrtnReadMapLayer(GroupRec* group, const MapRec& map, const MapOptionRec& options,
                      const AttributeRec* attributes, MapListEntry* existing);
uint32_t MapChannelFlags(uint32_t target);  // MaterialChannel

// True when the image was read just now, not found in the cache.
bool TrtnLoadLayerImage(MapLayerRec& layer);
bool TrtnFillMapImage(MapImageRec& image);

void TrtnFreeLayer(MapLayerRec& layer);  // its files, data and tone curve
void TrtnCloseMapFiles(MapImageRec& image);

}  // namespace engine
