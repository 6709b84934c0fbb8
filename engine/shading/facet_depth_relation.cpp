#include "engine/shading/facet_depth_relation.h"

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"

namespace engine {
namespace {

struct DepthRange {
  double nearest, farthest;
};

DepthRange DepthRangeOf(const FacetRec& facet) {
  const Camera& camera = frame.camera;
  const auto depthOf = [&](const VertexRec* vertex) {
    const double depth = vertex->position.z;
    return camera.projection.perspective && depth >= 0 ? camera.nearDepthLimit : depth;  // behind the eye
  };
  DepthRange range;
  range.nearest = range.farthest = depthOf(facet.vertex[0]);
  for (int i = 1; i < facet.VertexCount(); ++i) {
    const double depth = depthOf(facet.vertex[i]);
    range.nearest = std::min(range.nearest, depth);
    range.farthest = std::max(range.farthest, depth);
  }
  return range;
}

// A facet's corners on the screen, seen from the plane of another facet.
struct Sides {
  uint32_t behind = 0, inFront = 0;
  bool Crossed() const { return behind > 0 && inFront > 0; }
  uint32_t Off() const { return behind + inFront; }
};

double HeightBehind(const Point& corner, const FacetRec& plane) {
  return corner.z - FacetDepthAt(plane, corner.x, corner.y);
}

Sides SidesOf(const FacetScanRec& outline, const FacetRec& plane) {
  Sides sides;
  for (uint32_t i = 0; i < outline.cornerCount; ++i) {
    const double height = HeightBehind(*outline.corners[i], plane);
    sides.behind += height > frame.camera.depthTolerance;
    sides.inFront += height < -frame.camera.depthTolerance;
  }
  return sides;
}

// Quadrangles need not be flat: one with a single corner off the other plane counts as lying in it.
bool IsBent(const FacetScanRec& outline, const Sides& sides) {
  return outline.cornerCount == 4 && sides.Off() == 1;
}

// Whether a point or a line touches the plane of a surface, or lies along a line.
bool LiesOn(const FacetScanRec& outline, const FacetScanRec& other, const FacetRec& plane) {
  const uint32_t tested = other.cornerCount == 2 ? outline.cornerCount : 1;
  return std::all_of(outline.corners, outline.corners + tested, [&](const Point* corner) {
    return std::abs(HeightBehind(*corner, plane)) <= frame.camera.depthTolerance;
  });
}

}  // namespace

DepthRelation CompareFacetDepths(const FacetRec& earlier, const FacetRec& later) {
  const double tolerance = frame.camera.depthTolerance;
  const bool isOverlay = later.group->flags & kGroupOverlay;
  const DepthRelation tie = isOverlay ? DepthRelation::earlierInFront : DepthRelation::laterInFront;

  const DepthRange earlierRange = DepthRangeOf(earlier), laterRange = DepthRangeOf(later);
  if (earlierRange.nearest >= laterRange.farthest - tolerance) {
    return laterRange.nearest >= earlierRange.farthest - tolerance ? tie : DepthRelation::laterInFront;
  }
  if (earlierRange.farthest < laterRange.nearest + tolerance) return DepthRelation::earlierInFront;

  FacetScanRec earlierOutline, laterOutline;
  ClcsSetupScanFacet(earlier, earlierOutline, nullptr);
  ClcsSetupScanFacet(later, laterOutline, nullptr);
  const Sides sides = SidesOf(earlierOutline, later);
  if (sides.Crossed()) {
    const Sides laterSides = SidesOf(laterOutline, earlier);
    if (laterSides.Crossed()) return DepthRelation::crossing;
    if (laterSides.Off() == 0 || IsBent(laterOutline, laterSides)) return tie;
    return laterSides.behind ? DepthRelation::earlierInFront : DepthRelation::laterInFront;
  }

  if (IsBent(earlierOutline, sides)) return tie;
  if (sides.behind) return DepthRelation::laterInFront;
  const bool isThin = laterOutline.cornerCount < 3;
  if (sides.inFront) {
    return isThin && sides.inFront <= 2 && LiesOn(laterOutline, earlierOutline, earlier)
               ? DepthRelation::laterInFront
               : DepthRelation::earlierInFront;
  }
  return earlierOutline.cornerCount > 2 || isThin ? tie : DepthRelation::earlierInFront;
}

}  // namespace engine
