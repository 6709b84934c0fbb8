#include "engine/raytracing/tree/leaf_sketches.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "engine/maps/frame_memory.h"
#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- A triangle ----

namespace {

struct LinearFunction {
  double factors[4];  // of x, y, z and 1

  // Zero at a corner, from which the middle of the leaf lies that far.
  LinearFunction(const Point& gradient, const Point& middle)
      : factors{gradient.x, gradient.y, gradient.z, PointDot(gradient, middle)} {}

  bool IsFinite() const { return std::isfinite(factors[0] + factors[1] + factors[2] + factors[3]); }
  double Largest() const {
    return std::max(
        {std::fabs(factors[0]), std::fabs(factors[1]), std::fabs(factors[2]), std::fabs(factors[3])});
  }

  void Store(double scale, int32_t* words) const {
    const __m128d by = _mm_set1_pd(scale);
    const __m128i low = _mm_cvtpd_epi32(_mm_loadu_pd(factors) * by),
                  high = _mm_cvtpd_epi32(_mm_loadu_pd(factors + 2) * by);
    _mm_storel_epi64(reinterpret_cast<__m128i*>(words),
                     _mm_packs_epi32(_mm_unpacklo_epi64(low, high), __m128i()));
  }
};

}  // namespace

// Its corners are those of the facet with the numbers 0, `lastVertex` - 1 and `lastVertex`.
static FacetSketch SketchTriangle(const FacetRec& facet, int lastVertex, const LeafSpace& space) {
  constexpr double kThinnest = 1e-20;  // below this, rounding may turn the plane
  const Point& corner = facet.vertex[0]->InSpace();
  const Point a = Difference(facet.vertex[lastVertex - 1]->InSpace(), corner),
              b = Difference(facet.vertex[lastVertex]->InSpace(), corner), normal = Cross(a, b);
  Point middle{space.middle[0], space.middle[1], space.middle[2]};
  PointScale(middle, Difference(middle, corner), space.scale);

  // For a place x from the corner on, u = x · (b × normal) / normal² and v = x · (normal × a) / normal².
  const double square = PointDot(normal, normal), one = square * space.scale;
  const LinearFunction height(normal, middle), u(Cross(b, normal), middle), v(Cross(normal, a), middle);
  const double highest = height.Largest(), widest = std::max({u.Largest(), v.Largest(), one});
  FacetSketch sketch;
  const bool isSound = square > kThinnest * PointDot(a, a) * PointDot(b, b) && height.IsFinite() &&
                       u.IsFinite() && v.IsFinite() && std::isfinite(one);
  if (!isSound) return sketch;
  height.Store(FacetSketch::kMost / highest, sketch.words + FacetSketch::kHeight);
  u.Store(FacetSketch::kMost / widest, sketch.words + FacetSketch::kU);
  v.Store(FacetSketch::kMost / widest, sketch.words + FacetSketch::kV);
  sketch.words[FacetSketch::kOne] = int32_t(one * FacetSketch::kMost / widest);
  return sketch;
}

// ---- All leaves ----

static void SketchFacets(BspLeaf& leaf) {
  int32_t* words = leaf.Sketches();
  for (int triangle = 0; triangle <= int(leaf.hasQuadrangles); ++triangle) {
    for (const FacetRef facet : leaf.Facets()) {
      const FacetRec& record = *FacetOfRef(facet);
      const FacetSketch sketch =
          SketchTriangle(record, std::min(2 + triangle, record.VertexCount() - 1), leaf.space);
      for (uint32_t row = 0; row < FacetSketch::kRows; ++row)
        words[row * leaf.facetCount] = sketch.words[row];
      ++words;
    }
    words += (FacetSketch::kRows - 1) * leaf.facetCount;
  }
}

template <class Visit>
static void ForEachLeaf(Visit visit) {
  for (uint32_t i = 0; i < bsp.nodeCount && CheckHostCallback(); ++i) {
    for (BspLink& link : bsp.nodes[i].links) {
      if (link.IsLeaf() && !link.IsNothing()) visit(link, bsp.LeafOf(link));
    }
  }
}

void SketchLeaves() {
  uint64_t plain = BspLeaf::SizeFor(0, 0), sketched = plain;
  ForEachLeaf([&](BspLink, const BspLeaf& leaf) {
    plain += leaf.Size();
    sketched += leaf.SketchedSize();
  });
  const uint64_t most = std::min(MostMemoryOfSketches() / alignof(BspLeaf), BspLink::kMostPlaces);
  if (errors.AbortFlag || plain > most) return;
  uint64_t left = std::min(sketched, most) - plain;
  constexpr uint64_t kReadBeyondEnd = 64;
  auto* const leaves = static_cast<uint8_t*>(EngineAlloc((plain + left) * alignof(BspLeaf) + kReadBeyondEnd));
  if (!leaves) return;

  uint32_t place = PutEmptyLeaf(leaves);
  ForEachLeaf([&](BspLink& link, BspLeaf& old) {
    auto& leaf = *new (leaves + uint64_t{place} * alignof(BspLeaf)) BspLeaf(old);
    const uint64_t added = old.SketchedSize() - old.Size();
    leaf.hasSketches = added <= left;
    if (leaf.hasSketches) left -= added;
    std::ranges::copy(old.Facets(), leaf.Facets().begin());
    if (leaf.hasSketches) SketchFacets(leaf);
    link = BspLink::ToLeaf(place);
    place += leaf.Size();
  });
  EngineFree(bsp.leaves);
  bsp.leaves = leaves;
}

}  // namespace engine
