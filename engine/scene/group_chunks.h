#pragma once

#include "engine/scene/group_records.h"

// The records of a group in the control file. The readers of maps and shaders also serve lights, the sky and
// render layers, which keep theirs in a group of their own.
namespace engine {

void GrprReadGroupChunks(GroupRec* group);
void GrprReadTextureMap(GroupRec* group, bool compact, int number);  // numbers count from 1
void GrprReadReflectionMap(GroupRec* group, bool compact, int number);
void GrprReadShader(GroupRec* group);

// Turn a record into the group's fields; again when a plug-in has changed the record.
void GrprApplyInfoFlags(GroupRec* group, const GroupInfoRec& info);
void GrprApplyInfoRecord(GroupRec* group, const GroupInfoRec& info);
void GrprApplyAttributes(GroupRec* group, const AttributeRec& attributes);
void GrprApplyBlurFlags(GroupRec* group, const GroupBlurRec& blur);
void GrprApplyOutput(GroupRec* group);

// The side that the info flags leave out depends on whether the group's transform mirrors; once after them.
void OrientFacing(GroupRec* group);

}  // namespace engine
