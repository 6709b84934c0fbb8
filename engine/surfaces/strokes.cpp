#include "engine/surfaces/strokes.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/vector_math.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"

namespace engine {

// Lines with a smaller squared length on the screen are drawn as squares.
constexpr double kShortLine = 1e-4f;

// ---- Width ----

// What turns the stored sizes of a group into samples.
static double SizeScale(const GroupRec& group, const Point& corner) {
  if (!(group.flags & kGroupPolylines)) return 1;
  const Projection& projection = frame.camera.projection;
  return projection.perspective ? -projection.scale * corner.z : projection.scale;
}

void SetStrokeSizes(const FacetRec& facet, FacetScanRec& scan) {
  const auto sizeAt = [&](uint32_t corner) {
    return float(facet.line.width[corner] * SizeScale(*facet.group, *scan.corners[corner]));
  };
  scan.size = sizeAt(0);
  scan.size2 = scan.cornerCount == 1 ? scan.size : sizeAt(1);
}

double StrokeReach(const GroupRec& group, const Point& end) {
  // A one-sided line covers twice its size across, and as much as its size along.
  constexpr double kFarthestCorner = 2.24;
  float size = std::max(group.lineWidth, group.widestStroke);
  if (group.flags & kGroupEdgeLines) {
    for (const OutlineRec::Line& line : group.outline.line) size = std::max(size, line.width);
  }
  return kFarthestCorner * size * SizeScale(group, end);
}

// ---- Outline ----

static void MakeBox(Point* box, const Point& low, const Point& high, double margin) {
  const double left = low.x - margin, top = low.y - margin;
  const double right = high.x + margin, bottom = high.y + margin;
  box[0] = {left, top, 0};
  box[1] = {right, top, 0};
  box[2] = {right, bottom, 0};
  box[3] = {left, bottom, 0};
}

// A line is as wide at each end as it is drawn out beyond it.
void StrokeOutline(const FacetScanRec& scan, bool isOneSided, Point outline[4]) {
  const double size = scan.size, size2 = scan.size2;
  const Point& start = *scan.corners[0];
  if (scan.cornerCount == 1) return MakeBox(outline, start, start, size);
  const Point& end = *scan.corners[1];
  const double dx = end.x - start.x, dy = end.y - start.y;
  const double square = dx * dx + dy * dy;
  if (square < kShortLine) return MakeBox(outline, start, end, (size + size2) / 2);

  const double length = std::sqrt(square);
  const double alongX = dx / length, alongY = dy / length;
  const double acrossX = alongY, acrossY = -alongX;
  Point a{start.x - size * alongX, start.y - size * alongY, 0};
  Point b{end.x + size2 * alongX, end.y + size2 * alongY, 0};
  if (isOneSided) {
    a = {a.x + size * acrossX, a.y + size * acrossY, 0};
    b = {b.x + size2 * acrossX, b.y + size2 * acrossY, 0};
  }
  outline[0] = {a.x + size * acrossX, a.y + size * acrossY, 0};
  outline[1] = {a.x - size * acrossX, a.y - size * acrossY, 0};
  outline[2] = {b.x - size2 * acrossX, b.y - size2 * acrossY, 0};
  outline[3] = {b.x + size2 * acrossX, b.y + size2 * acrossY, 0};
}

// ---- Depth ----

// Along a line the depth changes with the longer of its two directions on the screen, across it not at all.
void StrokeDepthPlane(const FacetScanRec& scan, double plane[3]) {
  const Point &start = *scan.corners[0], &end = *scan.corners[scan.cornerCount - 1];
  const double dx = end.x - start.x, dy = end.y - start.y, dz = end.z - start.z;
  plane[0] = plane[1] = 0;
  if (dx * dx + dy * dy < kShortLine) {
    plane[2] = std::min(start.z, end.z);
  } else if (dy * dy < dx * dx) {
    plane[0] = dz / dx;
    plane[2] = start.z - start.x * plane[0];
  } else {
    plane[1] = dz / dy;
    plane[2] = end.z - end.y * plane[1];
  }
}

// By how much stored depths may differ from those of the surface for a stroke that lies on it: seen from the
// side, it would be off by less than a hundred-thousandth of the view's width. That is far more than the
// rounding of stored vertices, and less than shows.
static double DepthSlack(const FacetRec& surface) {
  const Projection& projection = frame.camera.projection;
  const double* plane = surface.depthPlane;
  const double middle = plane[2] + plane[0] * projection.offsetX + plane[1] * projection.offsetY;
  const Point gradient{plane[0], plane[1] * projection.aspect,
                       (projection.perspective ? middle : 1) * projection.inverseScale};
  return 1e-5 * frame.settings.raster.sampleRect.width * PointLength(gradient);
}

StrokePlace PlaceOfStroke(const FacetRec& stroke, const FacetRec& surface) {
  FacetScanRec scan;
  ClcsSetupScanFacet(stroke, scan, nullptr);
  const double slack = DepthSlack(surface);
  const VertexRec* const* const corners = surface.vertex;
  bool isBehind = false, isInFront = false;
  for (uint32_t i = 0; i < scan.cornerCount; ++i) {
    // The corners of a bent quadrangle do not all lie in its plane, but its edges lie on it.
    const bool isCorner = std::find(corners, corners + surface.VertexCount(), stroke.vertex[i]) !=
                          corners + surface.VertexCount();
    if (isCorner) continue;
    const Point& end = *scan.corners[i];
    const double height = end.z - FacetDepthAt(surface, end.x, end.y);
    isBehind |= height > slack;
    isInFront |= height < -slack;
  }
  if (isBehind) return isInFront ? StrokePlace::crossing : StrokePlace::behind;
  return isInFront ? StrokePlace::inFront : StrokePlace::onSurface;
}

// ---- Normal ----

static Point TowardsEye(const Point& from) {
  if (!frame.camera.projection.perspective) return {0, 0, -1};
  return {-from.x, -from.y, -from.z};
}

static bool MeanOfVertexNormals(const GroupRec& group, const FacetRec& facet, const Point* ends,
                                Point& mean) {
  if (!(group.flags & kGroupHasNormals)) return false;
  Vec3 sum;
  for (int i = 0; i < facet.VertexCount(); ++i) {
    const Vec3& stored = facet.vertex[i]->At<Vec3>(group.normalPlace);
    if (stored == Vec3()) return false;
    Point normal = PointFromVec3(stored);
    TurnToEye(normal, ends[i]);
    sum = {sum.x + float(normal.x), sum.y + float(normal.y), sum.z + float(normal.z)};
  }
  Normalize3f(sum.x, sum.y, sum.z);
  mean = PointFromVec3(sum);
  return true;
}

bool StrokeNormal(const GroupRec& group, const FacetRec& facet, const Point* ends, Point& normal) {
  constexpr uint32_t kTubes = kGroupHasNormals | kGroupPolylines | kGroupSolidLines;
  if (facet.flags & kFacetPlain) return false;
  if (MeanOfVertexNormals(group, facet, ends, normal)) return true;
  if (facet.VertexCount() != 2 || (group.flags & kTubes) != kTubes) return false;

  // The side of a thin tube that the eye sees stands across the line.
  Point along;
  PointSubtract(along, ends[1], ends[0]);
  Normalize3d(along.x, along.y, along.z);
  const Point eye = TowardsEye({ends[0].x + ends[1].x, ends[0].y + ends[1].y, ends[0].z + ends[1].z});
  const double share = PointDot(eye, along);
  normal = {eye.x - share * along.x, eye.y - share * along.y, eye.z - share * along.z};
  Normalize3d(normal.x, normal.y, normal.z);
  return true;
}

}  // namespace engine
