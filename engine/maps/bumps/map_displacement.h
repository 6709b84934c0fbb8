#pragma once

#include "engine/maps/map_records.h"

namespace engine {

void ClcsDisplaceByMap(GroupRec& group, MapLayerRec& layer);

}  // namespace engine
