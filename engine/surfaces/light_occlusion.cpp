#include "engine/surfaces/light_occlusion.h"

#include <algorithm>
#include <cmath>

#include "engine/plugins/flare_plugin.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {

// ---- Groups ----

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

// A light with a size is seen past the group's box by as much.
static bool MayHide(const GroupRec& group, const LightRec& light) {
  float box[6];
  for (int axis = 0; axis < 3; ++axis) {
    box[axis] = group.box[axis] - light.radius;
    box[axis + 3] = group.box[axis + 3] + light.radius;
  }
  const Point& place = light.position;
  if (frame.camera.projection.perspective) return MayPassBox(box, place);
  return place.x >= box[0] && place.x <= box[3] && place.y >= box[1] && place.y <= box[4];
}

bool ClcsFindHiddenLightCandidates(const GroupRec& group) {
  LightRec** end = &lights.firstFlare;
  for (LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (!(light->flags & kLightFlareHideable)) continue;
    if (ShdwLightExcludedFromGroup(group, *light) || !MayHide(group, *light)) continue;
    *end = light;
    end = &light->nextFlare;
  }
  *end = nullptr;
  return lights.firstFlare;
}

// ---- Facets ----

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

// A facet that the near plane cuts may reach anywhere.
static ScreenBox BoxOnScreen(const FacetRec& facet) {
  if (facet.flags & kFacetClipped) return ScreenBox::Everything();
  ScreenBox box;
  for (int i = 0; i < facet.VertexCount(); ++i) {
    Point corner = facet.vertex[i]->position;
    ClcsProjectPoint(corner.x, corner.y, corner.z);
    box.Include(corner.x, corner.y);
  }
  return box;
}

static bool Overlap(const ScreenBox& a, const ScreenBox& b) {
  constexpr double kRounding = 0.001;
  return a.left <= b.right + kRounding && b.left <= a.right + kRounding && a.top <= b.bottom + kRounding &&
         b.top <= a.bottom + kRounding;
}

namespace {

// Points of the facet's plane: normal · p = height.
struct FacetPlane {
  const FacetRec& facet;
  Point normal = {};
  double height = 0;
  int axis = 0;  // the longest of the normal

  // False when it has none.
  bool Find() {
    if (frame.settings.rayTracing) {
      normal = {facet.plane[0], facet.plane[1], facet.plane[2]};
      height = -facet.plane[3];
    } else {
      if (!ClcsFacetNormal(facet, normal)) return false;
      height = PointDot(normal, facet.vertex[0]->position);
    }
    bool sign;
    ClcsDominantAxis(normal, axis, sign);
    return true;
  }

  // Where the eye's way to the point passes the plane; false when it does not.
  bool Cross(const Point& point, Point& crossing) const {
    constexpr float kAlongPlane = 5e-6f;
    const bool perspective = frame.camera.projection.perspective;
    const Point way = perspective ? point : Point{0, 0, 1};
    const double rise = PointDot(normal, way);
    if (!(std::fabs(rise) > kAlongPlane)) return false;
    if (perspective) {
      const double share = height / rise;
      PointScale(crossing, point, share);
      return share > 0 && share < 1;
    }
    crossing = PointAlong(point, way, (height - PointDot(normal, point)) / rise);
    return crossing.z < point.z;
  }

  bool Hides(const Point& point) const {
    Point crossing;
    return Cross(point, crossing) && !IsPointClipped(crossing) && ClcsPointInFacet(facet, axis, crossing);
  }
};

}  // namespace

// Whether nothing is left of the light.
static bool Hide(LightRec& light, const FacetPlane& plane) {
  FlareRec& flare = *light.flare;
  Point* const end = std::remove_if(flare.points, flare.points + flare.seenCount,
                                    [&](const Point& point) { return plane.Hides(point); });
  flare.seenCount = uint32_t(end - flare.points);
  if (flare.seenCount > 0) return false;
  light.flags &= ~kLightFlareHideable;
  light.flags2 |= kLightHidden;
  --frame.counters.hideableFlares;
  return true;
}

bool ClcsOccludeLights(const FacetRec& facet) {
  if (facet.flags & kFacetRemoved || facet.VertexCount() < 3) return true;
  const ScreenBox box = BoxOnScreen(facet);
  FacetPlane plane = {.facet = facet};
  bool isPlaneKnown = false;
  LightRec** link = &lights.firstFlare;
  while (LightRec* light = *link) {
    const bool overlaps = Overlap(box, light->flare->box);
    if (overlaps && !isPlaneKnown && !(isPlaneKnown = plane.Find())) return true;
    if (overlaps && Hide(*light, plane)) {
      *link = light->nextFlare;
    } else {
      link = &light->nextFlare;
    }
  }
  return lights.firstFlare;
}

}  // namespace engine
