#pragma once

#include "engine/maps/map_records.h"

namespace engine {

bool MapClipTest(const MapLayerRec& layer);  // false: nothing is there

}  // namespace engine
