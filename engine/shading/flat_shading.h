#pragma once

#include "engine/scene/group_records.h"

namespace engine {

void ClcsFlatShadeFacet(GroupRec& group, FacetRec& facet);  // lights it once, at its centre

}  // namespace engine
