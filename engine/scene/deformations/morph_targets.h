#pragma once

#include "engine/scene/group_records.h"

namespace engine {

void RrtnApplyMorphs(GroupRec* group);

}  // namespace engine
