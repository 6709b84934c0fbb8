#pragma once

#include "engine/scene/group_records.h"

namespace engine {

void GrprConvertMaterial(const AttributeRec& attributes, MaterialRec& material);

// Turns the record into the group's material; again when a plug-in has changed the record.
void GrprApplyAttributes(GroupRec* group, const AttributeRec& attributes);

}  // namespace engine
