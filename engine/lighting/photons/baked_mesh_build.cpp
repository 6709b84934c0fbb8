#include "engine/lighting/photons/baked_mesh_build.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>

#include "engine/lighting/photons/baked_light.h"
#include "engine/lighting/photons/baking_normals.h"
#include "engine/lighting/photons/facet_edges.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/runtime/long_sorting.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"

namespace engine {
namespace {

// What rounding changes in a length, when the scene is seen from another place.
constexpr double kSameLength = 1 + 1e-5;

// Together they stay below the size that a file can tell.
constexpr int64_t kMostVertices = (1 << 28) - 8, kMostWords = (1 << 29) - 8;

// An edge of a triangle and the vertices that divide it, which follow each other up or down. Number 0 and the
// last one are its ends and have numbers of their own.
struct Side {
  double length = 0;
  int64_t start = 0, step = 1;  // vertex i has the number start + i * step
  int64_t parts = 1;            // 1 or an even number that halves down to 1

  bool IsDivided() const { return parts > 1; }
  uint32_t Middle() const { return uint32_t(start + parts / 2 * step); }
  Side Reversed() const { return {length, start + parts * step, -step, parts}; }
  std::pair<Side, Side> Halves() const {
    const Side first{length / 2, start, step, parts / 2};
    Side second = first;
    second.start += second.parts * step;
    return {first, second};
  }
};

struct Triangle {
  Point corners[3];
  Side sides[3];  // as MeshSplit::kEdges
};

class MeshBuilder {
 public:
  explicit MeshBuilder(GroupRec& group) : group(group), vertexCount(group.vertices.count) {}

  void Build() {
    FindCorners();
    FindEdges();
    DivideEdges();
    ForEachFacet([this](const FacetRec& facet, const uint32_t* vertices) { AddFacet(facet, vertices); });
    corners.Free();
    edges.Free();
    sides.Free();
    places.Free();
    if (!errors.AbortFlag) GiveToGroup();
  }

 private:
  // ---- Corners ----

  // Facets with different normals at a vertex of the group get different vertices there, the first one that
  // of the group's number: light changes from one to the other.
  struct Corner {
    uint32_t vertex = 0;
    Vec3 normal;
  };

  void FindCorners() {
    GrowArray<Corner> latest;
    if (!MakeRoom(corners, 4 * int64_t(group.facets.count)) || !MakeRoom(latest, vertexCount) ||
        !MakeRoom(places, vertexCount)) {
      return;
    }
    uint32_t* next = corners.items;
    ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
      for (int i = 0; i < facet.VertexCount(); ++i) {
        const uint32_t vertex = ClcsVertexIndex(&group, facet.vertex[i]);
        next[i] = VertexWithNormal(latest[vertex], vertex, FrontNormal(facet, i));
        const Point* const place = &facet.vertex[i]->InSpace();
        if (next[i] < places.count) {
          places[next[i]] = place;
        } else if (!AddTo(places, place)) {
          return false;
        }
      }
      next += 4;
      return CheckHostCallback();
    });
    latest.Free();
  }

  uint32_t VertexWithNormal(Corner& latest, uint32_t vertex, const Vec3& normal) {
    constexpr float kSameNormal = 0.9999f;  // cosine
    if (latest.normal == Vec3()) {
      latest = {vertex, normal};
    } else if (Vec3Dot(latest.normal, normal) < kSameNormal) {
      latest = {uint32_t(vertexCount), normal};
      AddVertices(1);
    }
    return latest.vertex;
  }

  void AddVertices(int64_t count) {
    vertexCount += count;
    if (vertexCount > kMostVertices) ReportNoMemoryForPhotons(uint64_t(vertexCount) * 2 * sizeof(ColorARGB));
  }

  template <class Visit>
  void ForEachFacet(Visit visit) {
    const uint32_t* vertices = corners.items;
    ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
      if (!CheckHostCallback()) return false;
      visit(facet, vertices);
      vertices += 4;
      return true;
    });
  }

  // ---- Edges of facets ----

  void FindEdges() {
    ForEachFacet([this](const FacetRec& facet, const uint32_t* vertices) {
      AddTriangleEdges({vertices, size_t(facet.VertexCount())}, edges);
    });
    SortWithTurns(edges.count, std::less<>(), [&](auto isBefore) { std::ranges::sort(edges, isBefore); });
    edges.count = std::unique(edges.begin(), edges.end()) - edges.begin();
  }

  // Neighbours divide their edge alike.
  void DivideEdges() {
    if (errors.AbortFlag || !MakeRoom(sides, edges.count)) return;
    for (int64_t i = 0; i < edges.count; ++i) {
      sides[i].length = PointDistance(*places[int64_t(edges[i] >> 32)], *places[int64_t(uint32_t(edges[i]))]);
    }
    leastDistance = photonDisplay.leastDistance;
    if (!(leastDistance > 0)) {  // then the longest edge alone tells how fine the mesh is
      leastDistance = 0;
      for (const Side& side : sides) leastDistance = std::max(leastDistance, side.length);
      leastDistance /= photonDisplay.edgeParts;
    }
    for (Side& side : sides) {
      if (!errors.AbortFlag) side = Divided(side.length);
    }
  }

  // Into parts of about the least distance, or longer ones when there would be too many.
  Side Divided(double length) {
    constexpr double kWhole = 1.05 * kSameLength, kLongestPart = 1.25 * kSameLength;
    const double distance = std::max(length / photonDisplay.edgeParts, leastDistance);
    const double wanted = distance > 0 ? length / distance : 0;
    Side side{.length = length, .start = vertexCount - 1};
    if (!(wanted > kWhole)) return side;
    do side.parts *= 2;
    while (wanted > kLongestPart * double(side.parts) && side.parts < kMostVertices);
    AddVertices(side.parts - 1);
    return side;
  }

  // ---- Triangles ----

  void AddFacet(const FacetRec& facet, const uint32_t* vertices) {
    const int count = facet.VertexCount();
    for (int i = 0; count < 3 && i < count; ++i) AddWord(vertices[i]);
    for (int last = 2; last < count; ++last) AddTriangle(facet, vertices, {0, last - 1, last});
  }

  void AddWord(uint32_t word) {
    words.count < kMostWords ? void(AddTo(words, word)) : ReportNoMemoryForPhotons(kMostWords * sizeof word);
  }

  void AddTriangle(const FacetRec& facet, const uint32_t* vertices, const std::array<int, 3>& ofFacet) {
    Triangle triangle;
    for (int i = 0; i < 3; ++i) {
      triangle.corners[i] = facet.vertex[ofFacet[i]]->InSpace();
      const auto [start, end] = MeshSplit::kEdges[i];
      triangle.sides[i] = SideBetween(vertices[ofFacet[start]], vertices[ofFacet[end]]);
      AddWord(vertices[ofFacet[i]]);
    }
    const int64_t first = words.count;
    Divide(triangle, 0);
    if (words.count == first) AddWord(0);
  }

  Side SideBetween(uint32_t start, uint32_t end) const {
    const Side& side = sides[std::ranges::lower_bound(edges, EdgeBetween(start, end)) - edges.begin()];
    return start > end ? side.Reversed() : side;
  }

  // Along the line from the middle of its longest edge to the corner across from it.
  void Divide(const Triangle& triangle, int level) {
    const int edge = LongestDividedSide(triangle);
    if (edge < 0 || level == MeshSplit::kMostLevels || IsFlat(triangle) || !CheckHostCallback()) return;
    const auto [start, end] = MeshSplit::kEdges[edge];
    const int across = 3 - start - end;
    const Point &a = triangle.corners[start], &b = triangle.corners[end];
    const Point middle = PointAlong(a, Difference(b, a), 0.5);
    const Side line = Divided(PointDistance(middle, triangle.corners[across]));  // to the corner
    const auto [nearStart, nearEnd] = triangle.sides[edge].Halves();

    const auto half = [&](int replaced, const Side& rest) {
      Triangle part = triangle;
      part.corners[replaced] = middle;
      part.sides[edge] = rest;
      part.sides[SideOf(replaced, across)] = replaced < across ? line : line.Reversed();
      return part;
    };
    const int64_t place = words.count;
    AddWord(0);
    AddWord(triangle.sides[edge].Middle());
    Divide(half(end, nearStart), level + 1);
    const int64_t second = words.count;
    Divide(half(start, nearEnd), level + 1);
    if (CheckHostCallback()) WriteHead(place, uint32_t(edge), second);
  }

  static int LongestDividedSide(const Triangle& triangle) {
    int longest = -1;
    double length = 0;
    for (int i = 0; i < 3; ++i) {
      const Side& side = triangle.sides[i];
      if (!side.IsDivided() || side.length <= length * kSameLength) continue;
      longest = i;
      length = side.length;
    }
    return longest;
  }

  bool IsFlat(const Triangle& triangle) const {
    constexpr double kLeastArea = 1e-5;  // in squares of the least distance
    const auto& [a, b, c] = triangle.corners;
    return PointLength(Cross(Difference(b, a), Difference(c, b))) <
           kLeastArea * leastDistance * leastDistance;
  }

  static int SideOf(int corner1, int corner2) {
    constexpr int kByCornerSum[] = {0, 0, 2, 1};
    return kByCornerSum[corner1 + corner2];
  }

  void WriteHead(int64_t place, uint32_t edge, int64_t second) {
    constexpr int64_t kShort = 1 << 15;
    const int64_t size1 = second - place - 2, size2 = words.count - second;
    if (size1 + 2 < kShort && size2 < kShort) {
      words[place] = edge | uint32_t(size1 + 2) << 2 | uint32_t(size2) << 17;
      return;
    }
    const uint32_t middle = words[place + 1];
    AddWord(0);
    AddWord(0);
    if (errors.AbortFlag) return;
    std::copy_backward(&words[place + 2], words.end() - 2, words.end());
    const uint32_t head[] = {3 | edge << 2, uint32_t(size1 + 4), uint32_t(size2), middle};
    std::copy(std::begin(head), std::end(head), &words[place]);
  }

  void GiveToGroup() {
    auto* mesh = EngineNew<BakedMesh>();
    if (!mesh) return ReportNoMemoryForPhotons(sizeof *mesh);
    mesh->words = words;
    if (MakeRoom(mesh->colors, 2 * vertexCount)) AttachMesh(group, mesh);
  }

  GroupRec& group;
  int64_t vertexCount;
  double leastDistance = 0;
  GrowArray<uint32_t> corners;     // the vertices of each facet, with room for four
  GrowArray<const Point*> places;  // of the vertices that are corners
  GrowArray<uint64_t> edges;
  GrowArray<Side> sides;  // of each edge, from its lower vertex on
  GrowArray<uint32_t> words;
};

}  // namespace

void BuildBakedMesh(GroupRec& group) { MeshBuilder(group).Build(); }

}  // namespace engine
