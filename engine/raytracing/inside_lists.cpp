#include "engine/raytracing/inside_lists.h"

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"

namespace engine {

void RaytInitInsideLists(ShadingSampleRec& sample) {
  for (InsideList* list : {&sample.insideList, &sample.crossedList}) {
    list->count = 0;
    list->media[0] = {nullptr, frame.environment.refractiveIndex};
  }
}

void RaytCopyInsideList(InsideList& destination, const InsideList& source) {
  destination.count = source.count;
  std::copy_n(source.media, source.count + 1, destination.media);
}

uint32_t PlaceInside(const InsideList& list, const GroupRec* group) {
  uint32_t place = list.count;
  while (place > 0 && list.media[place].group != group) --place;
  return place;
}

static void RemoveMedium(InsideList& list, uint32_t place) {
  std::copy(list.media + place + 1, list.media + list.count + 1, list.media + place);
  --list.count;
}

bool RaytToggleInside(InsideList& list, const GroupRec* group) {
  if (const uint32_t place = PlaceInside(list, group)) {
    RemoveMedium(list, place);
    return true;
  }
  if (list.count == InsideList::kPairs - 1) RemoveMedium(list, 1);  // the oldest
  list.media[++list.count] = {group, group->material.refractionIndex};
  return false;
}

bool RaytPrepareInsideLists(ShadingSampleRec& sample) {
  RaytCopyInsideList(sample.crossedList, sample.insideList);
  return RaytToggleInside(sample.crossedList, sample.group);
}

}  // namespace engine
