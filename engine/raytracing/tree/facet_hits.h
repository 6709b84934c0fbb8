#pragma once

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/raytracing/tree/leaf_filter.h"
#include "engine/runtime/vector_math.h"

// Which facets of a leaf does a ray hit?
namespace engine {

// ---- A ray and a facet ----

inline bool SameNormal(const FacetRec& facetA, const VertexRec& a, const FacetRec& facetB,
                       const VertexRec& b) {
  if (!(facetA.group->flags & facetB.group->flags & kGroupHasNormals)) return false;
  const Vec3 &first = a.At<Vec3>(facetA.group->normalPlace), &second = b.At<Vec3>(facetB.group->normalPlace);
  return first.x == second.x && first.y == second.y && first.z == second.z;
}

// Whether the facets meet in a vertex without an edge.
inline bool AreSmoothNeighbors(const FacetRec& a, const FacetRec& b) {
  for (int i = 0; i < a.VertexCount(); ++i) {
    for (int j = 0; j < b.VertexCount(); ++j) {
      const VertexRec &first = *a.vertex[i], &second = *b.vertex[j];
      if (&first == &second) return true;
      const Point &p = first.InSpace(), &q = second.InSpace();
      if (p.x == q.x && p.y == q.y && p.z == q.z && SameNormal(a, first, b, second)) return true;
    }
  }
  return false;
}

// Where the ray meets a triangle of the facet, by Cramer's rule.
inline bool MeetTriangle(const Ray& ray, const FacetRec& facet, uint32_t lastVertex, RayHit& hit) {
  const Point& corner = facet.vertex[0]->InSpace();
  const Point a = Difference(facet.vertex[lastVertex - 1]->InSpace(), corner),
              b = Difference(facet.vertex[lastVertex]->InSpace(), corner),
              start = Difference(ray.origin, corner);
  const Point normal = Cross(a, b), across = Cross(ray.direction, start);
  const double slope = PointDot(normal, ray.direction), inverse = 1 / slope;
  if (slope * slope <= 1e-20 * PointDot(normal, normal)) return false;
  hit.lastVertex = lastVertex;
  hit.distance = -PointDot(normal, start) * inverse;
  hit.u = PointDot(across, b) * inverse;
  hit.v = -PointDot(across, a) * inverse;
  return (hit.u >= -kFacetTolerance) & (hit.v >= -kFacetTolerance) & (hit.u + hit.v <= 1 + kFacetTolerance);
}

inline bool SeesSide(const Ray& ray, const FacetRec& facet) {
  const SeenSides seen = facet.group->seenSides;
  if (seen == SeenSides::both || ray.meetsAllSides) return true;
  const Point &a = facet.vertex[0]->InSpace(), &b = facet.vertex[1]->InSpace(),
              &c = facet.vertex[2]->InSpace();
  const double slope = PointDot(Cross(Difference(b, a), Difference(c, a)), ray.direction);
  return seen == SeenSides::averted ? slope > 0 : slope < 0;
}

inline bool MayHit(const Ray& ray, const FacetRec& facet) {
  return &facet != ray.skipFacet && facet.group->flags & ray.kind;
}

// Beyond `limit` is no hit.
inline bool HitFacet(const Ray& ray, FacetRec& facet, double limit, RayHit& hit) {
  if (!MayHit(ray, facet)) return false;
  if (!MeetTriangle(ray, facet, 2, hit) && !(facet.VertexCount() > 3 && MeetTriangle(ray, facet, 3, hit)))
    return false;
  if (!(hit.distance > ray.nearest && hit.distance < limit) || !SeesSide(ray, facet)) return false;
  hit.facet = &facet;
  hit.group = facet.group;
  hit.point = PointAlong(ray.origin, ray.direction, hit.distance);
  const FacetRec* start = ray.checksNeighbors ? ray.startFacet : nullptr;
  return !start || start->VertexCount() < 3 || !AreSmoothNeighbors(*start, facet);
}

// ---- A ray and a leaf ----

// Calls visit(i, facet) for the facets of a leaf that the ray may hit, in their order, until it returns true.
template <class Filter, class Visit>
inline bool ForEachCloseFacet(const Filter& filter, BspLeaf& leaf, Visit visit) {
  const std::span<const FacetRef> facets = leaf.Facets();
  for (uint32_t first = 0; first < facets.size(); first += Filter::kCount) {
    for (uint32_t close = filter.CloseFacets(first); close != 0; close &= close - 1) {
      const uint32_t i = first + uint32_t(__builtin_ctz(close));
      if (visit(i, *FacetOfRef(facets[i]))) return true;
    }
  }
  return false;
}

}  // namespace engine
