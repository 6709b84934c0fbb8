#pragma once

#include <cstdint>

#include "engine/scene/scene_records.h"

namespace engine {

void RplgReadPluginGroup(uint32_t libraryReference, const DataBlock& parameters);
void RplgRunPending();  // after each group: runs the plug-in group that waited for it as its last descendant

}  // namespace engine
