#include "engine/surfaces/edge_lines.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/growable_array.h"
#include "engine/surfaces/surface_passes.h"
#include "engine/surfaces/surface_walks.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("CLCS");

enum OutlineLine { kEdgeLine, kBorderLine, kSilhouetteLine };  // places in OutlineRec::line

// ---- The table of edges ----

struct EdgeRecord {
  uint32_t next;           // the number of the next record in its list; 0 ends it
  uint32_t lower, higher;  // the numbers of its vertices
  uint32_t flags;
};

enum EdgeFlag : uint32_t {
  kOfElement = 1u << 25,     // a facet that helps to fill a polygon has it
  kFirstEdgeOn = 1u << 26,   // the first facet is seen from its edge
  kOnlyClipped = 1u << 27,   // all its facets reach behind the near plane
  kShared = 1u << 28,        // it has more than one facet
  kAgainstFacet = 1u << 29,  // the first facet walks upwards and faces the eye, or neither
  kSilhouette = 1u << 30,    // it parts a facet that faces the eye from one that does not
  kBecomesLine = 1u << 31,
};

// An edge stands in the list of its lower vertex. Any number may meet in one, such as the hub of a fan: from
// some length on, its edges go to lists all over the table, until all are there.
class EdgeTable {
 public:
  explicit EdgeTable(uint32_t vertexCount) : vertexCount(vertexCount) {
    lists = static_cast<uint32_t*>(EngineAlloc(ListSize()));
    if (lists)
      std::memset(lists, 0, ListSize());
    else
      ReportOutOfMemory(kModule, 7, ListSize());
  }
  ~EdgeTable() {
    EngineFree(lists);
    for (EdgeRecord* chunk : chunks) EngineFree(chunk);
    chunks.Free();
  }
  EdgeTable(const EdgeTable&) = delete;

  explicit operator bool() const { return lists; }
  uint32_t Count() const { return count; }

  // The edge's record, and whether it was just made. Null when there is no room.
  std::pair<EdgeRecord*, bool> Enter(uint32_t lower, uint32_t higher) {
    constexpr int kLongest = 16;
    uint32_t* last = &lists[lower];
    for (int passed = 1; *last != 0; ++passed) {
      EdgeRecord& edge = Record(*last);
      if (edge.higher == higher && edge.lower == lower) return {&edge, false};
      last = passed == kLongest ? &lists[SpreadList(lower, higher)] : &edge.next;
    }
    if (count % kChunk == 0 && !AddChunk()) return {nullptr, true};
    *last = ++count;
    Record(count) = {0, lower, higher, 0};
    return {&Record(count), true};
  }

  // Brings each edge back to its lower vertex, in the order in which they came. None can be entered then.
  void Gather() {
    std::memset(lists, 0, ListSize());
    for (uint32_t number = count; number > 0; --number) {
      EdgeRecord& edge = Record(number);
      edge.next = std::exchange(lists[edge.lower], number);
    }
  }

  template <class Visit>
  void ForEachOf(uint32_t vertex, Visit visit) const {
    for (uint32_t number = lists[vertex]; number != 0; number = Record(number).next) visit(Record(number));
  }

 private:
  static constexpr uint32_t kChunk = 1024;  // records

  EdgeRecord& Record(uint32_t number) const { return chunks[(number - 1) / kChunk][(number - 1) % kChunk]; }
  uint64_t ListSize() const { return vertexCount * uint64_t{sizeof(uint32_t)}; }

  // The golden ratio takes numbers that follow each other far apart.
  uint32_t SpreadList(uint32_t lower, uint32_t higher) const {
    const uint32_t mixed = (31 * lower + higher) * 0x9E3779B9u;
    return uint32_t(uint64_t{mixed} * vertexCount >> 32);
  }

  bool AddChunk() {
    constexpr uint64_t kSize = kChunk * sizeof(EdgeRecord);
    auto* chunk = static_cast<EdgeRecord*>(EngineAlloc(kSize));
    if (chunk && chunks.Append(chunk)) return true;
    EngineFree(chunk);
    ReportOutOfMemory(kModule, 1, kSize);
    return false;
  }

  const uint32_t vertexCount;
  uint32_t* lists = nullptr;
  GrowArray<EdgeRecord*> chunks;
  uint32_t count = 0;
};

// ---- Collecting edges ----

void ClcsRecordEdge(EdgeTable& table, const FacetRec& facet, uint32_t from, uint32_t to) {
  constexpr uint32_t kElement = 0xFFFFu << kFacetElementShift;
  const auto flagIf = [](bool condition, uint32_t flag) { return condition ? flag : 0; };
  const bool isEdgeOn = facet.flags & kFacetEdgeOn;
  const bool isClipped = facet.flags & kFacetClipped;
  const bool isAgainst = (from < to) == ((facet.flags & kFacetFacing) != 0);
  const uint32_t outline = facet.group->outline.flags;

  const auto [edge, isNew] = table.Enter(std::min(from, to), std::max(from, to));
  if (!edge) return;
  edge->flags |= flagIf(facet.flags & kElement, kOfElement);
  if (isNew) {
    edge->flags |=
        flagIf(isClipped, kOnlyClipped) | flagIf(isEdgeOn, kFirstEdgeOn) | flagIf(isAgainst, kAgainstFacet);
    return;
  }
  if (!isClipped) edge->flags &= ~kOnlyClipped;
  if (edge->flags & kShared && outline & OutlineRec::kBorders) {
    edge->flags = (edge->flags & ~kSilhouette) | kBecomesLine;
    return;
  }
  edge->flags |= kShared;
  // Neighbours walk their edge in opposite directions, so equal parities mean that only one faces the eye.
  const bool wasEdgeOn = edge->flags & kFirstEdgeOn, wasAgainst = edge->flags & kAgainstFacet;
  if (!(outline & OutlineRec::kSilhouette) || (isEdgeOn == wasEdgeOn && isAgainst != wasAgainst)) return;
  edge->flags |= kSilhouette | kBecomesLine;
  // A facet seen from its edge does not tell on which side of the line the body lies.
  if (wasEdgeOn) edge->flags = (edge->flags & ~kAgainstFacet) | flagIf(isAgainst, kAgainstFacet);
}

void RecordEdges(EdgeTable& table, const FacetRec& facet) {
  const int count = facet.VertexCount();
  if (count < 3) return;
  uint32_t numbers[4];
  for (int i = 0; i < count; ++i) numbers[i] = ClcsVertexIndex(facet.group, facet.vertex[i]);
  for (int i = 0; i < count; ++i) {
    const uint32_t from = numbers[i], to = numbers[(i + 1) % count];
    if (from != to) ClcsRecordEdge(table, facet, from, to);
  }
}

void CollectEdges(GroupRec* group, EdgeTable& table) {
  FilterFacets(group, "Building edge list", [&table](const FacetRec& facet) {
    RecordEdges(table, facet);
    return frame.settings.rayTracing || !(facet.flags & kFacetRemoved);
  });
}

// ---- Drawing them ----

FacetRec LineOf(GroupRec* group, OutlineLine kind, VertexRec* start, VertexRec* end) {
  const OutlineRec::Line& line = group->outline.line[kind];
  FacetRec facet;
  facet.flags = 1 | kFacetPlain;
  if (kind == kSilhouetteLine) facet.flags |= kFacetOneSided;
  facet.group = group;
  facet.color = line.color;
  facet.line = {{start, end}, {line.width, line.width}};
  return facet;
}

void AddLine(GroupRec* group, const EdgeRecord& edge) {
  const bool isBorder = !(edge.flags & kShared) && group->outline.flags & OutlineRec::kBorders;
  const bool isMarked = isBorder || edge.flags & kBecomesLine;
  if (!isMarked && (!(group->outline.flags & OutlineRec::kAllEdges) || edge.flags & kOfElement)) return;

  const OutlineLine kind = edge.flags & kSilhouette ? kSilhouetteLine : isMarked ? kBorderLine : kEdgeLine;
  VertexRec *start = ClcsVertexAt(group, edge.lower), *end = ClcsVertexAt(group, edge.higher);
  if (edge.flags & kAgainstFacet) std::swap(start, end);
  FacetRec line = LineOf(group, kind, start, end);
  if (edge.flags & kOnlyClipped) line.flags |= 2u << kFacetClippedShift;
  if (!ClcsFacetSurface(line, false, SeenSides::both) || !ClcsAppendFacet(line)) return;
  ++frame.counters.elements;
  ++frame.counters.lines;
}

void DrawEdges(GroupRec* group, const EdgeTable& table) {
  BeginProgress("Converting edge list", "Vertex", table.Count());
  for (uint32_t vertex = 0; vertex < group->vertices.count; ++vertex) {
    table.ForEachOf(vertex, [group](const EdgeRecord& edge) { AddLine(group, edge); });
    if ((vertex + 1) % 64 == 0 && !WorkStep(0, 0)) break;
  }
  EndProgress();
}

}  // namespace

void ClcsBuildEdgeList(GroupRec* group) {
  EdgeTable table(group->vertices.count);
  if (!table) return;
  CollectEdges(group, table);
  if (errors.AbortFlag) return;
  table.Gather();
  DrawEdges(group, table);
}

}  // namespace engine
