#pragma once

#include "engine/scene/scene_services.h"

namespace engine {

void TrtnReadMapLayer(GroupRec* group, const MapRec& map, const MapOptionRec& options,
                      const AttributeRec* attributes, MapListEntry* existing);

}  // namespace engine
