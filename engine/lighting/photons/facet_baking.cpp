#include "engine/lighting/photons/facet_baking.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/lighting/photons/baked_mesh_build.h"
#include "engine/lighting/photons/baking_normals.h"
#include "engine/lighting/photons/facet_edges.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/packed_color.h"
#include "engine/scene/record_stores.h"

namespace engine {

static int64_t PrepareMesh(GroupRec& group) {
  if (!group.bakedMesh) BuildBakedMesh(group);
  return group.bakedMesh ? group.bakedMesh->VertexCount() : 0;
}

// ---- The light at each vertex of the mesh ----

namespace {

struct MeshCorner {
  uint32_t vertex;
  Point place;
  Vec3 normal;
};

class MeshLight {
 public:
  MeshLight(BakedLight& light, const LightField& field) : light(light), field(field) {}

  void Ask() {
    const BakedMesh& mesh = *light.group->bakedMesh;
    if (!MakeRoom(light.colors, mesh.colors.count) || !MakeRoom(isAsked, mesh.VertexCount())) return;
    ForEachRecord<const FacetRec>(light.group->facets, [&](const FacetRec& facet) {
      const uint32_t* words = WordsOf(mesh, facet);
      const int count = facet.VertexCount();
      for (int i = 0; count < 3 && i < count; ++i) AskCorner(words[i], facet, i);
      for (int last = 2; last < count; ++last, words += TriangleSize(words)) {
        const MeshCorner corners[3] = {AskCorner(words[0], facet, 0), AskCorner(words[1], facet, last - 1),
                                       AskCorner(words[2], facet, last)};
        if (words[3]) AskSplit(corners, words + 3);
      }
      return !errors.AbortFlag;
    });
    isAsked.Free();
  }

 private:
  MeshCorner AskCorner(uint32_t vertex, const FacetRec& facet, int corner) {
    const MeshCorner asked{vertex, facet.vertex[corner]->InSpace(), FrontNormal(facet, corner)};
    AskAt(asked);
    return asked;
  }

  void AskAt(const MeshCorner& corner) {
    if (errors.AbortFlag || std::exchange(isAsked[corner.vertex], true)) return;
    const PhotonEstimate found = field(Vec3Of(corner.place), corner.normal, PhotonSides::both);
    ColorARGB* colors = &light.colors[2 * int64_t(corner.vertex)];
    colors[0] = PackColorExp(found.front);
    colors[1] = PackColorExp(found.back);
  }

  void AskSplit(const MeshCorner (&corners)[3], const uint32_t* words) {
    const MeshSplit split(words);
    const auto [start, end] = MeshSplit::kEdges[split.edge];
    const MeshCorner middle = Between(corners[start], corners[end], split.middle);
    AskAt(middle);
    words += split.headSize;
    for (int half = 0; half < 2; ++half) {
      if (split.sizes[half] > 0 && !errors.AbortFlag) {
        MeshCorner part[3] = {corners[0], corners[1], corners[2]};
        part[half ? start : end] = middle;
        AskSplit(part, words);
      }
      words += split.sizes[half];
    }
  }

  static MeshCorner Between(const MeshCorner& a, const MeshCorner& b, uint32_t vertex) {
    Vec3 normal = Vec3Along(a.normal, b.normal, 1);
    if (!Vec3Normalize(normal, 1e-6f)) normal = a.normal;
    return {vertex, PointAlong(a.place, Difference(b.place, a.place), 0.5), normal};
  }

  BakedLight& light;
  const LightField& field;
  GrowArray<bool> isAsked;
};

}  // namespace

// ---- Small quadrangles ----

namespace {

// Where corners that face each other are nearer than vertices of the mesh should be, they share their light.
// What lies at the border of a surface counts less: half of the photons are missing there.
class CloseCorners {
 public:
  explicit CloseCorners(BakedLight& light) : light(light), group(*light.group) {}

  void Blend() {
    int64_t count = 0;
    ForEachPair([&](const End& a, const End& b) { count = std::max({count, a.inMesh + 1, b.inMesh + 1}); });
    if (count == 0 || !MakeRoom(sums, count) || !FindBorders()) return;
    ForEachPair([this](const End& a, const End& b) {
      AddLight(a, b);
      AddLight(b, a);
    });
    for (int64_t i = 0; i < count; ++i) {
      if (sums[i].weight > 0) ShareLight(sums[i], &light.colors[2 * i]);
    }
    sums.Free();
    isAtBorder.Free();
  }

 private:
  struct End {
    int64_t inMesh, inGroup;  // numbers of the vertex
  };
  struct Sum {
    Color3 front, back;  // of the corners across
    float weight = 0, ownWeight = 0;
  };

  template <class Visit>
  void ForEachPair(Visit visit) {
    const double distance = photonDisplay.leastDistance;
    ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
      if (facet.VertexCount() < 4) return true;
      const uint32_t* words = WordsOf(*group.bakedMesh, facet);
      const uint32_t inMesh[4] = {words[0], words[1], words[2], words[TriangleSize(words) + 2]};
      const auto endAt = [&](int i) { return End{inMesh[i], ClcsVertexIndex(&group, facet.vertex[i])}; };
      for (int i = 0; i < 2; ++i) {
        const Point &a = facet.vertex[i]->InSpace(), &b = facet.vertex[i + 2]->InSpace();
        if (PointDistance(a, b) < distance) visit(endAt(i), endAt(i + 2));
      }
      return true;
    });
  }

  // Vertices with an edge that belongs to one triangle only.
  bool FindBorders() {
    GrowArray<uint64_t> edges;
    const bool hasRoom =
        ListEdges(group, AddTriangleEdges, edges) && MakeRoom(isAtBorder, group.vertices.count);
    const auto isAlike = [&](int64_t i, int64_t other) {
      return other >= 0 && other < edges.count && edges[i] == edges[other];
    };
    for (int64_t i = 0; hasRoom && i < edges.count; ++i) {
      if (isAlike(i, i - 1) || isAlike(i, i + 1)) continue;
      isAtBorder[int64_t(edges[i] >> 32)] = isAtBorder[int64_t(uint32_t(edges[i]))] = true;
    }
    edges.Free();
    return hasRoom;
  }
  float WeightOf(const End& end) const { return isAtBorder[end.inGroup] ? 0.1f : 1; }

  Color3 ColorOf(int64_t vertex, int side) const { return UnpackColorExp(light.colors[2 * vertex + side]); }

  void AddLight(const End& to, const End& from) {
    Sum& sum = sums[to.inMesh];
    const float weight = WeightOf(from);
    sum.front += ColorOf(from.inMesh, 0) * weight;
    sum.back += ColorOf(from.inMesh, 1) * weight;
    sum.weight += weight;
    sum.ownWeight = WeightOf(to);
  }

  static void ShareLight(const Sum& sum, ColorARGB* colors) {
    const float share = 1 / (sum.weight + sum.ownWeight);
    colors[0] = PackColorExp((UnpackColorExp(colors[0]) * sum.ownWeight + sum.front) * share);
    colors[1] = PackColorExp((UnpackColorExp(colors[1]) * sum.ownWeight + sum.back) * share);
  }

  BakedLight& light;
  GroupRec& group;
  GrowArray<Sum> sums;         // for the corners' vertices of the mesh
  GrowArray<bool> isAtBorder;  // vertices of the group
};

}  // namespace

static void BakeOnFacets(BakedLight& light, const LightField& field) {
  MeshLight(light, field).Ask();
  if (!errors.AbortFlag) CloseCorners(light).Blend();
}

// ---- Files ----

constexpr uint32_t kHeadOfGroup = 28;  // what a group's chunk holds besides colours and words

static void WriteMesh(const BakedLight& light, FileSpec* file) {
  const GroupRec& group = *light.group;
  const GrowArray<uint32_t>& words = group.bakedMesh->words;
  const auto colorSize = uint32_t(light.colors.count * int64_t(sizeof(ColorARGB))),
             wordSize = uint32_t(words.count * int64_t(sizeof(uint32_t)));
  BfioWriteLongs(file, {FourCC("GRUP"), kHeadOfGroup + colorSize + wordSize, group.vertices.count,
                        group.facets.count, colorSize + wordSize, FourCC("VERT"), colorSize});
  BfioWriteBytes(file, light.colors.items, colorSize);
  BfioWriteLongs(file, {FourCC("FACE"), wordSize});
  for (const uint32_t word : words) BfioWriteLong(file, word);
}

template <class Item>
static bool HasRoom(GrowArray<Item>& array, uint32_t size, FileSpec* file) {
  if (int64_t(size) > BfioGetLength(file) - BfioTell(file)) return false;
  return size % sizeof(Item) == 0 && MakeRoom(array, int64_t(size / sizeof(Item)));
}

// Polygons without normals show their front colours from both sides then, however their corners run. What
// shines through from behind is added when they are shown, so it is taken out here.
static void ShowFrontAllAround(BakedLight& light) {
  const Color3& translucency = light.group->material.translucency;
  const Color3 whole = Color3{1, 1, 1} + translucency;
  for (ColorARGB* colors = light.colors.begin(); colors < light.colors.end(); colors += 2) {
    const Color3 seen = UnpackColorExp(colors[0]) + UnpackColorExp(colors[1]) * translucency;
    colors[0] = colors[1] =
        PackColorExp({seen.red / whole.red, seen.green / whole.green, seen.blue / whole.blue});
  }
}

static bool ReadMesh(BakedLight& light, FileSpec* file) {
  const GroupRec& group = *light.group;
  uint32_t head[7];
  BfioReadNumbers(file, head, std::size(head));
  const auto [id, size, vertices, facets, sizeOfBoth, idOfColors, colorSize] = head;
  if (id != FourCC("GRUP") || vertices != group.vertices.count || facets != group.facets.count) return false;
  if (idOfColors != FourCC("VERT") || colorSize % 8 != 0 || !HasRoom(light.colors, colorSize, file))
    return false;
  BfioReadBytes(file, light.colors.items, colorSize);
  if (!light.knowsSides && !(group.flags & kGroupHasNormals)) ShowFrontAllAround(light);

  const uint32_t idOfWords = BfioReadLong(file), wordSize = BfioReadLong(file);
  if (idOfWords != FourCC("FACE") || uint64_t(colorSize) + wordSize != sizeOfBoth ||
      uint64_t(kHeadOfGroup) + sizeOfBoth != size || !HasRoom(light.words, wordSize, file))
    return false;
  BfioReadNumbers(file, light.words.items, uint64_t(light.words.count));
  if (const BakedMesh* mesh = group.bakedMesh) {
    return mesh->colors.count == light.colors.count && std::ranges::equal(mesh->words, light.words);
  }
  return AreMeshWordsSound(group, light.words, light.colors.count / 2);
}

// ---- In the mesh ----

static void KeepInMesh(BakedLight& light, float intensity) {
  GroupRec& group = *light.group;
  if (!group.bakedMesh) {
    auto* mesh = EngineNew<BakedMesh>();
    if (!mesh) return ReportNoMemoryForPhotons(sizeof *mesh);
    if (!MakeRoom(mesh->colors, light.colors.count)) return;
    mesh->words = std::exchange(light.words, {});
    AttachMesh(group, mesh);
  }
  ColorARGB* sum = group.bakedMesh->colors.items;
  for (const ColorARGB& color : light.colors) AddBakedColor(*sum++, color, intensity);
}

const BakingTarget kFacetBaking = {.bakingTitle = "Baking map in database",
                                   .loadingTitle = "Loading database",
                                   .place = &GroupRec::facetLightPlace,
                                   .prepare = PrepareMesh,
                                   .bake = BakeOnFacets,
                                   .write = WriteMesh,
                                   .read = ReadMesh,
                                   .keep = KeepInMesh};

}  // namespace engine
