#include "engine/surfaces/light_occlusion.h"

#include <cmath>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

// Whether the ray from the eye through the point may meet the box. Doubtful cases count.
static bool MayPassBox(const float* box, const Point& point) {
  const double direction[3] = {point.x, point.y, point.z};
  const auto nearFace = [box](int axis) { return box[axis] > 0 ? box[axis] : box[axis + 3]; };
  const auto isBeside = [box](int axis) { return box[axis] > 0 || box[axis + 3] < 0; };

  // The ray enters through the last of the near faces.
  int entryAxis = -1;
  double entry = -INFINITY;
  for (int axis = 0; axis < 3; ++axis) {
    if (!isBeside(axis)) continue;
    const double distance = direction[axis] == 0 ? -1 : nearFace(axis) / direction[axis];
    if (distance > entry) entry = distance, entryAxis = axis;
  }
  for (int axis = 0; axis < 3; ++axis) {
    if (axis == entryAxis || !isBeside(axis)) continue;
    const double place = entry * direction[axis];
    if (box[axis] > 0 ? place > box[axis + 3] : place < box[axis]) return false;
  }
  return true;
}

bool ClcsFindHiddenLightCandidates(const GroupRec& group) {
  LightRec** end = &lights.firstFlare;
  for (LightRec* light = lights.first; light; light = light->next) {
    // A light with a size would have to be hidden point by point; its flare always shows.
    if (!(light->flags & kLightFlareVisible) || light->radius > 0) continue;
    if (ShdwLightExcludedFromGroup(group, *light) || !MayPassBox(group.box, light->position)) continue;
    *end = light;
    end = &light->nextFlare;
  }
  *end = nullptr;
  return lights.firstFlare;
}

bool ClcsPointInFacet(const FacetRec& facet, int axis, const Point& point) {
  const PlanePoint first = DropAxis(facet.vertex[0]->position, axis);
  const PlanePoint offset = DropAxis(point, axis) - first;
  PlanePoint side1 = DropAxis(facet.vertex[1]->position, axis) - first;
  for (int i = 2; i < facet.VertexCount(); ++i) {
    const PlanePoint side2 = DropAxis(facet.vertex[i]->position, axis) - first;
    const double area = Cross(side1, side2);
    const double weight1 = Cross(offset, side2) / area, weight2 = Cross(side1, offset) / area;
    if (weight1 >= 0 && weight2 >= 0 && weight1 + weight2 <= 1) return true;
    side1 = side2;
  }
  return false;
}

static void Hide(LightRec& light) {
  light.flags &= ~kLightFlareVisible;
  light.flags2 |= kLightHidden;
  --frame.counters.flareLights;
}

bool ClcsOccludeLights(const FacetRec& facet) {
  if (facet.flags & kFacetRemoved || facet.VertexCount() < 3) return true;
  // Points of the plane: normal · p = height.
  Point normal{facet.plane[0], facet.plane[1], facet.plane[2]};
  double height = -facet.plane[3];
  if (!frame.settings.rayTracing) {
    if (!ClcsFacetNormal(facet, normal)) return true;
    height = PointDot(normal, facet.vertex[0]->position);
  }
  int axis;
  bool sign;
  ClcsDominantAxis(normal, axis, sign);

  LightRec** link = &lights.firstFlare;
  while (LightRec* light = *link) {
    const double lightHeight = PointDot(normal, light->position);
    const double share = height / lightHeight;  // of the way to the light
    Point crossing;
    if (std::fabs(lightHeight) > 5e-6f && share > 0 && share < 1 &&
        ClcsPointInFacet(facet, axis, PointScale(crossing, light->position, share))) {
      Hide(*light);
      *link = light->nextFlare;
    } else {
      link = &light->nextFlare;
    }
  }
  return lights.firstFlare;
}

}  // namespace engine
