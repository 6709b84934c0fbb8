#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"
#include "engine/scene/shading_sample.h"

// Where a point lies within its facet: surface parameters u and v, from 0 to 1 along the edges.
namespace engine {

// How the points of one facet map to u and v, in the two coordinates that are left when the longest axis of
// its normal is dropped.
struct FacetSampleRec {
  enum Flag : uint32_t {
    kAxis = 3,  // 0 x dropped, 1 y, 2 z
    kLowerRoot = 0x800,
    kParallelSides = 0x1000,  // two opposite sides of a quadrangle are parallel:
    kParallelBases = 0x2000,  // the second and fourth, the first and third
    kFlipped = 0x4000,
    kAffine = 0x8000,
  };
  uint32_t flags = 0;
  double origin[2] = {};
  Point normal;  // towards the eye
  Point vertex[4];
  double k1 = 0, k2 = 0, k3 = 0, k4 = 0;
  double a[2] = {}, b[2] = {}, c[2] = {};
  double k0 = 0;
  double eps1 = 0, eps2 = 0;
};

// A point without its x, y or z coordinate.
struct PlanePoint {
  double first, second;
};
inline PlanePoint operator+(PlanePoint a, PlanePoint b) { return {a.first + b.first, a.second + b.second}; }
inline PlanePoint operator-(PlanePoint a, PlanePoint b) { return {a.first - b.first, a.second - b.second}; }
inline double Cross(PlanePoint a, PlanePoint b) { return a.first * b.second - a.second * b.first; }
inline PlanePoint DropAxis(const Point& point, int axis) {
  return {axis == 0 ? point.z : point.x, axis == 1 ? point.z : point.y};
}

struct SurfacePosition {
  float u = 0, v = 0;
};

// False when a point or a line has no normal; it then gets (0, 0, 1).
bool ClcsSetupFacetSample(GroupRec& group, const FacetRec& facet, FacetSampleRec& facetSample);

SurfacePosition PositionInQuadrangle(const FacetSampleRec& facetSample, double dx, double dy);

inline SurfacePosition ClcsFacetUvAt(const FacetSampleRec& facetSample, double first, double second) {
  const double dx = first - facetSample.origin[0], dy = second - facetSample.origin[1];
  if (!(facetSample.flags & FacetSampleRec::kAffine)) return PositionInQuadrangle(facetSample, dx, dy);
  return {float(facetSample.k1 * dx + facetSample.k2 * dy), float(facetSample.k3 * dx + facetSample.k4 * dy)};
}

inline SurfacePosition SurfacePositionOf(const FacetSampleRec& facetSample, const Point& point) {
  const PlanePoint kept = DropAxis(point, int(facetSample.flags & FacetSampleRec::kAxis));
  return ClcsFacetUvAt(facetSample, kept.first, kept.second);
}

// How far the surface moves from the sample to the next column and to the next row.
void ClcsSetupFacetGradients(ShadingSampleRec& sample);

bool ClcsIsFrontFacing(GroupRec& group);  // the group's transform mirrors nothing

bool TurnToEye(Point& normal, const Point& at);  // whether it had to be negated

// The unit normal of the plane through three points, towards the eye; false and zero when they have no area.
bool ClcsPlaneFromPoints(const Point* points, Point& normal, bool& negated);

// The sign tells which way round the corners of a facet lie in the two coordinates that are kept.
void ClcsDominantAxis(const Point& normal, int& axis, bool& sign);

}  // namespace engine
