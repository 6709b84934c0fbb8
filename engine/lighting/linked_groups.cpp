#include "engine/lighting/linked_groups.h"

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/group_lifecycle.h"

namespace engine {

static bool BelongsToLight(const GroupRec& group) {
  if (!group.linkedLights) return false;
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (light->flags3 & kLightOwnsGroups && ShdwGroupLinkedToLight(group, *light)) return true;
  }
  return false;
}

static void Remove(GroupList& list, GroupRec* group) {
  (group->previous ? group->previous->next : list.first) = group->next;
  (group->next ? group->next->previous : list.last) = group->previous;
}

static void Append(GroupList& list, GroupRec* group) {
  group->previous = list.last;
  group->next = nullptr;
  (list.last ? list.last->next : list.first) = group;
  list.last = group;
}

void ShdwSeparateLinkedGroups() {
  for (GroupRec *group = groups.first, *next; group && !errors.AbortFlag; group = next) {
    next = group->next;
    if (!BelongsToLight(*group)) continue;
    if (frame.globalIllumination && GrprCalculateSurfaces(group) == 0) continue;
    Remove(groups, group);
    Append(separatedGroups, group);
  }
}

void ShdwFreeSeparatedGroups() {
  while (GroupRec* group = separatedGroups.first) {
    if (errors.AbortFlag) return;
    Remove(separatedGroups, group);
    Append(groups, group);  // from where it leaves the frame
    GrprUnlinkGroup(group);
  }
}

}  // namespace engine
