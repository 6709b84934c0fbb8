#pragma once

#include "engine/shading/layer_samples.h"

// Which sets of layers a group shows in.
namespace engine {

void LayrReadGroupLayers(GroupRec* group);
void LayrCopyGroupLayers(GroupRec* group, const GroupLayerList* model);
void LayrFreeGroupLayers(GroupRec* group);
void LayrKeepGroupName(const GroupRec& group);  // before it leaves the frame for being out of view

const GroupRec& NobodysGroup();  // stands in masks for groups that have left the frame

}  // namespace engine
