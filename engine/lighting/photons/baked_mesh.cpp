#include "engine/lighting/photons/baked_mesh.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/lighting/photons/baking_normals.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/runtime/color_math.h"
#include "engine/scene/packed_color.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/surface_values.h"

namespace engine {

// ---- Words from a file ----

namespace {

class WordCheck {
 public:
  WordCheck(const GrowArray<uint32_t>& words, int64_t vertexCount)
      : next(words.begin()), end(words.end()), vertexCount(vertexCount) {}

  bool TakeFacet(const FacetRec& facet) {
    const int corners = facet.VertexCount();
    if (corners < 3) return TakeVertices(corners);
    return TakeTriangle() && (corners == 3 || TakeTriangle());
  }
  bool IsAtEnd() const { return next == end; }

 private:
  bool IsVertex(uint32_t number) const { return number < vertexCount; }

  bool TakeVertices(int count) {
    if (end - next < count) return false;
    const bool areSound =
        std::all_of(next, next + count, [this](uint32_t number) { return IsVertex(number); });
    next += count;
    return areSound;
  }

  bool TakeTriangle() {
    if (!TakeVertices(3) || IsAtEnd()) return false;
    if (*next == 0) return ++next;
    const int64_t room = end - next, size = SizeOfSplit(next, room);
    if (size <= 0 || size > room || !IsSound(next, size, 0)) return false;
    next += size;
    return true;
  }

  // More than there is when the head itself does not fit.
  static int64_t SizeOfSplit(const uint32_t* words, int64_t room) {
    const int64_t headSize = MeshSplit::IsLong(*words) ? 4 : 2;
    return headSize > room ? headSize : MeshSplit(words).Size();
  }

  bool IsSound(const uint32_t* words, int64_t size, int level) const {
    if (size == 0) return true;
    if (level == MeshSplit::kMostLevels || SizeOfSplit(words, size) != size) return false;
    const MeshSplit split(words);
    const uint32_t* half = words + split.headSize;
    return split.edge < std::size(MeshSplit::kEdges) && split.sizes[0] >= 0 && IsVertex(split.middle) &&
           IsSound(half, split.sizes[0], level + 1) &&
           IsSound(half + split.sizes[0], split.sizes[1], level + 1);
  }

  const uint32_t *next, *const end;
  const int64_t vertexCount;
};

}  // namespace

bool AreMeshWordsSound(const GroupRec& group, const GrowArray<uint32_t>& words, int64_t vertexCount) {
  WordCheck check(words, vertexCount);
  bool areSound = true;
  ForEachRecord<const FacetRec>(group.facets,
                                [&](const FacetRec& facet) { return areSound = check.TakeFacet(facet); });
  return areSound && check.IsAtEnd();
}

void AttachMesh(GroupRec& group, BakedMesh* mesh) {
  group.bakedMesh = mesh;
  int64_t place = 0;
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    *reinterpret_cast<uint32_t*>(reinterpret_cast<uint8_t*>(&facet) + group.facetLightPlace) =
        uint32_t(place);
    const int corners = facet.VertexCount();
    if (corners < 3) place += corners;
    for (int triangle = 2; triangle < corners; ++triangle) place += TriangleSize(&mesh->words[place]);
    return true;
  });
}

// ---- Light at a sample ----

// Takes one half after the other, down to the triangle that is whole.
static void Descend(const uint32_t* words, PlaceOnFacet& place) {
  auto& [corners, weights] = place;
  for (bool isWhole = *words == 0; !isWhole;) {
    const MeshSplit split(words);
    const auto [start, end] = MeshSplit::kEdges[split.edge];
    const bool isSecond = weights[start] < weights[end];
    const auto [left, kept] = isSecond ? std::pair(start, end) : std::pair(end, start);
    corners[left] = split.middle;
    weights[kept] -= weights[left];
    weights[left] *= 2;
    words += split.headSize + (isSecond ? split.sizes[0] : 0);
    isWhole = split.sizes[isSecond] == 0;
  }
}

// Puts vertices of the mesh in the place of the facet's corners.
static PlaceOnFacet PlaceInMesh(const BakedMesh& mesh, const FacetRec& facet, PlaceOnFacet place) {
  const uint32_t* words = WordsOf(mesh, facet);
  if (facet.VertexCount() < 3) {
    for (uint32_t& corner : place.corners) corner = words[corner];
    return place;
  }
  if (place.corners[2] == 3) words += TriangleSize(words);
  std::copy_n(words, 3, place.corners);
  Descend(words + 3, place);
  return place;
}

static Color3 BlendedColor(const BakedMesh& mesh, const PlaceOnFacet& place, bool isBack) {
  Color3 sum;
  for (int i = 0; i < 3; ++i) {
    sum += UnpackColorExp(mesh.colors[2 * int64_t(place.corners[i]) + isBack]) * float(place.weights[i]);
  }
  return sum;
}

static bool ShowsBack(const ShadingSampleRec& sample) {
  return Vec3Dot(TurnedNormal(sample.facetNormal, sample.eye), FrontNormal(*sample.facet, 0)) < 0;
}

static void DrawEdges(const PlaceOnFacet& place, Color3& light) {
  constexpr double kWidth = 0.02, kSoftness = 0.01;  // as shares of a triangle
  const double toEdge = *std::ranges::min_element(place.weights);
  light = Blend(photonDisplay.edgeColor, light, LimitFraction(float((toEdge - kWidth) / kSoftness)));
}

Color3 MeshLightAt(const ShadingSampleRec& sample, const PlaceOnFacet& place) {
  const BakedMesh& mesh = *sample.group->bakedMesh;
  const PlaceOnFacet inMesh = PlaceInMesh(mesh, *sample.facet, place);
  const bool isBack = ShowsBack(sample);
  Color3 light = BlendedColor(mesh, inMesh, isBack);
  const Color3& translucency = sample.material->translucency;
  if (HighestPart(translucency) > 0) light += translucency * BlendedColor(mesh, inMesh, !isBack);
  if (photonDisplay.showsEdges && sample.facet->VertexCount() >= 3) DrawEdges(inMesh, light);
  return light;
}

}  // namespace engine
