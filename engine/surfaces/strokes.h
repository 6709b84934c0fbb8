#pragma once

#include "engine/scene/group_records.h"

// What points and lines cover. Scan conversion, culling, hidden surfaces and shading all ask here, so that a
// stroke is the same for each of them.
namespace engine {

struct FacetScanRec;

// Half its width at each corner, once it is clipped: an end behind the eye would have no size.
void SetStrokeSizes(const FacetRec& facet, FacetScanRec& scan);

// The corners of the area that it covers on the screen.
void StrokeOutline(const FacetScanRec& scan, bool isOneSided, Point outline[4]);

void StrokeDepthPlane(const FacetScanRec& scan, double plane[3]);

// How many samples the group's strokes may cover beyond a place on the screen where one of them ends.
double StrokeReach(const GroupRec& group, const Point& end);

// How a stroke lies to the plane of a polygon, as the eye sees it.
enum class StrokePlace { onSurface, inFront, behind, crossing };
StrokePlace PlaceOfStroke(const FacetRec& stroke, const FacetRec& surface);

// The unit normal of a stroke with ends in camera space, towards the eye; false when it has none.
bool StrokeNormal(const GroupRec& group, const FacetRec& facet, const Point* ends, Point& normal);

}  // namespace engine
