#pragma once

#include "engine/scene/shading_sample.h"

// The media that rays travel in.
namespace engine {

void RaytInitInsideLists(ShadingSampleRec& sample);
void RaytCopyInsideList(InsideList& destination, const InsideList& source);

// The ray crosses the group's surface; true when it leaves the group.
bool RaytToggleInside(InsideList& list, const GroupRec* group);
bool RaytPrepareInsideLists(ShadingSampleRec& sample);  // the media behind the sample's surface

uint32_t PlaceInside(const InsideList& list, const GroupRec* group);  // 0 when the ray is not in the group

}  // namespace engine
