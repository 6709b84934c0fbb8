#include "engine/raytracing/tree/facet_parts.h"

#include <immintrin.h>

#include <algorithm>
#include <cmath>

#include "engine/runtime/lanes.h"

namespace engine {

// ---- One facet ----

FacetShape ShapeOf(const FacetRec& facet) {
  const int count = facet.VertexCount();
  const auto corner = [&](int i) { return facet.vertex[std::min(i, count - 1)]->InSpace(); };
  return {{corner(0), corner(1), corner(2), corner(3)}, count};
}

SpaceBox BoxOf(const FacetShape& shape) {
  SpaceBox box;
  for (const Point& corner : shape.corners) box.Include(corner);
  return box;
}

// A triangle that planes may cut: each of the six sides of a box adds a corner at most. One more may be there
// before the one that it replaces is gone.
struct Polygon {
  static constexpr int kMostCorners = 10;
  union {
    Point corners[kMostCorners];  // to clear them would take as long as a cut
  };
  int count = 0;
  Polygon() {}
};

// Leaves what lies beyond the limit, or before it when the side is -1.
static void Cut(const Polygon& polygon, double Point::*axis, double limit, double side, Polygon& rest) {
  rest.count = 0;
  if (polygon.count == 0) return;
  const Point* start = &polygon.corners[polygon.count - 1];
  double before = (start->*axis - limit) * side;
  for (int i = 0; i < polygon.count; ++i) {
    const Point* end = &polygon.corners[i];
    const double after = (end->*axis - limit) * side;
    // An outline that lies in the plane but for rounding may cross it more often. That makes no difference.
    const bool hasRoom = rest.count + polygon.count - i < Polygon::kMostCorners;
    if ((before >= 0) != (after >= 0) && hasRoom) {
      const double share = before / (before - after);
      Point& crossing = rest.corners[rest.count++];
      crossing = {start->x + (end->x - start->x) * share, start->y + (end->y - start->y) * share,
                  start->z + (end->z - start->z) * share};
      crossing.*axis = limit;
    }
    if (after >= 0) rest.corners[rest.count++] = *end;
    start = end;
    before = after;
  }
}

SpaceBox PartOfFacet(const FacetShape& facet, const SpaceBox& cell) {
  const SpaceBox facetBox = BoxOf(facet);
  if (cell.Holds(facetBox)) return facetBox;
  SpaceBox part;
  Polygon polygons[2];
  for (int last = 2; last < facet.vertexCount; ++last) {
    Polygon *polygon = &polygons[0], *rest = &polygons[1];
    polygon->count = 3;
    polygon->corners[0] = facet.corners[0];
    polygon->corners[1] = facet.corners[last - 1];
    polygon->corners[2] = facet.corners[last];
    const auto cut = [&](double Point::*axis, double limit, double side) {
      Cut(*polygon, axis, limit, side, *rest);
      std::swap(polygon, rest);
    };
    for (const auto axis : kCoordinates) {
      if (facetBox.minimum.*axis < cell.minimum.*axis) cut(axis, cell.minimum.*axis, 1);
      if (facetBox.maximum.*axis > cell.maximum.*axis) cut(axis, cell.maximum.*axis, -1);
    }
    for (int i = 0; i < polygon->count; ++i) part.Include(polygon->corners[i]);
  }
  return part;
}

// ---- Four facets at once ----

namespace {

using Doubles = __m256d;  // a number of each facet
using Mask = decltype(Doubles() < Doubles());

// Four triangles that planes cut, with the arithmetic of one. So that all take the same steps, an outline is
// a heap of edges: each cut shortens some and adds one. Edges that are gone, or never came, are no numbers.
class FourOutlines {
 public:
  [[gnu::target("avx2")]] FourOutlines(const Doubles (&a)[3], const Doubles (&b)[3], const Doubles (&c)[3]) {
    for (int axis = 0; axis < 3; ++axis) {
      edges[0].start[axis] = edges[2].end[axis] = a[axis];
      edges[1].start[axis] = edges[0].end[axis] = b[axis];
      edges[2].start[axis] = edges[1].end[axis] = c[axis];
    }
  }

  template <int axis, int side>
  [[gnu::target("avx2")]] void Cut(Mask isCut, double plane) {
    if (_mm256_movemask_pd(Doubles(isCut)) == 0) return;
    const Doubles limit = isCut ? _mm256_set1_pd(plane) : _mm256_set1_pd(-side * SpaceBox::kNowhere);
    const Doubles nothing = _mm256_set1_pd(NAN);
    Edge added{{nothing, nothing, nothing}, {nothing, nothing, nothing}};
    Mask hasLeft{};
    for (Edge& edge : std::span(edges, count)) {
      const Doubles before = edge.start[axis] - limit, after = edge.end[axis] - limit;
      const Mask keepsStart = side > 0 ? before >= 0 : before <= 0,
                 keepsEnd = side > 0 ? after >= 0 : after <= 0;
      const Mask leaves = keepsStart & ~keepsEnd, enters = keepsEnd & ~keepsStart;
      const Doubles share = Choose(keepsStart | keepsEnd, before / (before - after), nothing);
#pragma GCC unroll 3
      for (int i = 0; i < 3; ++i) {
        const Doubles crossing = i == axis ? Choose(keepsStart | keepsEnd, limit, nothing)
                                           : edge.start[i] + (edge.end[i] - edge.start[i]) * share;
        added.start[i] = Choose(leaves, crossing, added.start[i]);
        added.end[i] = Choose(enters, crossing, added.end[i]);
        edge.start[i] = Choose(keepsStart, edge.start[i], crossing);
        edge.end[i] = Choose(keepsEnd, edge.end[i], crossing);
      }
      hasLeftTwice |= hasLeft & leaves;
      hasLeft |= leaves;
    }
    edges[count++] = added;
  }

  // Where the cuts of a single polygon may give something else: it has left more than once, by rounding.
  [[gnu::target("avx2")]] Mask IsDoubtful() const { return hasLeftTwice; }

  [[gnu::target("avx2")]] void AddTo(Doubles (&minimum)[3], Doubles (&maximum)[3]) const {
    for (const Edge& edge : std::span(edges, count)) {
#pragma GCC unroll 3
      for (int axis = 0; axis < 3; ++axis) {
        minimum[axis] = _mm256_min_pd(edge.start[axis], minimum[axis]);
        maximum[axis] = _mm256_max_pd(edge.start[axis], maximum[axis]);
      }
    }
  }

 private:
  struct Edge {
    Doubles start[3], end[3];
  };

  [[gnu::target("avx2")]] static Doubles Choose(Mask mask, Doubles yes, Doubles no) {
    return _mm256_blendv_pd(no, yes, Doubles(mask));
  }

  Edge edges[3 + 6];
  size_t count = 3;
  Mask hasLeftTwice{};
};

}  // namespace

[[gnu::target("avx2")]] static void TakeCorners(const FacetRec* const (&facets)[4], int corner,
                                                Doubles (&corners)[3]) {
  const auto at = [&](int i) -> const Point& {
    return facets[i]->vertex[std::min(corner, facets[i]->VertexCount() - 1)]->InSpace();
  };
  const Point &a = at(0), &b = at(1), &c = at(2), &d = at(3);
  corners[0] = Doubles{a.x, b.x, c.x, d.x};
  corners[1] = Doubles{a.y, b.y, c.y, d.y};
  corners[2] = Doubles{a.z, b.z, c.z, d.z};
}

// Returns a bit for each facet whose part is in doubt.
[[gnu::target("avx2"), gnu::flatten]] static uint32_t PartsOfFour(const FacetRec* const (&facets)[4],
                                                                  const SpaceBox& cell, SpaceBox* parts,
                                                                  size_t count) {
  const Mask isQuadrangle = Mask{facets[0]->VertexCount(), facets[1]->VertexCount(), facets[2]->VertexCount(),
                                 facets[3]->VertexCount()} > 3;
  Doubles corners[4][3], minimum[3], maximum[3], squares{};
  Mask isBelow[3] = {}, isAbove[3] = {};
#pragma GCC unroll 4
  for (int i = 0; i < 4; ++i) {
    TakeCorners(facets, i, corners[i]);
#pragma GCC unroll 3
    for (int axis = 0; axis < 3; ++axis) {
      isBelow[axis] |= corners[i][axis] < cell.minimum.*kCoordinates[axis];
      isAbove[axis] |= corners[i][axis] > cell.maximum.*kCoordinates[axis];
      squares += corners[i][axis] * corners[i][axis];
    }
  }
  Mask isDoubtful = ~(squares < SpaceBox::kNowhere);
  std::fill_n(minimum, 3, _mm256_set1_pd(SpaceBox::kNowhere));
  std::fill_n(maximum, 3, _mm256_set1_pd(-SpaceBox::kNowhere));
  for (int last = 2;; ++last) {
    FourOutlines outlines(corners[0], corners[last - 1], corners[last]);
    outlines.Cut<0, 1>(isBelow[0], cell.minimum.x);
    outlines.Cut<0, -1>(isAbove[0], cell.maximum.x);
    outlines.Cut<1, 1>(isBelow[1], cell.minimum.y);
    outlines.Cut<1, -1>(isAbove[1], cell.maximum.y);
    outlines.Cut<2, 1>(isBelow[2], cell.minimum.z);
    outlines.Cut<2, -1>(isAbove[2], cell.maximum.z);
    outlines.AddTo(minimum, maximum);
    isDoubtful |= outlines.IsDoubtful();
    if (last == 3 || _mm256_movemask_pd(Doubles(isQuadrangle)) == 0) break;
    for (auto& corner : corners) {  // triangles have no second half
      for (Doubles& coordinate : corner) coordinate = isQuadrangle ? coordinate : _mm256_set1_pd(NAN);
    }
  }
  for (size_t i = 0; i < count; ++i) {
    parts[i] = {{minimum[0][i], minimum[1][i], minimum[2][i]}, {maximum[0][i], maximum[1][i], maximum[2][i]}};
  }
  return uint32_t(_mm256_movemask_pd(Doubles(isDoubtful)));
}

void PartsOfFacets(std::span<const FacetRec* const> facets, const SpaceBox& cell, SpaceBox* parts) {
  for (size_t first = 0; first < facets.size(); first += 4) {
    const size_t count = std::min<size_t>(facets.size() - first, 4);
    const FacetRec* four[4];
    for (size_t i = 0; i < 4; ++i) four[i] = facets[first + std::min(i, count - 1)];
    uint32_t left = (1u << count) - 1;
    if (hasEightLanes) left &= PartsOfFour(four, cell, parts + first, count);
    for (; left != 0; left &= left - 1) {
      const size_t i = first + size_t(__builtin_ctz(left));
      parts[i] = PartOfFacet(ShapeOf(*facets[i]), cell);
    }
  }
}

}  // namespace engine
