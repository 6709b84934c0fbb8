#include "engine/maps/bumps/bump_frames.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"

namespace engine {
namespace {

constexpr float kShortest = 1e-5f;  // edges and axes below it have no direction

// The old length, or 0 for a vector that has no direction and stays as it is.
float NormalizeAxis(Vec3& axis) {
  const auto length = float(PointLength(PointFromVec3(axis)));
  return std::isfinite(length) && Vec3Normalize(axis, kShortest) ? length : 0;
}

// ---- Planes of facets ----

void BuildFacetPlanes(const GroupRec& group) {
  ForEachRecord<FacetRec>(group.facets, [](FacetRec& facet) {
    if (facet.VertexCount() < 3) return true;
    const Point& corner = facet.vertex[0]->position;
    Point first, second, normal;
    PointSubtract(first, facet.vertex[1]->position, corner);
    PointSubtract(second, facet.vertex[2]->position, facet.vertex[1]->position);
    FacetPlane& plane = UndisplacedPlane(facet);
    Vec3FromPoint(plane.normal, PointCross(normal, first, second));
    NormalizeAxis(plane.normal);
    plane.distance = float(-PointDot(PointFromVec3(plane.normal), corner));
    return true;
  });
}

// ---- Directions of texture coordinates ----

// Two edges that meet in a corner, and what stands on both, all of unit length.
struct CornerAxes {
  Vec3 first, second, normal;
  float firstLength, secondLength;
};

bool FindAxes(CornerAxes& axes, const Vec3& previous, const Vec3& corner, const Vec3& next) {
  axes.firstLength = NormalizeAxis(Vec3Subtract(axes.first, corner, previous));
  axes.secondLength = NormalizeAxis(Vec3Subtract(axes.second, next, corner));
  return axes.firstLength > 0 && axes.secondLength > 0 &&
         Vec3Normalize(Vec3Cross(axes.normal, axes.first, axes.second), kShortest);
}

void TurnOver(CornerAxes& axes) {
  axes.first = axes.second;
  axes.normal = Opposite(axes.normal);
}

Vec3 Rotated(const Vec3& v, const Matrix4d& m) {
  return {float(v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0]),
          float(v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1]),
          float(v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2])};
}

bool NormalizeRows(Matrix3f& matrix) {
  for (float(&row)[3] : matrix.m) {
    Vec3 axis{row[0], row[1], row[2]};
    if (NormalizeAxis(axis) == 0) return false;
    row[0] = axis.x, row[1] = axis.y, row[2] = axis.z;
  }
  return true;
}

class TextureAxes {
 public:
  explicit TextureAxes(GroupRec& group) : group(group) {
    ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
      for (float(&row)[3] : AxesOf(vertex).m) std::ranges::fill(row, 0.0f);
      isFlat &= std::fabs(TextureOf(vertex).z) < kShortest;
      return true;
    });
  }

  void AddFacet(const FacetRec& facet) {
    const int count = facet.VertexCount();
    if (count < 3) return;
    Vec3 position[4];
    for (int i = 0; i < count; ++i) position[i] = ObjectPosition(*facet.vertex[i]);
    for (int i = 0; i < count; ++i) {
      const int previous = (i + count - 1) % count, next = (i + 1) % count;
      CornerAxes texture, surface;
      if (FindAxes(texture, TextureOf(*facet.vertex[previous]), TextureOf(*facet.vertex[i]),
                   TextureOf(*facet.vertex[next])) &&
          FindAxes(surface, position[previous], position[i], position[next])) {
        AddCorner(*facet.vertex[i], texture, surface);
      }
    }
  }

  void Finish() {
    ForEachRecord<VertexRec>(group.vertices, [&](VertexRec& vertex) {
      Matrix3f& axes = AxesOf(vertex);
      if (!NormalizeRows(axes)) axes = Matrix3f();
      return true;
    });
    if (edgeCount > 0) group.bumpScale = float(scaleSum / edgeCount);
  }

 private:
  Matrix3f& AxesOf(VertexRec& vertex) const { return vertex.At<Matrix3f>(group.bumpPlace); }
  const Vec3& TextureOf(const VertexRec& vertex) const { return vertex.At<Vec3>(group.texturePlace); }

  Vec3 ObjectPosition(const VertexRec& vertex) const {
    Vec3 position = Vec3Of(vertex.position);
    TransformVec3(position, group.inverseTransform);
    return position;
  }

  // Whichever way round the corner is listed, both of its frames take the side of the vertex normal.
  bool IsTurned(const VertexRec& vertex, const CornerAxes& texture, const CornerAxes& surface) const {
    if (!(group.flags & kGroupHasNormals)) return false;
    const Vec3 normal = Rotated(vertex.At<Vec3>(group.normalPlace), group.inverseTransform);
    return (Vec3Dot(surface.normal, normal) < 0) != (isFlat && texture.normal.z > 0);
  }

  void AddCorner(VertexRec& vertex, CornerAxes& texture, CornerAxes& surface) {
    const float scale =
        surface.firstLength / texture.firstLength + surface.secondLength / texture.secondLength;
    if (IsTurned(vertex, texture, surface)) {
      TurnOver(texture);
      TurnOver(surface);
    }
    Vec3Cross(texture.second, texture.normal, texture.first);
    Vec3Cross(surface.second, surface.normal, surface.first);

    // Each texture axis by its shares in the corner's texture frame, which are the same on the surface.
    const auto onSurface = [&](float Vec3::*axis, float(&row)[3]) {
      const float first = texture.first.*axis, second = texture.second.*axis, normal = texture.normal.*axis;
      row[0] = first * surface.first.x + second * surface.second.x + normal * surface.normal.x;
      row[1] = first * surface.first.y + second * surface.second.y + normal * surface.normal.y;
      row[2] = first * surface.first.z + second * surface.second.z + normal * surface.normal.z;
    };
    Matrix3f axes;
    onSurface(&Vec3::x, axes.m[0]);
    onSurface(&Vec3::y, axes.m[1]);
    onSurface(&Vec3::z, axes.m[2]);
    if (!NormalizeRows(axes)) return;

    Matrix3f& sum = AxesOf(vertex);
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 3; ++column) sum[row][column] += axes[row][column];
    }
    scaleSum += scale;
    edgeCount += 2;
  }

  GroupRec& group;
  bool isFlat = true;  // the third coordinate is not used
  double scaleSum = 0;
  uint64_t edgeCount = 0;
};

}  // namespace

bool GroupHasBumpMaps(const GroupRec& group) {
  return group.flags & kGroupHasTextures && group.mapFlags & kMapsTextureSpace &&
         group.mapFlags & (kMapsBump | kMapsDisplace);
}

void BuildBumpFrames(GroupRec& group) {
  if (group.mapFlags & kMapsDisplace) BuildFacetPlanes(group);
  if (!GroupHasBumpMaps(group)) return;
  TextureAxes axes(group);
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    axes.AddFacet(facet);
    return true;
  });
  axes.Finish();
}

}  // namespace engine
