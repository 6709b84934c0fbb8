#pragma once

#include <cstdint>

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"

// Making, finishing and removing the groups of a frame. Errors carry the tag 'GRPR'; once the run stops, all
// of these do nothing.
namespace engine {

// Reads the group's chunks from the control file, unless the id is -1 or a template gives its records.
GroupRec* GrprNewGroup(int32_t id, const GroupRec* model, bool isPlugin);
GroupRec* GrprNewUnlistedGroup();  // for maps and shaders that lie on no geometry

// Groups that are displaced, and all of a frame with global illumination, get their surfaces when the frame
// is prepared. Until then their vertices stay in camera space.
inline bool GrprSurfacesComeLate(const GroupRec& group) {
  return group.mapFlags & kMapsDisplace || frame.globalIllumination;
}

void GrprCompleteGroup(GroupRec* group);  // once its geometry is there: prepares its surfaces or drops it
uint32_t GrprCalculateSurfaces(GroupRec* group);  // the facets left; a group without any is dropped
void GrprAdoptPluginGeometry(GroupRec* group);
void GrprUnlinkGroup(GroupRec* group);  // takes it out of the frame and frees it

// The present and the previous deformation may be one block.
void FreeDeformations(GroupRec* group);
void FreePreviousDeformation(GroupRec* group);

}  // namespace engine
