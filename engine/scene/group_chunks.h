#pragma once

#include "engine/scene/group_records.h"

// The records of a group in the control file.
namespace engine {

void GrprReadGroupChunks(GroupRec* group);

}  // namespace engine
