#pragma once

#include "engine/scene/group_records.h"

// The maps and shaders of a group in the control file. Lights, the sky and render layers keep theirs in a
// group of their own.
namespace engine {

void GrprReadTextureMap(GroupRec* group, bool compact, int number);  // numbers count from 1
void GrprReadReflectionMap(GroupRec* group, bool compact, int number);
void GrprReadShader(GroupRec* group);

}  // namespace engine
