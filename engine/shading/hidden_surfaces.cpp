// Every sample of the band holds the front facet found so far. A facet that is drawn meets the stored ones in
// runs of samples, and two facets are compared once for all samples where they meet.
//
// Behind surfaces that may let light through lie further layers: a facet that loses against one of them is
// marked, and the next pass draws the marked facets again. How facets lie to each other is no strict order,
// for bent ones, lines on surfaces and those within the tolerance of depths: three can lie in a ring. So it
// decides about the front layer and between opaque surfaces only. Further layers go by the rounded depth at
// the sample, which brings every facet up once: a sample takes what lies behind the layer before, except the
// facet of its front layer.
#include "engine/shading/hidden_surfaces.h"

#include <algorithm>

#include "engine/runtime/band_progress.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/facet_depth_relation.h"
#include "engine/surfaces/projection.h"

namespace engine {
namespace {

// The samples that a facet may take.
enum class Reach { everywhere, onSurfaces, behindLayer };

struct Drawing {
  BandRec& band;
  FacetRec* facet = nullptr;  // being drawn
  int32_t row = 0;
  bool leavesLayer = false;  // some facet is marked for the next pass

  // At a place of the row, counted from the band's left side.
  double DepthAt(const FacetRec& shown, int32_t place) const {
    return FacetDepthAt(shown, band.sampleRect.left + place, row);
  }
  // Close depths count as equal, so that facets in one plane do not change places from sample to sample.
  float RoundedDepthAt(const FacetRec& shown, int32_t place) const { return float(DepthAt(shown, place)); }
};

// ---- Two facets ----

// The order in which the facets of a pass are drawn.
bool IsDrawnLater(const FacetRec& facet, const FacetRec& other) {
  if (facet.group == other.group) return facet.self > other.self;
  return !(facet.group->flags & kGroupDrawn);
}

// Who gets the samples where the facet that is drawn meets a stored one.
enum class Rule : uint32_t {
  drawn = uint32_t(DepthRelation::laterInFront),
  stored = uint32_t(DepthRelation::earlierInFront),
  nearer = uint32_t(DepthRelation::crossing),
  nearerRounded
};

Rule RuleBetween(FacetRec& stored, const FacetRec& drawn, int32_t layer) {
  if (layer > 0 && (stored.flags | drawn.flags) & kFacetTransparent) return Rule::nearerRounded;
  constexpr uint32_t kRelation = 3;
  if ((stored.relation & ~kRelation) != drawn.self)
    stored.relation = drawn.self | uint32_t(CompareFacetDepths(stored, drawn));
  return Rule(stored.relation & kRelation);
}

// ---- Drawing ----

void MarkForNextLayer(Drawing& drawing, FacetRec& facet) {
  facet.flags |= kFacetRetest;
  drawing.leavesLayer = true;
}

// Calls visit(from, to) for the parts of a run where the condition holds.
template <class Condition, class Visit>
void ForEachPart(int32_t begin, int32_t end, Condition condition, Visit visit) {
  while (begin < end) {
    const int32_t from = begin;
    while (begin < end && condition(begin)) ++begin;
    if (from < begin) visit(from, begin);
    while (begin < end && !condition(begin)) ++begin;
  }
}

// The samples of a run hold the same facet, or none. At equal depth the facet that is drawn gets them.
void DrawRun(Drawing& drawing, uint32_t* words, int32_t begin, int32_t end) {
  FacetRec& facet = *drawing.facet;
  int32_t taken = 0;
  const auto take = [&](int32_t from, int32_t to) {
    std::fill(words + from, words + to, facet.self);
    taken += to - from;
  };
  if (words[begin] == 0) return take(begin, end);

  FacetRec& stored = *FacetOfRef(words[begin]);
  const Rule rule = RuleBetween(stored, facet, drawing.band.layer);
  if (rule == Rule::drawn) {
    take(begin, end);
  } else if (rule != Rule::stored) {
    const auto isNearer = [&](int32_t place) {
      if (rule == Rule::nearer) return drawing.DepthAt(facet, place) <= drawing.DepthAt(stored, place);
      return drawing.RoundedDepthAt(facet, place) <= drawing.RoundedDepthAt(stored, place);
    };
    ForEachPart(begin, end, isNearer, take);
  }
  if (taken > 0 && facet.flags & kFacetTransparent) MarkForNextLayer(drawing, stored);
  if (taken < end - begin && stored.flags & kFacetTransparent) MarkForNextLayer(drawing, facet);
}

// The part of the run where the facet lies behind the layer before.
void DrawRunBehind(Drawing& drawing, uint32_t* words, int32_t begin, int32_t end, const FacetRec& before) {
  const bool isEqualBehind = drawing.band.layer == 1 || IsDrawnLater(before, *drawing.facet);
  const auto isBehind = [&](int32_t place) {
    const float depth = drawing.RoundedDepthAt(*drawing.facet, place);
    const float depthBefore = drawing.RoundedDepthAt(before, place);
    return depth > depthBefore || (isEqualBehind && depth == depthBefore);
  };
  ForEachPart(begin, end, isBehind, [&](int32_t from, int32_t to) { DrawRun(drawing, words, from, to); });
}

template <Reach reach>
void DrawSpan(Drawing& drawing, int32_t begin, int32_t end) {
  const BandRec& band = drawing.band;
  const int32_t bandRow = drawing.row - band.sampleRect.top;
  uint32_t* words = band.surfaceRows[bandRow];
  while (begin < end) {
    const int32_t start = begin;
    const uint32_t stored = words[start];
    while (++begin < end && words[begin] == stored) {
    }
    if (reach == Reach::everywhere || stored != 0) DrawRun(drawing, words, start, begin);
  }
}

// In a later pass. Samples that are opaque by now have no layer before.
template <>
void DrawSpan<Reach::behindLayer>(Drawing& drawing, int32_t begin, int32_t end) {
  const BandRec& band = drawing.band;
  const int32_t bandRow = drawing.row - band.sampleRect.top;
  uint32_t* words = band.surfaceRows[bandRow];
  const uint32_t* layer = band.previousRows[bandRow];
  const uint32_t* front = band.layer > 1 ? band.frontRows[bandRow] : layer;
  // An overlay may be missing from the front layer because there was nothing to lie on.
  const bool isBehindFront = band.layer == 1 && !(drawing.facet->group->flags & kGroupOverlay);
  while (begin < end) {
    const int32_t start = begin;
    const uint32_t stored = words[start], before = layer[start], first = front[start];
    while (++begin < end && words[begin] == stored && layer[begin] == before && front[begin] == first) {
    }
    if (before == 0 || FacetOfWord(first) == drawing.facet) continue;
    if (isBehindFront)
      DrawRun(drawing, words, start, begin);
    else
      DrawRunBehind(drawing, words, start, begin, *FacetOfWord(before));
  }
}

template <Reach reach>
void DrawFacet(Drawing& drawing) {
  BandRec& band = drawing.band;
  const FacetRec& facet = *drawing.facet;
  ClcsSetupScanFacet(facet, band.scan, &band.sampleRect);
  ClcsSetupFacetSpans(facet, band.scan);
  const int32_t lastRow = std::min(facet.lastRow, band.sampleRect.bottom - 1);
  for (int32_t row = std::max(facet.firstRow, band.sampleRect.top); row <= lastRow; ++row) {
    int32_t firstColumn, lastColumn;
    if (!ClcsNextSpan(band.scan, row, firstColumn, lastColumn)) continue;
    const int32_t begin = firstColumn - band.sampleRect.left, end = lastColumn + 1 - band.sampleRect.left;
    RowExtent& extent = band.ExtentOf(band.surfaceRows[row - band.sampleRect.top]);
    extent = {std::min(extent.first, begin), std::max(extent.end, end)};
    band.hasSurfaces = true;
    drawing.row = row;
    DrawSpan<reach>(drawing, begin, end);
  }
}

bool TakesPart(const BandRec& band, FacetRec& facet) {
  if (facet.flags & kFacetRemoved || (band.layer > 0 && !(facet.flags & kFacetRetest))) return false;
  if (facet.flags & kFacetRetest) facet.flags &= ~kFacetRetest;  // most facets are not written to
  return facet.lastRow >= band.sampleRect.top && facet.firstRow < band.sampleRect.bottom;
}

template <Reach reach>
void DrawGroup(Drawing& drawing, const GroupRec& group, int32_t number) {
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    if (TakesPart(drawing.band, facet)) {
      drawing.facet = &facet;
      DrawFacet<reach>(drawing);
    }
    ++number;
    return WorkStep(uint32_t(number), number);
  });
}

}  // namespace

bool HideSurfaces(BandRec& band, bool firstPass) {
  band.layer = firstPass ? 0 : band.layer + 1;
  BeginBandProgress(
      TempPString("Hiding Surfaces"), band.pixelRect,
      {.total = uint32_t(FrameFacetCount()), .color = 192, .nextColor = firstPass ? 255u : 128u});
  for (GroupRec* group = groups.first; group; group = group->next) group->flags &= ~kGroupDrawn;

  Drawing drawing{band};
  int32_t number = 0;
  for (GroupRec* group = groups.first; group && !errors.AbortFlag; group = group->next) {
    if (group->flags & kGroupVisible) {
      const auto draw = !firstPass                     ? DrawGroup<Reach::behindLayer>
                        : group->flags & kGroupOverlay ? DrawGroup<Reach::onSurfaces>
                                                       : DrawGroup<Reach::everywhere>;
      draw(drawing, *group, number);
    }
    number += int32_t(group->facets.count);
    group->flags |= kGroupDrawn;
  }
  EndProgress();
  return drawing.leavesLayer;
}

}  // namespace engine
