#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

namespace engine {

// Turn a record into the group's fields; again when a plug-in has changed the record.
void GrprApplyInfoFlags(GroupRec* group, const GroupInfoRec& info);
void GrprApplyInfoRecord(GroupRec* group, const GroupInfoRec& info);
void GrprApplyBlurFlags(GroupRec* group, const GroupBlurRec& blur);
void GrprApplyOutput(GroupRec* group);

// The side that the info flags leave out depends on whether the group's transform mirrors; once after them.
void OrientFacing(GroupRec* group);

void GrprSetGroupFlags(GroupRec* group, uint32_t parts);  // bits 31, 30, 29: colours, normals, textures

// Derives flags and fixes the layout of vertices and facets; must come before the first of them.
void GrprFinishGroup(GroupRec* group, bool fromGeometryFile);

// Whether the group may stay without geometry when it shows nowhere in the picture: nothing else needs it,
// and its box tells where it is.
bool GrprMayCull(const GroupRec* group);

}  // namespace engine
