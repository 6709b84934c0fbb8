#include "engine/lighting/area_lights/mesh_light.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "engine/lighting/area_lights/area_light_query.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/linked_groups.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- How a facet looks ----

namespace {

// A facet, or a triangle cut out of it.
struct Piece {
  std::span<const Point> corners;
  Point middle;
  double area;
  double nearby;  // up to there, the middle alone does not tell how much of the view it fills
};

}  // namespace

static SeenPart See(const LightRec& light, const Vec3& facetNormal, const Piece& piece, const Point& place) {
  const Point normal = PointFromVec3(facetNormal);
  SeenPart part;
  if (!part.Find(light, piece.middle, place)) return part;
  const double facing = -PointDot(part.direction, normal);
  if (facing < 0 && !light.sampler->shape->isTwoSided) return part;

  const double size = std::fabs(facing) * piece.area;
  if (!light.falloff) {
    part.light = part.weight = ShareWithoutCurve(light, size, part.distance);
    return part;
  }
  part.weight = part.distance < piece.nearby
                    ? part.FindNearby(piece.corners, normal, piece.area, place) / kHalfSpace
                    : size / (kHalfSpace * part.distance * part.distance);
  part.light = part.weight * FalloffNormalised(*light.falloff, part.distance);
  return part;
}

SeenPart MeshLightWeighFacet(const LightRec& light, const MeshLightFacet& facet, const Point& place) {
  constexpr double kNearby = 3;
  return See(light, facet.normal, {facet.Corners(), facet.center, facet.area, kNearby * facet.longestEdge},
             place);
}

// ---- What it gives to one place ----

namespace {

struct Triangle {
  Point a, b, c;
};

Point Between(const Point& a, const Point& b, double share) {
  return {a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share};
}

Point RandomPoint(const Triangle& triangle, RandomSteps& random) {
  double u = random.Fraction(), v = random.Fraction();
  if (u + v > 1) u = 1 - u, v = 1 - v;
  const auto& [a, b, c] = triangle;
  const double rest = 1 - u - v;
  return {a.x * rest + b.x * u + c.x * v, a.y * rest + b.y * u + c.y * v, a.z * rest + b.z * u + c.z * v};
}

double SquaredDistance(const Point& a, const Point& b) {
  const Point way = Difference(a, b);
  return PointDot(way, way);
}

// Turned so that a and b are the ends of its longest edge.
Triangle Turned(const Triangle& triangle) {
  const auto& [a, b, c] = triangle;
  const double ab = SquaredDistance(a, b), bc = SquaredDistance(b, c), ca = SquaredDistance(c, a);
  if (ab >= bc && ab >= ca) return triangle;
  return bc >= ca ? Triangle{b, c, a} : Triangle{c, a, b};
}

Triangle HalfOf(const MeshLightFacet& facet, bool second) {
  const Point(&v)[4] = facet.vertices;
  return second ? Triangle{v[0], v[2], v[3]} : Triangle{v[0], v[1], v[2]};
}

class MeshSampling {
 public:
  MeshSampling(AreaLightQuery& query, SeenParts& seen) : query(query), seen(seen) {}

  bool Run() {
    double light = 0, weight = 0;
    const bool hasSeenAll = ForEachWithTurns(facets.count, [&](int64_t i) {
      const SeenPart& part = seen.parts[size_t(i)] = See(facets[i]);
      light += part.light;
      weight += part.weight;
    });
    if (!hasSeenAll || !(weight > 0)) return false;
    const double rays = query.RayBudget(query.sampler.shape->primarySamples, weight);
    // Each piece of the mesh has its own rays, unless it fell into dust.
    separatesComponents = facets[facets.count - 1].component < rays;
    const PartSampling sampling{query.random, rays, weight, light, query.GroupingShare()};
    sampling.Run(seen, query.castsRays, query.takesBack, *this);
    return query.sums.front.count + query.sums.back.count > 0;
  }

  bool Sample(int64_t i, bool castsRay) {
    const MeshLightFacet& facet = facets[i];
    const bool second = castsRay && facet.isQuad && query.random.Fraction() > facet.firstShare;
    return Sample(facet, HalfOf(facet, second), seen.parts[size_t(i)], castsRay);
  }

  void SampleOften(int64_t i, int64_t count) {
    const MeshLightFacet& facet = facets[i];
    if (!facet.isQuad) return SampleTriangle(facet, HalfOf(facet, false), facet.area, count);
    const int64_t first = std::clamp<int64_t>(int64_t(double(count) * facet.firstShare), 1, count - 1);
    const double firstArea = double(facet.area) * facet.firstShare;
    SampleTriangle(facet, HalfOf(facet, false), firstArea, first);
    SampleTriangle(facet, HalfOf(facet, true), facet.area - firstArea, count - first);
  }

  bool EndsGroup(int64_t i) const {
    return separatesComponents && i + 1 < facets.count && facets[i].component != facets[i + 1].component;
  }

 private:
  SeenPart See(const MeshLightFacet& facet) const {
    SeenPart part = MeshLightWeighFacet(query.light, facet, query.place);
    if (part.light == 0) return part;
    if (facet.Has(query.sample.facet)) return {};
    part.cosine = PointDot(part.direction, query.normal);
    double slope = query.takesBack ? std::fabs(part.cosine) : part.cosine;
    if (slope < 0) slope = HighestCorner(facet) / 2;
    part.weight *= facet.brightness * std::max(slope, 0.0);
    return part;
  }

  // Of a facet that may reach above the horizon, as a cosine.
  double HighestCorner(const MeshLightFacet& facet) const {
    double highest = 0;
    for (const Point& corner : facet.Corners()) {
      Point way;
      const double height = PointDot(PointSubtract(way, corner, query.place), query.normal);
      if (height > 0) highest = std::max(highest, height / PointLength(way));
    }
    return highest;
  }

  bool Sample(const MeshLightFacet& facet, const Triangle& triangle, const SeenPart& part, bool castsRay) {
    Color3 color = facet.color;
    if (castsRay) {
      const Point from = RandomPoint(triangle, query.random);
      if (!query.IsFaced(from) || !query.PassesShadows(from, color)) return false;
    } else {
      color *= query.passing;
    }
    query.Add(part, color * float(part.light), query.sums);
    return true;
  }

  // Cuts the triangle across its longest edge until each part has one sample.
  void SampleTriangle(const MeshLightFacet& facet, const Triangle& triangle, double area, int64_t count) {
    const auto& [a, b, c] = Turned(triangle);
    if (count > 1) {
      if (!CheckHostCallback()) return;
      const int64_t first = count / 2;
      const double share = double(first) / double(count);
      const Point cut = Between(a, b, share);
      SampleTriangle(facet, {a, cut, c}, area * share, first);
      SampleTriangle(facet, {cut, b, c}, area * (1 - share), count - first);
      return;
    }
    constexpr double kNearby = 3.5;
    const Point corners[] = {a, b, c};
    const Point middle{(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3, (a.z + b.z + c.z) / 3};
    SeenPart part =
        engine::See(query.light, facet.normal,
                    {corners, middle, area, kNearby * std::sqrt(SquaredDistance(a, b))}, query.place);
    part.cosine = PointDot(part.direction, query.normal);
    if (part.light > 0 && (part.cosine >= 0 || query.takesBack)) {
      Sample(facet, triangle, part, query.castsRays);
    }
  }

  AreaLightQuery& query;
  const GrowArray<MeshLightFacet>& facets = query.sampler.facets;
  SeenParts& seen;
  bool separatesComponents = false;
};

}  // namespace

bool MeshLightEvaluate(AreaLightQuery& query) {
  if (query.sampler.facets.count == 0) return false;
  SeenParts seen(query.sampler.facets.count);
  return !seen.parts.empty() && MeshSampling(query, seen).Run();
}

// ---- From afar ----

static RandomSteps RandomAt(const AreaLightQuery& query) {
  RandomSteps random = query.random;
  for (const auto axis : kCoordinates) {
    random.state ^= std::bit_cast<uint32_t>(float(query.place.*axis));
    random.Step();
  }
  return random;
}

// One ray tells about the shadows: to a part of the mesh, the more likely the more light comes from there.
bool MeshLightEvaluateFromAfar(AreaLightQuery& query, bool castsRay) {
  auto& [front, back, specular] = query.sums;
  const bool isOnMesh = ShdwGroupLinkedToLight(*query.sample.group, query.light);
  RandomSteps random = RandomAt(query);
  const MeshLightCluster* chosen = nullptr;
  double total = 0;
  for (const MeshLightCluster& cluster : query.sampler.clusters) {
    // What lies in it does not see it.
    if (isOnMesh && (cluster.shape.Has(query.sample.facet) ||
                     PointDistance(cluster.shape.center, query.place) < cluster.radius)) {
      continue;
    }
    const SeenPart part = MeshLightWeighFacet(query.light, cluster.shape, query.place);
    const double cosine = PointDot(part.direction, query.normal);
    if (!(part.light > 0) || !(cosine > 0 || query.takesBack)) continue;
    const Color3 color = cluster.shape.color * float(part.light);
    (cosine < 0 ? back : front).Add(part.direction, cosine, color);
    const double weight = LargestPart(color) * std::fabs(cosine);
    total += weight;
    if (random.Fraction() * total < weight) chosen = &cluster;
  }
  if (!chosen) return false;
  if (castsRay) {
    const MeshLightFacet& facet = query.sampler.facets[chosen->facet];
    const bool second = facet.isQuad && random.Fraction() > facet.firstShare;
    Color3 passing{1, 1, 1};
    if (!query.PassesShadows(RandomPoint(HalfOf(facet, second), random), passing)) return false;
    front.color *= passing;
    back.color *= passing;
  }
  front.Finish(query.normal);
  back.Finish(query.normal);
  return true;
}

}  // namespace engine
