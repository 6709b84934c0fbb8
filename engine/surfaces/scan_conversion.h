#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// Turns a facet into the spans of samples that it covers, row by row.
namespace engine {

struct ScanEdgeRec {
  static constexpr int32_t kFinished = INT32_MAX;
  int32_t firstRow = kFinished;
  int32_t lastRow = 0;
  double step = 0;  // x per row
  double x = 0;     // at the current row
};

// The facet being scanned, clipped at the near and clip planes.
struct FacetScanRec {
  static constexpr int kMaximumCorners = 6;  // of a quadrangle that loses two opposite corners
  Point clippedCorners[kMaximumCorners];
  const Point* corners[kMaximumCorners] = {};  // on the screen with their stored depth, in order
  ScanEdgeRec edges[kMaximumCorners];
  float size = 0;   // half the size of a point, half the width of a line at its first end
  float size2 = 0;  // at its second end
  Rect band;
  uint32_t cornerCount = 0;
  uint32_t edgeCount = 0;
  uint32_t clippedCount = 0;  // vertices that were cut away
};

// First the set-up, then the spans, then every row from the facet's first on, none left out. The set-up gives
// no corners when the whole facet is clipped. Each row is a turn of the host; once the run stops, all are
// empty.
void ClcsSetupScanFacet(const FacetRec& facet, FacetScanRec& scan, const Rect* band);
void ClcsSetupFacetSpans(const FacetRec& facet, FacetScanRec& scan);
bool ClcsNextSpan(FacetScanRec& scan, int32_t row, int32_t& firstColumn, int32_t& lastColumn);

bool ClcsClipScanFacet(FacetScanRec& scan);  // false when nothing is left
bool ClcsFacetDepthPlane(const FacetScanRec& scan, double plane[3], bool& facing);
bool ClcsFacetScanRows(const FacetScanRec& scan, uint32_t facetFlags, int32_t& firstRow, int32_t& lastRow);

}  // namespace engine
