#pragma once

#include "engine/scene/scene_services.h"

namespace engine {

extern const SceneServices::EntryServices mapLayerEntries;  // map layers in the list of a group

}  // namespace engine
