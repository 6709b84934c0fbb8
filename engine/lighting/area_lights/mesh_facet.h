#pragma once

#include <cstdint>
#include <span>

#include "engine/runtime/math_types.h"

namespace engine {

struct FacetRec;

// A part of a surface that shines: a triangle, or a quadrangle with the triangles 0, 1, 2 and 0, 2, 3 of its
// vertices.
struct MeshLightFacet {
  // Each place that is lit looks at these first.
  Point center;
  Vec3 normal;  // towards the lit side
  float area = 0;
  float longestEdge = 0;
  float brightness = 0;
  Color3 color;

  Point vertices[4];  // exactly where rays meet them
  bool isQuad = false;
  float firstShare = 1;             // of the area, which the first triangle has
  FacetRec* source[2] = {};         // the second one, when two triangles make the quadrangle
  uint32_t lastVertex[2] = {2, 3};  // where in their sources the triangles lie, see FacetPlace
  int32_t component = -1;           // of the mesh: facets that hang together

  std::span<const Point> Corners() const { return {vertices, isQuad ? 4u : 3u}; }
  bool Has(const FacetRec* facet) const { return facet == source[0] || facet == source[1]; }
  FacetRec& Source(int triangle) const { return *source[source[1] ? triangle : 0]; }

  // Normals of vertices tell the lit side, or the dark one. False when the polygon has no area.
  bool FromPolygon(FacetRec& polygon, bool normalsAreTurned);

  // Makes a quadrangle of two triangles. Edge n runs from vertex n to the next one.
  void MergeTriangle(const MeshLightFacet& neighbor, int ownEdge, int neighborEdge);

 private:
  void FindMiddle();
};

}  // namespace engine
