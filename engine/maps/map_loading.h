#pragma once

#include "engine/maps/map_records.h"
#include "engine/scene/map_list.h"

namespace engine {

void ConnectMapLayers();  // lets groups carry maps: fills in their services

void TrtnReadMapLayer(GroupRec* group, const MapRec& map, const MapOptionRec& options,
                      const AttributeRec* attributes, MapListEntry* existing);
uint32_t MapChannelFlags(uint32_t target);  // MaterialChannel

// True when the image was read just now, not found in the cache.
bool TrtnLoadLayerImage(MapLayerRec& layer);
bool TrtnFillMapImage(MapImageRec& image);

void TrtnFreeLayer(MapLayerRec& layer);  // its files, data and tone curve
void TrtnCloseMapFiles(MapImageRec& image);

}  // namespace engine
