#pragma once

#include "engine/shading/layer_samples.h"

// Which sets of layers a group shows in.
namespace engine {

void LayrReadGroupLayers(GroupRec* group);
void LayrCopyGroupLayers(GroupRec* group, const GroupLayerList* model);
void LayrFreeGroupLayers(GroupRec* group);

}  // namespace engine
