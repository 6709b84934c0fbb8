#include "engine/surfaces/edge_lines.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/surfaces/surface_passes.h"
#include "engine/surfaces/surface_walks.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("CLCS");

enum OutlineLine { kEdgeLine, kBorderLine, kSilhouetteLine };  // places in OutlineRec::line

// ---- The table of edges ----

// An edge stands in the list of the vertex with the lower number.
struct EdgeRecord {
  EdgeRecord* next;
  uint32_t higher;  // the number of its other vertex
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

class EdgeTable {
 public:
  explicit EdgeTable(uint32_t vertexCount) {
    const uint64_t size = vertexCount * uint64_t{sizeof(EdgeRecord*)};
    lists = static_cast<EdgeRecord**>(EngineAlloc(size));
    if (lists)
      std::memset(lists, 0, size);
    else
      ReportOutOfMemory(kModule, 7, size);
  }
  ~EdgeTable() {
    EngineFree(lists);
    while (chunks) EngineFree(std::exchange(chunks, chunks->next));
  }
  EdgeTable(const EdgeTable&) = delete;

  explicit operator bool() const { return lists; }
  uint32_t Count() const { return count; }
  const EdgeRecord* ListOf(uint32_t vertex) const { return lists[vertex]; }

  // The edge's record, and whether it was just made. Null when there is no room.
  std::pair<EdgeRecord*, bool> Enter(uint32_t lower, uint32_t higher) {
    EdgeRecord** place = &lists[lower];
    while (*place && (*place)->higher != higher) place = &(*place)->next;
    if (*place) return {*place, false};
    *place = NewRecord();
    if (*place) **place = {nullptr, higher, 0};
    return {*place, true};
  }

 private:
  struct Chunk {
    static constexpr uint32_t kRecords = 1024;
    Chunk* next;
    EdgeRecord records[kRecords];
  };

  EdgeRecord* NewRecord() {
    const uint32_t place = count % Chunk::kRecords;
    if (place == 0) {
      auto* chunk = static_cast<Chunk*>(EngineAlloc(sizeof(Chunk)));
      if (!chunk) {
        ReportOutOfMemory(kModule, 1, sizeof(Chunk));
        return nullptr;
      }
      chunk->next = std::exchange(chunks, chunk);
    }
    ++count;
    return &chunks->records[place];
  }

  EdgeRecord** lists = nullptr;  // for each vertex
  Chunk* chunks = nullptr;       // the newest first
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

void AddLine(GroupRec* group, uint32_t lower, const EdgeRecord& edge) {
  const bool isBorder = !(edge.flags & kShared) && group->outline.flags & OutlineRec::kBorders;
  const bool isMarked = isBorder || edge.flags & kBecomesLine;
  if (!isMarked && (!(group->outline.flags & OutlineRec::kAllEdges) || edge.flags & kOfElement)) return;

  const OutlineLine kind = edge.flags & kSilhouette ? kSilhouetteLine : isMarked ? kBorderLine : kEdgeLine;
  VertexRec *start = ClcsVertexAt(group, lower), *end = ClcsVertexAt(group, edge.higher);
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
    for (const EdgeRecord* edge = table.ListOf(vertex); edge; edge = edge->next)
      AddLine(group, vertex, *edge);
    if ((vertex + 1) % 64 == 0 && !WorkStep(0, 0)) break;
  }
  EndProgress();
}

}  // namespace

void ClcsBuildEdgeList(GroupRec* group) {
  EdgeTable table(group->vertices.count);
  if (!table) return;
  CollectEdges(group, table);
  if (!errors.AbortFlag) DrawEdges(group, table);
}

}  // namespace engine
