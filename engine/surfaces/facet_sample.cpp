#include "engine/surfaces/facet_sample.h"

#include <cmath>

#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/strokes.h"

namespace engine {

// ---- Normals ----

bool ClcsIsFrontFacing(GroupRec& group) {
  if (!(group.flags & kGroupFacingKnown)) {
    group.flags &= ~kGroupFrontFacing;
    if (MatrixDeterminantPositive(group.transform)) group.flags |= kGroupFrontFacing;
    group.flags |= kGroupFacingKnown;
  }
  return group.flags & kGroupFrontFacing;
}

bool TurnToEye(Point& normal, const Point& at) {
  const bool isAway = (frame.camera.projection.perspective ? PointDot(normal, at) : normal.z) > 0;
  if (isAway) normal = {-normal.x, -normal.y, -normal.z};
  return isAway;
}

bool ClcsPlaneFromPoints(const Point* points, Point& normal, bool& negated) {
  Point side1, side2;
  PointSubtract(side1, points[1], points[0]);
  PointSubtract(side2, points[2], points[1]);
  PointCross(normal, side1, side2);
  const double length = PointLength(normal);
  if (length < 1e-10) {
    normal = Point();
    negated = false;
    return false;
  }
  negated = TurnToEye(normal, points[1]);
  normal = {normal.x / length, normal.y / length, normal.z / length};
  return true;
}

void ClcsDominantAxis(const Point& normal, int& axis, bool& sign) {
  const double x = std::fabs(normal.x), y = std::fabs(normal.y), z = std::fabs(normal.z);
  if (z >= x && z >= y) {
    axis = 2;
    sign = normal.z < 0;
  } else if (z < x && x >= y) {
    axis = 0;
    sign = normal.x > 0;
  } else {
    axis = 1;
    sign = normal.y > 0;
  }
}

// ---- Points and lines ----

// Along the line u runs from 0 to 1; everything else stays 0.
static void MapLine(const Point& start, const Point& end, FacetSampleRec& facetSample) {
  const double dx = end.x - start.x, dy = end.y - start.y, dz = end.z - start.z;
  const double x = std::fabs(dx), y = std::fabs(dy), z = std::fabs(dz);
  if (x > y && x > z) {
    facetSample.origin[0] = start.x;
    facetSample.k1 = 1 / dx;
  } else if (y >= x && y > z) {
    facetSample.origin[1] = start.y;
    facetSample.k2 = 1 / dy;
  } else {
    facetSample.flags = FacetSampleRec::kAffine;  // axis 0
    facetSample.origin[0] = start.z;
    facetSample.k1 = dz != 0 ? 1 / dz : 0;
  }
}

static bool SetupStroke(const GroupRec& group, const FacetRec& facet, FacetSampleRec& facetSample) {
  facetSample.flags = FacetSampleRec::kAffine | 2;
  facetSample.origin[0] = facetSample.origin[1] = 0;
  facetSample.k1 = facetSample.k2 = facetSample.k3 = facetSample.k4 = 0;
  const Point* vertex = facetSample.vertex;
  if (facet.VertexCount() == 2) MapLine(vertex[0], vertex[1], facetSample);
  if (StrokeNormal(group, facet, vertex, facetSample.normal)) return true;
  facetSample.normal = {0, 0, 1};
  return false;
}

// ---- Polygons ----

// P = P0 + u (P1 - P0) + v (P2 - P0)
static void MapTriangle(const PlanePoint* corner, FacetSampleRec& facetSample) {
  const PlanePoint side1 = corner[1] - corner[0], side2 = corner[2] - corner[0];
  const double area = Cross(side1, side2);
  facetSample.flags |= FacetSampleRec::kAffine;
  facetSample.k1 = side2.second / area;
  facetSample.k2 = -side2.first / area;
  facetSample.k3 = -side1.second / area;
  facetSample.k4 = side1.first / area;
}

static void Store(double* pair, PlanePoint point) { pair[0] = point.first, pair[1] = point.second; }

// P = P0 + u a + v b + u v c. Where two sides are parallel, one parameter is linear; else u is a root of a
// quadratic equation.
static void MapQuadrangle(const PlanePoint* corner, bool isClockwise, FacetSampleRec& facetSample) {
  const PlanePoint a = corner[1] - corner[0], b = corner[3] - corner[0];
  const PlanePoint c = corner[0] - corner[1] + corner[2] - corner[3];
  Store(facetSample.a, a), Store(facetSample.b, b), Store(facetSample.c, c);

  const PlanePoint diagonal1 = corner[2] - corner[0], diagonal2 = corner[3] - corner[1];
  facetSample.eps1 = 1e-5 * (std::fabs(diagonal1.first) + std::fabs(diagonal1.second) +
                             std::fabs(diagonal2.first) + std::fabs(diagonal2.second));
  facetSample.eps2 = facetSample.eps1 * 1e-4;

  const PlanePoint opposite1 = corner[3] - corner[2], opposite2 = corner[2] - corner[1];
  const double bend1 = Cross(a, opposite1), bend2 = Cross(b, opposite2);
  const auto mapLinear = [&](PlanePoint direction, PlanePoint other) {
    const double factor = 1 / Cross(other, direction);
    facetSample.k1 = -c.first;
    facetSample.k2 = -c.second;
    facetSample.k3 = direction.first * factor;
    facetSample.k4 = direction.second * factor;
  };
  if (std::fabs(bend1) < facetSample.eps1) {
    facetSample.flags |= FacetSampleRec::kParallelBases;
    mapLinear(a - opposite1, b);
    facetSample.k0 = Cross(a, b);
  } else if (std::fabs(bend2) < facetSample.eps1) {
    facetSample.flags |= FacetSampleRec::kParallelSides;
    mapLinear(b + opposite2, a);
    facetSample.k0 = -Cross(a, b);
  } else {
    if (isClockwise == (bend1 < 0)) facetSample.flags |= FacetSampleRec::kLowerRoot;
    const double square = Cross(a, c);
    facetSample.k1 = c.first / (2 * square);
    facetSample.k2 = c.second / (2 * square);
    facetSample.k3 = b.first / square;
    facetSample.k4 = b.second / square;
    facetSample.k0 = -Cross(a, b) / (2 * square);
  }
}

static void SetupPolygon(const FacetRec& facet, int corners, FacetSampleRec& facetSample) {
  bool negated = facet.flags & kFacetFlipped;
  if (frame.settings.rayTracing)
    facetSample.normal = {facet.plane[0], facet.plane[1], facet.plane[2]};
  else
    ClcsPlaneFromPoints(facetSample.vertex, facetSample.normal, negated);
  int axis;
  bool sign;
  ClcsDominantAxis(facetSample.normal, axis, sign);
  facetSample.flags = uint32_t(axis) | (negated ? uint32_t(FacetSampleRec::kFlipped) : 0);

  PlanePoint corner[4];
  for (int i = 0; i < corners; ++i) corner[i] = DropAxis(facetSample.vertex[i], axis);
  Store(facetSample.origin, corner[0]);
  if (corners == 3)
    MapTriangle(corner, facetSample);
  else
    MapQuadrangle(corner, sign != negated, facetSample);
}

bool ClcsSetupFacetSample(GroupRec& group, const FacetRec& facet, FacetSampleRec& facetSample) {
  int corners = facet.VertexCount();
  if (corners == 3 && facet.vertex[3]) corners = 4;  // half of a quadrangle
  for (int i = 0; i < corners; ++i) {
    Point& vertex = facetSample.vertex[i] = facet.vertex[i]->position;
    ClcsUnprojectPoint(vertex.x, vertex.y, vertex.z);
  }
  if (corners < 3) return SetupStroke(group, facet, facetSample);
  SetupPolygon(facet, corners, facetSample);
  return true;
}

// ---- Samples ----

static double SecondParameter(const FacetSampleRec& facetSample, double dx, double dy, double u) {
  const double divisor1 = facetSample.b[0] + facetSample.c[0] * u;
  const double divisor2 = facetSample.b[1] + facetSample.c[1] * u;
  const bool isSecondBetter =
      std::fabs(divisor1) < facetSample.eps1 && std::fabs(divisor2) >= facetSample.eps2;
  if (isSecondBetter) return (dy - facetSample.a[1] * u) / divisor2;
  if (std::fabs(divisor1) >= facetSample.eps2) return (dx - facetSample.a[0] * u) / divisor1;
  return 0;
}

SurfacePosition PositionInQuadrangle(const FacetSampleRec& facetSample, double dx, double dy) {
  const double *a = facetSample.a, *b = facetSample.b;
  const double e = facetSample.k2 * dx - facetSample.k1 * dy + facetSample.k0;
  const double d = facetSample.k4 * dx - facetSample.k3 * dy;
  const auto quotient = [&](double dividend) {
    return std::fabs(e) < facetSample.eps1 ? 0 : float(dividend / e);
  };
  if (facetSample.flags & FacetSampleRec::kParallelBases) return {quotient(b[1] * dx - b[0] * dy), float(d)};
  if (facetSample.flags & FacetSampleRec::kParallelSides) return {float(d), quotient(a[1] * dx - a[0] * dy)};

  const double square = e * e + d;
  if (square <= 0) return {};
  const double u =
      facetSample.flags & FacetSampleRec::kLowerRoot ? e - std::sqrt(square) : e + std::sqrt(square);
  return {float(u), float(SecondParameter(facetSample, dx, dy, u))};
}

// From where the ray through a position of the screen meets the sample's tangent plane, to the sample.
static Point StepFrom(const ShadingSampleRec& sample, float screenX, float screenY, const Point& ifParallel) {
  const Projection& projection = frame.camera.projection;
  if (projection.hasOffsetOrAspect) {
    screenX -= float(projection.offsetX);
    screenY -= float(projection.offsetY);
  }
  const float x = screenX * float(projection.inverseScale);
  const float y = screenY * float(projection.inverseScale) * float(projection.inverseAspect);
  const Vec3& normal = sample.normal;
  const float slope = normal.x * x + normal.y * y + normal.z;
  if (slope == 0) return ifParallel;

  Vec3 point;
  Vec3FromPoint(point, sample.surfacePoint);
  const float distance = (normal.x * point.x + normal.y * point.y + normal.z * point.z) / slope;
  return {point.x - distance * x, point.y - distance * y, point.z - distance};
}

void ClcsSetupFacetGradients(ShadingSampleRec& sample) {
  const float x = sample.sampleX, y = sample.sampleY, step = sample.groupSampling;
  sample.footprintX = StepFrom(sample, x + step, y, {1, 0, 0});
  sample.footprintY = StepFrom(sample, x, y + step, {0, 1, 0});
}

}  // namespace engine
