#include "plugins/tessmo/mesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <tuple>

#include "plugins/sdk/progress.h"

namespace plugins {

// ---- Facets that are none ----

static void DropShortEdges(const TessmoMesh& mesh, TessmoFacet& facet) {
  for (int corner = 0; corner < facet.count;) {
    const uint32_t next = facet.corners[(corner + 1) % facet.count];
    if (AreInOnePlace(mesh.points[facet.corners[corner]], mesh.points[next])) {
      std::copy(facet.corners + corner + 1, facet.corners + facet.count, facet.corners + corner);
      --facet.count;
    } else {
      ++corner;
    }
  }
}

uint32_t TessmoRemoveDegenerateFacets(TessmoMesh& mesh) {
  for (TessmoFacet& facet : mesh.facets) DropShortEdges(mesh, facet);
  return uint32_t(std::erase_if(mesh.facets, [](const TessmoFacet& facet) { return facet.count < 3; }));
}

uint32_t TessmoRemoveDuplicateFacets(TessmoMesh& mesh) {
  struct Key {
    std::array<uint32_t, 4> corners;  // in order
    uint32_t facet;
  };
  PluginArray<Key> keys(mesh.facets.size());
  for (uint32_t i = 0; i < keys.size(); ++i) {
    const TessmoFacet& facet = mesh.facets[i];
    keys[i] = {{facet.corners[0], facet.corners[1], facet.corners[2],
                facet.count == 4 ? facet.corners[3] : UINT32_MAX},
               i};
    std::ranges::sort(keys[i].corners);
  }
  std::ranges::sort(keys, {}, [](const Key& key) { return std::tie(key.corners, key.facet); });
  for (size_t i = 1; i < keys.size(); ++i) {
    if (keys[i].corners == keys[i - 1].corners) mesh.facets[keys[i].facet].count = 0;
  }
  return uint32_t(std::erase_if(mesh.facets, [](const TessmoFacet& facet) { return facet.count == 0; }));
}

// ---- Vertices that are one ----

constexpr uint32_t kStep = 1500;  // of progress

// Points are in sets, which are numbered in the order of their first points.
using Sets = PluginArray<uint32_t>;

// Leaves in one set what also has the same value.
static bool Divide(Sets& sets, const PluginArray<Vector3>& values) {
  Welder welder;
  welder.Reserve(uint32_t(values.size()));
  std::span<const Vector3> left = values;
  for (uint32_t* set = sets.data(); left.size() >= kStep; left = left.subspan(kStep), set += kStep) {
    welder.Join(left.first(kStep), set);
    if (!PluginProgressStep(kStep)) return false;
  }
  welder.Join(left, sets.data() + sets.size() - left.size());
  return true;
}

static PluginArray<uint32_t> FirstPoints(const Sets& sets) {
  PluginArray<uint32_t> points;
  points.reserve(sets.size());
  for (uint32_t i = 0; i < sets.size(); ++i) {
    if (sets[i] == points.size()) points.push_back(i);
  }
  return points;
}

// By place, then by values: so their order does not depend on that of the facets.
static void SortVertices(const TessmoMesh& mesh, PluginArray<LinkedVertices::Vertex>& vertices) {
  using Vertex = LinkedVertices::Vertex;
  const auto isBefore = [&](const Vertex& a, const Vertex& b) {
    if (a.place != b.place) return a.place < b.place;
    for (const auto& values : mesh.values) {
      if (values.empty()) continue;
      const auto order = Compare(values[a.values], values[b.values]);
      if (order != 0) return order < 0;
    }
    return a.values < b.values;
  };
  if (!std::ranges::is_sorted(vertices, isBefore)) std::ranges::sort(vertices, isBefore);
}

bool TessmoLinkVertices(const TessmoMesh& mesh, LinkedVertices& linked) {
  const auto kinds = std::ranges::count_if(mesh.values, [](const auto& values) { return !values.empty(); });
  PluginProgressStart("Linking vertices", uint32_t(mesh.points.size() * size_t(1 + kinds)));
  Sets sets(mesh.points.size());
  if (!Divide(sets, mesh.points)) return false;
  const PluginArray<uint32_t> firstInPlace = FirstPoints(sets);
  const Sets places = kinds > 0 ? sets : Sets();  // else they stay the same
  for (const auto& values : mesh.values) {
    if (!values.empty() && !Divide(sets, values)) return false;
  }

  const PluginArray<uint32_t> firstInSet = kinds > 0 ? FirstPoints(sets) : firstInPlace;
  PluginArray<uint8_t> isUsed(firstInSet.size());
  for (const TessmoFacet& facet : mesh.facets) {
    for (int i = 0; i < facet.count; ++i) isUsed[sets[facet.corners[i]]] = 1;
  }
  linked.vertices.reserve(firstInSet.size());
  for (uint32_t set = 0; set < firstInSet.size(); ++set) {
    const uint32_t point = firstInSet[set];
    if (isUsed[set]) linked.vertices.push_back({kinds > 0 ? firstInPlace[places[point]] : point, point});
  }
  SortVertices(mesh, linked.vertices);

  PluginArray<uint32_t> numbers(firstInSet.size());
  for (uint32_t i = 0; i < linked.vertices.size(); ++i) numbers[sets[linked.vertices[i].values]] = i;
  for (uint32_t& set : sets) set = numbers[set];
  linked.numberOf = std::move(sets);
  return true;
}

}  // namespace plugins
