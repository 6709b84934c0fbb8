#include "engine/surfaces/scan_conversion.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/error_state.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/strokes.h"

namespace engine {

// ---- Clipping ----

static void AppendCorner(FacetScanRec& scan, const Point& point) {
  Point& corner = scan.clippedCorners[scan.cornerCount];
  corner = point;
  ClcsProjectPoint(corner.x, corner.y, corner.z);
  scan.corners[scan.cornerCount++] = &corner;
}

static void AppendCrossing(FacetScanRec& scan, const Point& kept, const Point& clipped) {
  Point crossing;
  ClcsClipEdgePoint(kept, clipped, crossing);
  AppendCorner(scan, crossing);
}

// The outline goes on from behind the first run of clipped corners.
static uint32_t FirstCornerBehindClipped(const bool* isClipped, uint32_t count, uint32_t clippedCount) {
  for (uint32_t i = 0; i < count; ++i) {
    if (!isClipped[i] && isClipped[(i + 1) % count]) return (i + 1 + clippedCount) % count;
  }
  return 0;
}

static void ClipLine(FacetScanRec& scan, const Point* ends, const bool* isClipped) {
  for (int i = 0; i < 2; ++i) {
    if (isClipped[i])
      AppendCrossing(scan, ends[1 - i], ends[i]);
    else
      AppendCorner(scan, ends[i]);
  }
}

static void ClipPolygon(FacetScanRec& scan, const Point* corners, const bool* isClipped, uint32_t count) {
  const uint32_t first = FirstCornerBehindClipped(isClipped, count, scan.clippedCount);
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t here = (first + i) % count, next = (here + 1) % count;
    if (!isClipped[here]) AppendCorner(scan, corners[here]);
    if (isClipped[here] && !isClipped[next]) AppendCrossing(scan, corners[next], corners[here]);
    if (!isClipped[here] && isClipped[next]) AppendCrossing(scan, corners[here], corners[next]);
  }
}

// Replaces the facet in the record by what is visible of it, given its corners in camera space.
static bool ClipCorners(FacetScanRec& scan, const Point* corners, uint32_t count) {
  bool isClipped[4];
  scan.clippedCount = 0;
  for (uint32_t i = 0; i < count; ++i) scan.clippedCount += isClipped[i] = IsPointClipped(corners[i]);

  scan.cornerCount = 0;
  if (scan.clippedCount == count) return false;
  if (count == 2)
    ClipLine(scan, corners, isClipped);
  else
    ClipPolygon(scan, corners, isClipped, count);
  return true;
}

bool ClcsClipScanFacet(FacetScanRec& scan) {
  Point corners[4];
  for (uint32_t i = 0; i < scan.cornerCount; ++i) {
    corners[i] = *scan.corners[i];
    ClcsUnprojectPoint(corners[i].x, corners[i].y, corners[i].z);
  }
  return ClipCorners(scan, corners, scan.cornerCount);
}

// ---- Set-up ----

void ClcsSetupScanFacet(const FacetRec& facet, FacetScanRec& scan, const Rect* band) {
  if (band) scan.band = *band;
  scan.cornerCount = uint32_t(facet.VertexCount());
  for (uint32_t i = 0; i < scan.cornerCount; ++i) scan.corners[i] = &facet.vertex[i]->position;
  scan.clippedCount = (facet.flags & kFacetClipped) >> kFacetClippedShift;
  if (scan.clippedCount != 0 && !ClcsClipScanFacet(scan)) return;
  if (facet.VertexCount() <= 2) SetStrokeSizes(facet, scan);
}

// ---- The outline on the screen ----

// Calls visit(corners, count) with pointers to the corners of the area that the facet covers.
template <class Visit>
static auto WithOutline(const FacetScanRec& scan, uint32_t facetFlags, Visit visit) {
  if (scan.cornerCount == 0 || scan.cornerCount > 2) return visit(scan.corners, scan.cornerCount);
  Point stroke[4];
  StrokeOutline(scan, facetFlags & kFacetOneSided, stroke);
  const Point* const corners[4] = {&stroke[0], &stroke[1], &stroke[2], &stroke[3]};
  return visit(corners, 4u);
}

// ---- Spans ----

// Edges that meet a column but for rounding meet it, so that facets next to each other agree.
constexpr double kColumnNoise = 1e-9;

// The last column that is not to the right of an edge.
static int32_t ColumnAt(double x) {
  return TruncateToInt(x >= 0 ? x + kColumnNoise : x - (1 - kColumnNoise));
}

static int32_t FirstAbove(double value) { return TruncateToInt(std::floor(value) + 1); }

// False for an edge that crosses no row. A row on the edge's upper end belongs to the neighbour above.
static bool ClcsSetupEdge(const Point* upper, const Point* lower, int32_t topRow, ScanEdgeRec& edge) {
  if (upper->y > lower->y) std::swap(upper, lower);
  const int32_t first = std::max(FirstAbove(upper->y), topRow);
  edge.lastRow = FloorToInt(lower->y);
  if (edge.lastRow < first) return false;
  edge.firstRow = first;
  edge.step = (lower->x - upper->x) / (lower->y - upper->y);
  edge.x = upper->x + edge.step * (first - upper->y);
  return true;
}

void ClcsSetupFacetSpans(const FacetRec& facet, FacetScanRec& scan) {
  scan.edgeCount = 0;
  WithOutline(scan, facet.flags, [&scan](const Point* const* corners, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
      const Point* next = corners[i + 1 < count ? i + 1 : 0];
      scan.edgeCount += ClcsSetupEdge(corners[i], next, scan.band.top, scan.edges[scan.edgeCount]);
    }
  });
}

bool ClcsNextSpan(FacetScanRec& scan, int32_t row, int32_t& firstColumn, int32_t& lastColumn) {
  if (!CheckHostCallback()) return false;
  int32_t first = scan.band.right, last = scan.band.left - 1;
  for (uint32_t i = 0; i < scan.edgeCount; ++i) {
    ScanEdgeRec& edge = scan.edges[i];
    if (edge.firstRow > row) continue;
    const int32_t column = ColumnAt(edge.x);
    if (column < first) first = column + 1;
    last = std::max(last, column);
    if (edge.lastRow == row)
      edge.firstRow = ScanEdgeRec::kFinished;
    else
      edge.x += edge.step;
  }
  if (first >= scan.band.right || last < scan.band.left || first > last) {
    firstColumn = INT32_MAX, lastColumn = INT32_MIN;
    return false;
  }
  firstColumn = std::max(first, scan.band.left);
  lastColumn = std::min(last, scan.band.right - 1);
  return true;
}

// ---- The whole facet ----

bool ClcsFacetDepthPlane(const FacetScanRec& scan, double plane[3], bool& facing) {
  facing = false;
  if (scan.cornerCount <= 2) {
    StrokeDepthPlane(scan, plane);
    return true;
  }
  const Point& second = *scan.corners[1];
  Point side1, side2, normal;
  PointSubtract(side1, second, *scan.corners[0]);
  PointSubtract(side2, *scan.corners[2], second);
  PointCross(normal, side1, side2);
  const bool isSeen = std::fabs(normal.z) / PointLength(normal) >= 1e-9f;
  if (!isSeen) return false;  // edge-on, or without area
  facing = normal.z < 0;
  plane[0] = -normal.x / normal.z;
  plane[1] = -normal.y / normal.z;
  plane[2] = second.z - plane[0] * second.x - plane[1] * second.y;
  return true;
}

bool ClcsFacetScanRows(const FacetScanRec& scan, uint32_t facetFlags, int32_t& firstRow, int32_t& lastRow) {
  Point low{INFINITY, INFINITY, 0}, high{-INFINITY, -INFINITY, 0};
  WithOutline(scan, facetFlags, [&](const Point* const* corners, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
      low = {std::min(low.x, corners[i]->x), std::min(low.y, corners[i]->y), 0};
      high = {std::max(high.x, corners[i]->x), std::max(high.y, corners[i]->y), 0};
    }
  });
  const Rect& view = frame.settings.raster.sampleRect;
  // Edges gather rounding on their way down the rows: no facet is dropped that may still meet a column.
  const int32_t columnBefore = ColumnAt(low.x - 2 * kColumnNoise);
  const int32_t lastColumn = ColumnAt(high.x + kColumnNoise);
  firstRow = FirstAbove(low.y), lastRow = FloorToInt(high.y);
  if (columnBefore < view.right - 1 && lastColumn >= view.left && firstRow < view.bottom &&
      lastRow >= view.top && columnBefore < lastColumn && firstRow <= lastRow)
    return true;
  firstRow = INT32_MAX, lastRow = INT32_MIN;
  return false;
}

}  // namespace engine
