#include "engine/raytracing/sample_rays.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"
#include "engine/shading/illumination.h"

namespace engine {

bool RaytTraceSample(ShadingSampleRec& sample) {
  sample.transmissionScale = FresnelWeight(sample);
  sample.pathLength = 0;
  sample.pathCount = 0;
  return SampleTransparency(sample) && sample.group->flags & kGroupInPass;
}

// The group's place in the list, 0 when the ray is not in it.
static uint32_t PlaceInside(const InsideList& list, const GroupRec* group) {
  uint32_t place = list.count;
  while (place > 0 && list.media[place].group != group) --place;
  return place;
}

FresnelShares RaytFresnel(const ShadingSampleRec& sample) {
  const InsideList& inside = sample.insideList;
  const double before = inside.media[inside.count].refractiveIndex;
  const double behind = sample.group->material.refractionIndex;
  if (before == behind || PlaceInside(inside, sample.group) > 0) return {};

  // Bumps may turn the normal away from the eye.
  const double cosine = std::min(std::fabs(Vec3Dot(sample.eye, sample.normal)), 1.0f);
  const double ratio = before / behind;
  const double square = 1 + ratio * ratio * (cosine * cosine - 1);
  if (square < 0) return {};  // nothing enters, and the refracted ray goes on as a mirrored one
  const double bent = std::sqrt(square);
  const double across = (before * cosine - behind * bent) / (before * cosine + behind * bent);
  const double along = (before * bent - behind * cosine) / (before * bent + behind * cosine);
  const double reflected = (across * across + along * along) / 2;
  return {float(reflected), float(1 - reflected)};
}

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
