#pragma once

#include "engine/scene/group_records.h"

namespace engine {

// Moves the vertices of a group in camera space as its maps and shaders say, in their order. Vertices at the
// same place stay together.
void ClcsDisplaceGroup(GroupRec& group);

}  // namespace engine
