#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/photons/photon_source.h"
#include "engine/lighting/radical_inverse.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"

// Photons from the luminous polygons of groups.
namespace engine {
namespace {

// One of the triangles of a polygon, and the points that photons leave from.
class ShiningTriangle {
 public:
  ShiningTriangle(const MeshLightFacet& facet, int number)
      : source(facet.Source(number)),
        facet(facet),
        corners{facet.vertices[0], facet.vertices[number == 0 ? 1 : 3], facet.vertices[2]} {}

  struct Place {
    Point point, normal;
  };
  Place Middle() const { return {Blend(corners, 1 / 3.0, 1 / 3.0), PointFromVec3(facet.normal)}; }

  // Of so many that lie evenly on it.
  Place At(int64_t i, int64_t count) const {
    double a = std::clamp(RadicalInverse(uint64_t(i)), 0.01, 0.99);
    double b = std::clamp((double(i) + 0.5) / double(count), 0.01, 0.99);
    if (a + b > 1) (a <= b ? b : a) = 1 - std::max(a, b);
    return {Blend(corners, b, a), NormalAt(b, a)};
  }

  FacetRec& source;

 private:
  static Point Blend(const Point (&values)[3], double second, double third) {
    const Point between = PointAlong(values[0], Difference(values[1], values[0]), second);
    return PointAlong(between, Difference(values[2], values[0]), third);
  }

  Point NormalAt(double second, double third) const {
    const GroupRec& group = *source.group;
    const Point lit = PointFromVec3(facet.normal);
    if (!(group.flags & kGroupHasNormals)) return lit;
    Point normals[3];
    for (int i = 0; i < 3; ++i) normals[i] = PointFromVec3(VertexAt(corners[i]).At<Vec3>(group.normalPlace));
    Point normal = Blend(normals, second, third);
    if (!PointNormalize(normal)) return lit;
    return PointScale(normal, normal, PointDot(normal, lit) < 0 ? -1 : 1);
  }

  // Joined triangles have their corners in an order of their own.
  const VertexRec& VertexAt(const Point& corner) const {
    int i = 0;
    while (i < source.VertexCount() - 1 && source.vertex[i]->InSpace() != corner) ++i;
    return *source.vertex[i];
  }

  const MeshLightFacet& facet;
  const Point corners[3];
};

class MeshEmission {
 public:
  explicit MeshEmission(PhotonSource& source) : source(source), sampler(*source.light.sampler) {
    const AreaLightShape& shape = *sampler.shape;
    const int64_t facets = sampler.facets.count;
    const int64_t points = std::max({facets, int64_t(shape.primarySamples), int64_t(shape.raySamples)});
    photonsOfPoint = double(source.settings.count) / double(points);
    leastCosine = shape.isTwoSided ? kAllAround : kLowest;
    source.random.state += uint32_t(facets);
  }

  // What rounding takes from one polygon the next one gets.
  void Run() {
    double area = 0;
    int64_t given = 0;
    for (const MeshLightFacet& facet : sampler.facets) {
      if (errors.AbortFlag) return;
      area += facet.area;
      const int64_t due = TruncateToInt(std::nearbyint(source.settings.count * area / sampler.emittingArea));
      const int64_t first = TruncateToInt(std::nearbyint(double(due - given) * facet.firstShare));
      Emit(facet, 0, first);
      if (facet.isQuad) Emit(facet, 1, due - given - first);
      given = due;
    }
  }

 private:
  void Emit(const MeshLightFacet& facet, int triangle, int64_t photons) {
    if (photons <= 0) return;
    const ShiningTriangle part(facet, triangle);
    const int64_t wanted = TruncateToInt(std::nearbyint(double(photons) / photonsOfPoint + 0.5));
    const int64_t points = std::clamp(wanted, int64_t{1}, photons), count = photons / points;
    const Color3 power = facet.color * (source.unit * float(photons) / float(points * count));
    for (int64_t i = 0; i < points && !errors.AbortFlag; ++i) {
      const auto [from, normal] = points == 1 ? part.Middle() : part.At(i, points);
      PhotonFan fan{from, AxesAround(source.random, normal), leastCosine, double(count)};
      fan.start = source.random.Fraction();
      fan.first = next;
      fan.facet = &part.source;
      source.Send(fan, power, [&](const Point& towards) {
        return VisibleStrength(PointDot(fan.axes.Turn(towards), PointFromVec3(facet.normal)));
      });
      next += count;
    }
  }

  PhotonSource& source;
  const AreaLightSampler& sampler;
  double photonsOfPoint, leastCosine;
  int64_t next = 1;  // direction
};

}  // namespace

void EmitFromMesh(PhotonSource& source) { MeshEmission(source).Run(); }

}  // namespace engine
