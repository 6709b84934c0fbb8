#include "plugins/tessmo/subdivision.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string_view>

#include "plugins/sdk/color_weight.h"
#include "plugins/sdk/progress.h"
#include "plugins/tessmo/color_word.h"

namespace plugins {

float TessmoChannelWeight(const Vector3& color, int32_t channel) {
  return ColorWeight(channel, color, (color.x + color.y + color.z) * 0.33333334f);
}

// ---- How facets are cut ----

namespace {

// The facets that one becomes. Their corners are places: its own corners, the middles of its edges, its
// centre.
struct Cut {
  struct Facet {
    int16_t count = 0;
    uint8_t places[4] = {};
  };
  int count = 0;
  Facet facets[4];
};
constexpr int kMiddles = 4, kCenter = 8;  // where these places begin

// Written as "a0c 0bc": corners are letters from a on, the middle behind corner a is 0, and C the centre.
consteval Cut ReadCut(std::string_view text) {
  Cut cut;
  cut.count = text.empty() ? 0 : 1;
  for (const char place : text) {
    if (place == ' ') {
      ++cut.count;
      continue;
    }
    Cut::Facet& facet = cut.facets[cut.count - 1];
    facet.places[facet.count++] = uint8_t(place == 'C'   ? kCenter
                                          : place >= 'a' ? place - 'a'
                                                         : kMiddles + place - '0');
  }
  return cut;
}

// For each set of edges that are halved, as bits from the first one on.
constexpr Cut kTriangles[8] = {
    {},
    ReadCut("a0c 0bc"),          // 0
    ReadCut("ab1 1ca"),          // 1
    ReadCut("a0c 0b1 01c"),      // 0 1
    ReadCut("ab2 bc2"),          // 2
    ReadCut("a02 0b2 bc2"),      // 0 2
    ReadCut("ab2 b12 1c2"),      // 1 2
    ReadCut("a02 0b1 1c2 012"),  // 0 1 2
};
constexpr Cut kQuads[16] = {
    {},
    ReadCut("a0d 0bc 0cd"),          // 0
    ReadCut("ab1 1cd 1da"),          // 1
    ReadCut("a0d 0b1 1cd 01d"),      // 0 1
    ReadCut("ab2 bc2 2da"),          // 2
    ReadCut("a02d 0bc2"),            // 0 2
    ReadCut("ab1 1c2 2da a12"),      // 1 2
    ReadCut("a02d 0b1 1c2 012"),     // 0 1 2
    ReadCut("ab3 bc3 cd3"),          // 3
    ReadCut("a03 0bc cd3 0c3"),      // 0 3
    ReadCut("ab13 1cd3"),            // 1 3
    ReadCut("a03 0b1 1cd3 013"),     // 0 1 3
    ReadCut("ab3 bc2 2d3 b23"),      // 2 3
    ReadCut("a03 0bc2 2d3 023"),     // 0 2 3
    ReadCut("ab13 1c2 2d3 123"),     // 1 2 3
    ReadCut("a0C3 0b1C 1c2C 2d3C"),  // 0 1 2 3
};

constexpr uint8_t kAllOfQuad = 15;

// ---- One pass ----

class Cutter {
 public:
  Cutter(TessmoMesh& mesh, const TessmoInstance& settings, TessmoInstance::Weighting weighting)
      : mesh(mesh), settings(settings), weighting(weighting) {}

  // One pass is both of these: what it cuts is looked at again in the next one.
  bool FindLongEdges();  // whether there are any
  bool CutFacets();      // false when the person cancels

 private:
  void CutFacet(size_t index);
  bool IsLong(const TessmoFacet& facet, uint32_t from, uint32_t to) const;
  float WeightOf(uint32_t point) const;
  template <size_t count>
  uint32_t AddMean(const uint32_t (&points)[count]);

  TessmoMesh& mesh;
  const TessmoInstance& settings;
  const TessmoInstance::Weighting weighting;
};

float Cutter::WeightOf(uint32_t point) const {
  return weighting == TessmoInstance::kWeightMap
             ? mesh.weights[point]
             : TessmoChannelWeight(mesh.values[kColor][point], settings.colorChannel);
}

bool Cutter::IsLong(const TessmoFacet& facet, uint32_t from, uint32_t to) const {
  float weight = 1;
  if (weighting == TessmoInstance::kFacetColors) {
    weight = TessmoChannelWeight(ColorOfWord(facet.color), settings.colorChannel);
  } else if (weighting != TessmoInstance::kUniform) {
    weight = std::max(WeightOf(from), WeightOf(to));
  }
  const float length = Length(mesh.points[to] - mesh.points[from]);
  return !(length * weight <= settings.segmentLength);
}

static const Cut& CutOf(const TessmoFacet& facet) {
  return facet.count == 4 ? kQuads[facet.longEdges] : kTriangles[facet.longEdges];
}

// At least half as much again, so that many small steps don't copy the list each time.
template <class Value>
static void MakeRoom(PluginArray<Value>& values, size_t count) {
  const size_t needed = values.size() + count;
  if (needed > values.capacity()) values.reserve(std::max(needed, values.capacity() / 2 * 3));
}

// Makes room for all that the pass adds, too.
bool Cutter::FindLongEdges() {
  size_t newFacets = 0, newPoints = 0;
  for (TessmoFacet& facet : mesh.facets) {
    if (facet.isFinal) continue;
    facet.longEdges = 0;
    for (int i = 0; i < facet.count; ++i) {
      if (IsLong(facet, facet.corners[i], facet.corners[(i + 1) % facet.count])) facet.longEdges |= 1 << i;
    }
    facet.isFinal = facet.longEdges == 0;
    if (facet.isFinal) continue;
    newFacets += size_t(CutOf(facet).count - 1);
    newPoints += size_t(std::popcount(facet.longEdges)) + (facet.longEdges == kAllOfQuad);
  }
  MakeRoom(mesh.facets, newFacets);
  MakeRoom(mesh.points, newPoints);
  for (auto& values : mesh.values) {
    if (!values.empty()) MakeRoom(values, newPoints);
  }
  if (!mesh.weights.empty()) MakeRoom(mesh.weights, newPoints);
  return newFacets > 0;
}

template <class Value, size_t count>
static void AddMeanOf(PluginArray<Value>& values, const uint32_t (&points)[count]) {
  if (values.empty()) return;
  Value sum = {};
  for (const uint32_t point : points) sum = sum + values[point];
  values.push_back(sum * (1 / float(count)));
}

template <size_t count>
uint32_t Cutter::AddMean(const uint32_t (&points)[count]) {
  AddMeanOf(mesh.points, points);
  for (auto& values : mesh.values) AddMeanOf(values, points);
  AddMeanOf(mesh.weights, points);
  return uint32_t(mesh.points.size() - 1);
}

void Cutter::CutFacet(size_t index) {
  const TessmoFacet facet = mesh.facets[index];
  uint32_t places[kCenter + 1] = {};
  std::copy_n(facet.corners, 4, places);
  for (int i = 0; i < facet.count; ++i) {
    if (facet.longEdges & 1 << i) {
      places[kMiddles + i] = AddMean({facet.corners[i], facet.corners[(i + 1) % facet.count]});
    }
  }
  if (facet.longEdges == kAllOfQuad) places[kCenter] = AddMean(facet.corners);
  const Cut& cut = CutOf(facet);
  for (int i = 0; i < cut.count; ++i) {
    TessmoFacet part = facet;
    part.count = cut.facets[i].count;
    std::ranges::transform(cut.facets[i].places, part.corners, [&](uint8_t place) { return places[place]; });
    if (i == 0) {
      mesh.facets[index] = part;
    } else {
      mesh.facets.push_back(part);
    }
  }
}

// With short segments a late pass takes long, and fills the memory.
bool Cutter::CutFacets() {
  constexpr size_t kBetweenLooks = 1 << 16;
  const size_t count = mesh.facets.size();
  for (size_t i = 0; i < count; ++i) {
    if (mesh.facets[i].longEdges != 0) CutFacet(i);
    if ((i + 1) % kBetweenLooks == 0 && !PluginProgressStep(0)) return false;
  }
  return true;
}

}  // namespace

bool TessmoSubdivide(TessmoMesh& mesh, const TessmoInstance& settings, TessmoInstance::Weighting weighting) {
  const int32_t steps = std::min(settings.maximumSteps, 50);
  PluginProgressStart("Triangulating", uint32_t(steps));
  Cutter cutter(mesh, settings, weighting);
  for (int32_t step = 0; step < steps && cutter.FindLongEdges(); ++step) {
    if (!cutter.CutFacets() || !PluginProgressStep(1)) return false;
  }
  return true;
}

}  // namespace plugins
