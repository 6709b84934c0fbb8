#include "engine/scene/geometry_elements.h"

#include <algorithm>
#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/progress.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/record_stores.h"

// An element is a kind byte, whose lowest two bits say how to split a quadrangle, a type byte, and then:
//   type 0  a facet: colour, four vertex indices
//   type 1  a polygon of any shape: size, colour, facet count, the indices of its outline. That many facets,
//           which fill it, come next.
//   type 2  the same with an open outline
//   type 3  a polyline: size, colour, a word, then an index and a width for each of its vertices
//   others  size, and bytes of no use here
// Indices count from 1, 0 is no vertex. They take as many bytes as the group's vertex count needs.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("RFAC");
constexpr uint32_t kMaximumIndexSize = 4;

struct ElementReader {
  FileSpec* file;
  GroupRec* group;
  int64_t end;           // of the chunk
  uint32_t vertexCount;  // of the file
  int32_t indexSize;
  bool outlines;           // polygons show as their outlines instead of the facets that fill them
  uint32_t fillCount = 0;  // facets to come that fill the last polygon
};

int32_t IndexSize(uint32_t vertexCount) {
  if (vertexCount <= 0xFF) return 1;
  if (vertexCount <= 0xFFFF) return 2;
  return vertexCount <= 0xFFFFFF ? 3 : 4;
}

ColorARGB ReadColor(const ElementReader& in) {
  ColorARGB color;
  BfioReadBytes(in.file, &color, sizeof color);
  return in.group->flags & kGroupOwnColor ? in.group->color : color;
}

VertexRec* VertexOf(const ElementReader& in, uint32_t index) { return ClcsVertexAt(in.group, index - 1); }

// ---- Facets ----

// The corners before the first index of 0; the indices behind it must be sound as well.
uint32_t ReadCorners(const ElementReader& in, FacetRec& facet) {
  uint8_t bytes[4 * kMaximumIndexSize];
  BfioReadBytes(in.file, bytes, 4 * in.indexSize);
  uint32_t count = 4;
  const uint8_t* next = bytes;
  for (uint32_t corner = 0; corner < 4; ++corner) {
    uint32_t index = 0;
    for (int32_t i = 0; i < in.indexSize; ++i) index = index << 8 | *next++;
    if (index > in.vertexCount) {
      ReportInternalError(kModule, 7, int32_t(index), in.file);
      return 0;
    }
    if (index == 0) count = std::min(count, corner);
    if (corner < count) facet.vertex[corner] = VertexOf(in, index);
  }
  return count;
}

// 16 bits for the number of the polygon that a facet helps to fill; never 0, which means none.
uint32_t PolygonFlags() {
  const uint32_t number = frame.counters.complexElements & 0xFFFF;
  return (number ? number : 0xFFFF) << kFacetElementShift;
}

void ReadFacet(ElementReader& in, uint32_t kind) {
  FacetRec facet;
  facet.color = ReadColor(in);
  uint32_t count = ReadCorners(in, facet);
  if (count == 0) return;
  if (count <= 2) facet.line.width[0] = facet.line.width[1] = in.group->lineWidth;
  if ((in.group->flags & (kGroupGeometricBlur | kGroupPluginGeometry)) == kGroupGeometricBlur) {
    RrtnMakeStreak(in.group, facet, count);
  }
  if (in.fillCount > 0 && count > 2) facet.flags |= PolygonFlags();
  RrtnAddFacet(in.group, facet, count, QuadSplit(kind & 3));
}

void ReadOrSkipFacet(ElementReader& in, uint32_t kind) {
  if (in.outlines && in.fillCount > 0) {
    BfioSkip(in.file, 4 + 4 * in.indexSize);
  } else {
    ReadFacet(in, kind);
  }
  if (in.fillCount > 0) --in.fillCount;
}

// ---- Polygons ----

using Edge = std::pair<uint32_t, uint32_t>;  // vertex indices

// Walks around the outline; an index of 0 ends it.
Edge* ReadEdges(const ElementReader& in, uint32_t indexCount, bool closed, Edge* edge) {
  uint32_t first = 0, previous = 0;
  for (uint32_t i = 0; i < indexCount; ++i) {
    const uint32_t index = BfioReadInt(in.file, in.indexSize);
    if (index > in.vertexCount) ReportInternalError(kModule, 13, int32_t(index), in.file);
    if (index == 0 || errors.AbortFlag) break;
    if (previous) {
      *edge++ = {previous, index};
    } else {
      first = index;
    }
    previous = index;
  }
  if (closed && previous) *edge++ = {previous, first};
  return edge;
}

// The line gives colour and width. Edges that are walked both ways, such as the bridge to a hole, stay out.
void RfacReadOutline(const ElementReader& in, FacetRec& line, uint32_t indexCount, bool closed) {
  const uint64_t size = 2 * uint64_t(indexCount) * sizeof(Edge);
  auto* edges = static_cast<Edge*>(EngineAlloc(size));
  if (!edges) return ReportOutOfMemory(kModule, 5, size, in.file);

  Edge* end = ReadEdges(in, indexCount, closed, edges);
  Edge* sorted = end;
  Edge* sortedEnd = std::copy(edges, end, sorted);
  std::sort(sorted, sortedEnd);
  for (const Edge* edge = edges; edge != end && CheckHostCallback(); ++edge) {
    if (std::binary_search(sorted, sortedEnd, Edge(edge->second, edge->first))) continue;
    line.line.end[0] = VertexOf(in, edge->first);
    line.line.end[1] = VertexOf(in, edge->second);
    RrtnAddFacet(in.group, line, 2, QuadSplit::none);
  }
  EngineFree(edges);
}

void ReadPolygon(ElementReader& in, uint32_t size, bool closed) {
  FacetRec line;
  line.color = ReadColor(in);
  in.fillCount = BfioReadLong(in.file);
  ++frame.counters.complexElements;

  float width = in.group->lineWidth;
  if (!in.outlines) {
    if (!(in.group->outline.flags & OutlineRec::kAllEdges)) return;
    line.color = in.group->outline.line[0].color;
    width = in.group->outline.line[0].width;
  }
  line.line.width[0] = line.line.width[1] = width;
  const uint32_t indexCount = (size - 8) / in.indexSize;
  if (indexCount > 0) RfacReadOutline(in, line, indexCount, closed);
}

// ---- Polylines ----

void RfacReadPolyline(const ElementReader& in, uint32_t size) {
  FacetRec line;
  line.color = ReadColor(in);
  BfioSkip(in.file, 4);
  const uint32_t count = (size - 8) / (in.indexSize + sizeof(float));
  for (uint32_t i = 0; i < count && CheckHostCallback(); ++i) {
    const uint32_t index = BfioReadInt(in.file, in.indexSize);
    const float width = BfioReadFloat(in.file);
    if (index == 0 || index > in.vertexCount) {
      return ReportInternalError(kModule, 12, int32_t(index), in.file);
    }
    line.line.end[0] = std::exchange(line.line.end[1], VertexOf(in, index));
    line.line.width[0] = std::exchange(line.line.width[1], width > 0 ? width : in.group->lineWidth);
    if (i > 0) RrtnAddFacet(in.group, line, 2, QuadSplit::none);
  }
}

// ---- Elements ----

void ReadSizedElement(ElementReader& in, uint32_t type) {
  const uint32_t size = BfioReadLong(in.file);
  const int64_t end = BfioTell(in.file) + size;
  const bool polygon = type == 1 || (type == 2 && in.outlines);
  const bool polyline = type == 3 && in.group->flags & kGroupPolylines && !in.outlines;
  if (end > in.end || ((polygon || polyline) && size < 8)) {
    return ReportInternalError(kModule, 8, FourCC("ELEM"), in.file);
  }
  if (polygon) ReadPolygon(in, size, type == 1);
  if (polyline) RfacReadPolyline(in, size);
  BfioSeek(in.file, end);
}

}  // namespace

void RfacReadFacets(FileSpec* file, GroupRec* group, uint32_t vertexCount, uint32_t chunkSize) {
  const int64_t start = BfioTell(file);
  ElementReader in{
      .file = file,
      .group = group,
      .end = start + chunkSize,
      .vertexCount = vertexCount,
      .indexSize = IndexSize(vertexCount),
      .outlines = (group->flags & (kGroupWireframe | kGroupPluginGeometry)) == kGroupWireframe,
  };
  BeginProgress("Reading Facets", "Byte", chunkSize);
  for (int64_t done = 0; done < chunkSize && WorkStep(uint32_t(done), int32_t(done));
       done = BfioTell(file) - start) {
    const uint32_t kind = BfioReadByte(file);
    const uint32_t type = BfioReadByte(file);
    if (type == 0) {
      ReadOrSkipFacet(in, kind);
    } else {
      ReadSizedElement(in, type);
    }
  }
  EndProgress();
}

}  // namespace engine
