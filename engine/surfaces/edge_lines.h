#pragma once

#include "engine/scene/group_records.h"

namespace engine {

// Draws the edges that the group's outline record asks for: adds a line for each to its facets. The last pass
// over a group's surfaces.
void ClcsBuildEdgeList(GroupRec* group);

}  // namespace engine
