#include "engine/surfaces/surface_passes.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/scene_services.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/light_occlusion.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"
#include "engine/surfaces/strokes.h"
#include "engine/surfaces/surface_walks.h"

namespace engine {

// ---- Extents ----

void ClcsCalcExtents(GroupRec* group) {
  if (group->flags & kGroupExtentsKnown) return;
  float* box = group->box;
  std::fill(box, box + 3, INFINITY);
  std::fill(box + 3, box + 6, -INFINITY);
  ForEachVertex(group, "Calculating Extents", [box](const VertexRec& vertex) {
    const float position[3] = {float(vertex.position.x), float(vertex.position.y), float(vertex.position.z)};
    for (int axis = 0; axis < 3; ++axis) {
      box[axis] = std::min(box[axis], position[axis]);
      box[axis + 3] = std::max(box[axis + 3], position[axis]);
    }
  });
  group->flags |= kGroupExtentsKnown;
}

// What the part of a box in front of the near plane covers on the screen, strokes at its sides included.
static bool ReachesView(const GroupRec& group, const Point* corners) {
  Point low{INFINITY, INFINITY, 0}, high{-INFINITY, -INFINITY, 0};
  const auto include = [&](Point corner) {
    ClcsProjectPoint(corner.x, corner.y, corner.z);
    const double reach = StrokeReach(group, corner);
    low = {std::min(low.x, corner.x - reach), std::min(low.y, corner.y - reach), 0};
    high = {std::max(high.x, corner.x + reach), std::max(high.y, corner.y + reach), 0};
  };
  const double nearDistance = frame.camera.nearDistance;
  for (int i = 0; i < 8; ++i) {
    const Point& corner = corners[i];
    if (corner.z < nearDistance) continue;
    include(corner);
    for (const int side : {1, 2, 4}) {
      const Point& other = corners[i ^ side];
      if (other.z >= nearDistance) continue;
      const double share = (corner.z - nearDistance) / (corner.z - other.z);
      include(
          {corner.x + share * (other.x - corner.x), corner.y + share * (other.y - corner.y), nearDistance});
    }
  }
  // The box is flat when all vertices lie in one row or column, and its numbers are rounded.
  constexpr double kMargin = 1;
  const Rect& view = frame.settings.raster.sampleRect;
  return low.x < view.right + kMargin && high.x > view.left - kMargin && low.y < view.bottom + kMargin &&
         high.y > view.top - kMargin;
}

bool ClcsGroupBoxVisible(const GroupRec* group, const Matrix4d* transform) {
  Point corners[8];
  for (int i = 0; i < 8; ++i) {
    corners[i] = {group->box[i & 1 ? 3 : 0], group->box[i & 2 ? 4 : 1], group->box[i & 4 ? 5 : 2]};
    if (transform) TransformPoint4d(corners[i].x, corners[i].y, corners[i].z, *transform);
  }
  return !std::all_of(corners, corners + 8, IsBeyondClipPlane) && ReachesView(*group, corners);
}

// ---- Checking facets ----

static void ClcsClassifyNear(FacetRec& facet) {
  if (facet.flags & kFacetRemoved) return;
  uint32_t clipped = 0;
  for (int i = 0; i < facet.VertexCount(); ++i) clipped += IsPointClipped(facet.vertex[i]->position);
  if (clipped == uint32_t(facet.VertexCount())) {
    facet.flags |= kFacetRemoved;
    clipped = 1;
    ++frame.counters.purgedFacets;
  } else if (clipped != 0) {
    ++frame.counters.zClippedFacets;
  }
  facet.flags = (facet.flags & ~kFacetClipped) | clipped << kFacetClippedShift;
}

static bool NormalOfFacet(const FacetRec& facet, Point& normal, bool& negated) {
  const Point points[3] = {facet.vertex[0]->position, facet.vertex[1]->position, facet.vertex[2]->position};
  return ClcsPlaneFromPoints(points, normal, negated);
}

bool ClcsFacetNormal(const FacetRec& facet, Point& normal) {
  bool negated;
  return NormalOfFacet(facet, normal, negated);
}

bool ClcsFacetPlane(FacetRec& facet) {
  if (facet.VertexCount() < 3) return true;
  Point normal;
  bool negated;
  const bool exists = NormalOfFacet(facet, normal, negated);
  facet.plane[0] = normal.x, facet.plane[1] = normal.y, facet.plane[2] = normal.z;
  facet.plane[3] = -PointDot(normal, facet.vertex[1]->position);
  if (!exists) return false;

  if (negated) facet.flags |= kFacetFlipped;
  const double x = std::fabs(normal.x), y = std::fabs(normal.y), z = std::fabs(normal.z);
  const uint32_t axis = x > y && x > z ? 1 : y > z ? 2 : 3;
  facet.flags |= axis << kFacetAxisShift;
  return true;
}

// The buffer of global illumination has a view of its own, and the picture's comes after it.
static bool MayHideLights(const GroupRec* group) {
  return frame.counters.hideableFlares > 0 && !frame.pass.indirectLight &&
         !(group->material.attributeFlags & kAttributeNoShadow) && group->flags & kGroupVisible;
}

void ClcsCheckFacets(GroupRec* group) {
  const bool rayTracing = frame.settings.rayTracing;
  const bool isFlat = !frame.settings.singleSample && !frame.pass.indirectLight &&
                      group->renderingLevel <= kFlatShading && sceneServices.shadeFlat;
  bool hidesLights = false;
  if (MayHideLights(group)) {
    ClcsCalcExtents(group);
    hidesLights = ClcsFindHiddenLightCandidates(*group);
    if (!rayTracing && !hidesLights && !ClcsGroupBoxVisible(group, nullptr)) group->facets.count = 0;
  }
  FilterFacets(group, "Checking Facets", [&](FacetRec& facet) {
    ClcsClassifyNear(facet);
    if (rayTracing ? !ClcsFacetPlane(facet) : facet.flags & kFacetRemoved) return false;
    if (hidesLights) hidesLights = ClcsOccludeLights(facet);
    if (isFlat) sceneServices.shadeFlat(*group, facet);
    return true;
  });
}

// ---- Coordinates ----

static void KeepForRays(VertexRec& vertex) {
  const Point& position = vertex.InSpace() = vertex.position;
  Point &minimum = rayTracedBounds.minimum, &maximum = rayTracedBounds.maximum;
  minimum = {std::min(minimum.x, position.x), std::min(minimum.y, position.y),
             std::min(minimum.z, position.z)};
  maximum = {std::max(maximum.x, position.x), std::max(maximum.y, position.y),
             std::max(maximum.z, position.z)};
}

// Stored depths are reciprocals in perspective.
static double DepthTolerance(const Camera& camera) {
  const double depth = camera.farthestDepth;
  if (!camera.projection.perspective) return 1e-10 * depth;
  return 1e-10 * (depth == 0 ? 1 : 1 / depth);
}

void ClcsCalcCoordinates(GroupRec* group) {
  const bool rayTracing = frame.settings.rayTracing;
  Camera& camera = frame.camera;
  ForEachVertex(group, "Calculating Coordinates", [&](VertexRec& vertex) {
    if (rayTracing) KeepForRays(vertex);
    camera.farthestDepth = std::max(camera.farthestDepth, vertex.position.z);
    ClcsProjectPoint(vertex.position.x, vertex.position.y, vertex.position.z);
  });
  camera.depthTolerance = DepthTolerance(camera);
}

// ---- Surfaces ----

static bool Remove(FacetRec& facet, uint32_t& counter, uint32_t why = 0) {
  facet.flags |= kFacetRemoved | why;
  ++counter;
  return false;
}

static bool SetDepthPlane(FacetRec& facet, const FacetScanRec& scan) {
  bool facing;
  if (!ClcsFacetDepthPlane(scan, facet.depthPlane, facing))
    return Remove(facet, frame.counters.purgedFacets, kFacetEdgeOn);
  facet.flags = (facet.flags & ~kFacetFacing) | (facing ? kFacetFacing : 0u);
  return true;
}

static bool SetRows(FacetRec& facet, const FacetScanRec& scan) {
  return ClcsFacetScanRows(scan, facet.flags, facet.firstRow, facet.lastRow) ||
         Remove(facet, frame.counters.xyClippedFacets);
}

static bool IsCulled(const FacetRec& facet, SeenSides sides) {
  if (facet.VertexCount() < 3) return false;
  return sides == (facet.flags & kFacetFacing ? SeenSides::averted : SeenSides::facing);
}

bool ClcsFacetSurface(FacetRec& facet, bool keepRemoved, SeenSides sides) {
  if (facet.group->flags & kGroupTransparencyPass) facet.flags |= kFacetTransparent;
  if (facet.flags & kFacetRemoved) return false;
  FacetScanRec scan;
  ClcsSetupScanFacet(facet, scan, nullptr);
  if (scan.cornerCount == 0) return Remove(facet, frame.counters.xyClippedFacets);
  facet.flags = (facet.flags & ~kFacetClipped) | scan.clippedCount << kFacetClippedShift;

  // Facets beside the view stay for the edge lines, which ask which way they face.
  const bool isPlaneFirst = keepRemoved && facet.VertexCount() > 2;
  const bool isSeen = isPlaneFirst ? SetDepthPlane(facet, scan) && SetRows(facet, scan)
                                   : SetRows(facet, scan) && SetDepthPlane(facet, scan);
  if (isSeen && !IsCulled(facet, sides)) return true;
  if (isSeen) Remove(facet, frame.counters.purgedFacets);
  return keepRemoved;
}

static void CountElement(const FacetRec& facet) {
  FrameCounters& counters = frame.counters;
  uint32_t* const ofKind[4] = {&counters.points, &counters.lines, &counters.triangles, &counters.quadrangles};
  ++counters.elements;
  ++*ofKind[facet.flags & kFacetKind];
}

void ClcsCalcSurfaces(GroupRec* group) {
  const bool rayTracing = frame.settings.rayTracing;
  const bool keepRemoved = group->flags & kGroupEdgeLines;
  FilterFacets(group, "Calculating Surfaces", [&](FacetRec& facet) {
    if (!ClcsFacetSurface(facet, keepRemoved, group->seenSides) && !rayTracing) return false;
    if (rayTracing || !(facet.flags & kFacetRemoved)) CountElement(facet);
    return true;
  });
}

}  // namespace engine
