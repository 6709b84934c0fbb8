#include "engine/shading/facet_depth_relation.h"

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"
#include "engine/surfaces/strokes.h"

namespace engine {
namespace {

bool IsStroke(const FacetRec& facet) { return facet.VertexCount() < 3; }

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

Sides SidesOf(const FacetScanRec& outline, const FacetRec& plane) {
  Sides sides;
  for (uint32_t i = 0; i < outline.cornerCount; ++i) {
    const Point& corner = *outline.corners[i];
    const double height = corner.z - FacetDepthAt(plane, corner.x, corner.y);
    sides.behind += height > frame.camera.depthTolerance;
    sides.inFront += height < -frame.camera.depthTolerance;
  }
  return sides;
}

// Quadrangles need not be flat: one with a single corner off the other plane counts as lying in it.
bool IsBent(const FacetScanRec& outline, const Sides& sides) {
  return outline.cornerCount == 4 && sides.Off() == 1;
}

// Whether a stroke hides the surface where they overlap, whichever of them is drawn first.
DepthRelation RelationOfStroke(const FacetRec& stroke, const FacetRec& surface, DepthRelation strokeInFront,
                               DepthRelation surfaceInFront) {
  switch (PlaceOfStroke(stroke, surface)) {
    case StrokePlace::inFront:
      return strokeInFront;
    case StrokePlace::behind:
      return surfaceInFront;
    case StrokePlace::crossing:
      return DepthRelation::crossing;
    case StrokePlace::onSurface:
      break;
  }
  const bool isForeignOverlay = stroke.group->flags & kGroupOverlay && stroke.group != surface.group;
  return isForeignOverlay ? surfaceInFront : strokeInFront;
}

}  // namespace

DepthRelation CompareFacetDepths(const FacetRec& earlier, const FacetRec& later) {
  using enum DepthRelation;
  if (IsStroke(later) && !IsStroke(earlier))
    return RelationOfStroke(later, earlier, laterInFront, earlierInFront);
  if (IsStroke(earlier) && !IsStroke(later))
    return RelationOfStroke(earlier, later, earlierInFront, laterInFront);

  const double tolerance = frame.camera.depthTolerance;
  const DepthRelation tie = later.group->flags & kGroupOverlay ? earlierInFront : laterInFront;

  const DepthRange earlierRange = DepthRangeOf(earlier), laterRange = DepthRangeOf(later);
  if (earlierRange.nearest >= laterRange.farthest - tolerance)
    return laterRange.nearest >= earlierRange.farthest - tolerance ? tie : laterInFront;
  if (earlierRange.farthest < laterRange.nearest + tolerance) return earlierInFront;

  FacetScanRec earlierOutline, laterOutline;
  ClcsSetupScanFacet(earlier, earlierOutline, nullptr);
  ClcsSetupScanFacet(later, laterOutline, nullptr);
  const Sides sides = SidesOf(earlierOutline, later);
  if (sides.Crossed()) {
    const Sides laterSides = SidesOf(laterOutline, earlier);
    if (laterSides.Crossed()) return crossing;
    if (laterSides.Off() == 0 || IsBent(laterOutline, laterSides)) return tie;
    return laterSides.behind ? earlierInFront : laterInFront;
  }
  if (IsBent(earlierOutline, sides)) return tie;
  if (sides.behind) return laterInFront;
  return sides.inFront ? earlierInFront : tie;
}

}  // namespace engine
