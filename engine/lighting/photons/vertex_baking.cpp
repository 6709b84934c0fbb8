#include "engine/lighting/photons/vertex_baking.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/photons/baking_normals.h"
#include "engine/lighting/photons/facet_edges.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/packed_color.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/surface_values.h"

namespace engine {

static int64_t CountVertices(GroupRec& group) { return group.vertices.count; }

// ---- From photons ----

// Neighbours then pass the edge between them in opposite directions.
static bool PolygonsRunAlike(GroupRec& group) {
  GrowArray<uint64_t> edges;
  ListEdges(group, AddPolygonEdges, edges);
  const bool runAlike = std::ranges::adjacent_find(edges) == edges.end();
  edges.Free();
  return runAlike;
}

// How large the facet looks, and the more the nearer it is: in front of a body's far side lies its near one,
// which so outweighs it.
static double Prominence(const FacetRec& facet) {
  const int count = facet.VertexCount();
  double volume = 0;  // between the facet and the camera
  Point middle;
  for (int i = 0; i < count; ++i) middle = PointAlong(middle, facet.vertex[i]->InSpace(), 1 / double(count));
  for (int last = 2; last < count; ++last) {
    volume += PointDot(facet.vertex[0]->InSpace(),
                       Cross(facet.vertex[last - 1]->InSpace(), facet.vertex[last]->InSpace()));
  }
  const double distance = PointLength(middle);
  return distance > 0 ? std::fabs(volume) / std::pow(distance, 4) : 0;
}

static bool MostAreFlipped(const GroupRec& group) {
  double flipped = 0;
  ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
    flipped += facet.flags & kFacetFlipped ? Prominence(facet) : -Prominence(facet);
    return true;
  });
  return flipped > 0;
}

// Sums them up at each vertex. Vertices keep light of one side only: the one on which the camera sees
// most of them. Where polygons run round as they like, each shows its own to the camera.
static bool SumFacetNormals(GroupRec& group, GrowArray<Vec3>& sums) {
  if (!MakeRoom(sums, group.vertices.count)) return false;
  const bool runAlike = PolygonsRunAlike(group), isInside = MostAreFlipped(group);
  ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
    const Vec3 normal = OuterNormal(facet);
    const bool isTurned = facet.VertexCount() >= 3 && (runAlike ? isInside : facet.flags & kFacetFlipped);
    const float sign = isTurned ? -1 : 1;
    for (int i = 0; i < facet.VertexCount(); ++i) {
      Vec3& sum = sums[ClcsVertexIndex(&group, facet.vertex[i])];
      sum = Vec3Along(sum, normal, sign);
    }
    return true;
  });
  return !errors.AbortFlag;
}

static Vec3 NormalOf(const GroupRec& group, const VertexRec& vertex, const Vec3& ofFacets) {
  const bool hasNormal = group.flags & kGroupHasNormals;
  Vec3 normal = TurnedNormal(hasNormal ? vertex.At<Vec3>(group.normalPlace) : Vec3(), ofFacets);
  return Vec3Normalize(normal, 1e-6f) ? normal : Vec3{0, 0, -1};
}

static void BakeAtVertices(BakedLight& light, const LightField& field) {
  GroupRec& group = *light.group;
  GrowArray<Vec3> normals;
  if (!MakeRoom(light.colors, group.vertices.count) || !SumFacetNormals(group, normals)) return;
  int64_t next = 0;
  ForEachRecord<const VertexRec>(group.vertices, [&](const VertexRec& vertex) {
    const Vec3 normal = NormalOf(group, vertex, normals[next]);
    light.colors[next++] = PackColorExp(field(Vec3Of(vertex.InSpace()), normal, PhotonSides::front).front);
    return !errors.AbortFlag;
  });
  normals.Free();
}

// ---- Files ----

static void WriteColors(const BakedLight& light, FileSpec* file) {
  const uint64_t size = uint64_t(light.colors.count) * sizeof(ColorARGB);
  BfioWriteLong(file, FourCC("VERT"));
  BfioWriteLong(file, uint32_t(size));
  BfioWriteBytes(file, light.colors.items, size);
}

static bool ReadColors(BakedLight& light, FileSpec* file) {
  const uint32_t count = light.group->vertices.count;
  const uint64_t size = uint64_t(count) * sizeof(ColorARGB);
  if (BfioReadLong(file) != FourCC("VERT") || BfioReadLong(file) != size) return false;
  if (int64_t(size) > BfioGetLength(file) - BfioTell(file) || !MakeRoom(light.colors, count)) return false;
  BfioReadBytes(file, light.colors.items, size);
  return true;
}

// ---- At the vertices ----

static void KeepAtVertices(BakedLight& light, float intensity) {
  const ColorARGB* color = light.colors.items;
  const int32_t place = light.group->vertexLightPlace;
  ForEachRecord<VertexRec>(light.group->vertices, [&](VertexRec& vertex) {
    AddBakedColor(vertex.At<ColorARGB>(place), *color++, intensity);
    return true;
  });
}

const BakingTarget kVertexBaking = {.bakingTitle = "Baking map in vertices",
                                    .loadingTitle = "Loading baked vertices",
                                    .place = &GroupRec::vertexLightPlace,
                                    .prepare = CountVertices,
                                    .bake = BakeAtVertices,
                                    .write = WriteColors,
                                    .read = ReadColors,
                                    .keep = KeepAtVertices};

Color3 VertexLightAt(const FacetRec& facet, const PlaceOnFacet& place) {
  Color3 sum;
  for (int i = 0; i < 3; ++i) {
    const VertexRec& vertex = *facet.vertex[place.corners[i]];
    const auto& color = vertex.At<ColorARGB>(facet.group->vertexLightPlace);
    sum += UnpackColorExp(color) * float(place.weights[i]);
  }
  return sum;
}

}  // namespace engine
