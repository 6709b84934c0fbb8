#pragma once

#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"

// Groups that are linked to a light as the things that shine.
namespace engine {

// Linked groups that only a light shows. They are not in the picture, and live until the lights are prepared.
inline GroupList separatedGroups;

inline bool ShdwGroupLinkedToLight(const GroupRec& group, const LightRec& light) {
  return group.linkedLights && (group.linkedLights[light.number / 8] & 128 >> light.number % 8) != 0;
}

void ShdwSeparateLinkedGroups();
void ShdwFreeSeparatedGroups();

}  // namespace engine
