#include <cmath>
#include <new>
#include <span>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_cells.h"

namespace engine {
namespace {

class Layout {
 public:
  explicit Layout(CellTree& tree) : tree(tree) {}
  void Make();

 private:
  struct Parts {
    uint32_t cells[BspNode::kParts];
    uint32_t count;
    uint32_t line;  // of the node
  };

  void SumUpCells();
  Parts PartsOf(uint32_t cell) const;
  void PlanNode(uint32_t cell);
  void FillList(const FacetList& facets, std::span<uint32_t> list);
  void PlaceShapes();
  void FillNode(const Parts& parts, BspNode& node);

  CellTree& tree;
  GrowingArray<Parts> plans;
  GrowingArray<uint32_t> places;  // of the facets' shapes in the finished tree
  uint32_t shapeCount = 0;
  uint64_t lineCount = 0;
};

// Gives each parent the box around its children, and counts the leaves below it.
void Layout::SumUpCells() {
  for (uint32_t i = tree.cells.Count(); i-- > 0 && CheckHostCallback();) {
    BspCell& cell = tree.cells[i];
    if (cell.children == kNone) continue;
    const BspCell &low = tree.cells[cell.children], &high = tree.cells[cell.children + 1];
    cell.box = low.box;
    cell.box.Include(high.box);
    cell.leafCount = low.leafCount + high.leafCount;
  }
}

// ---- Which cells a node unites ----

double HalfSurface(const SpaceBox& box) {
  const Point size = box.Size();
  return size.x * size.y + size.y * size.z + size.z * size.x;
}

// Opens large cells first, since they meet most rays, but those with few leaves only when there is room for
// all of these: so no node is left with a few.
Layout::Parts Layout::PartsOf(uint32_t root) const {
  Parts parts{{root}, 1, uint32_t(lineCount)};
  for (;;) {
    const uint32_t room = BspNode::kParts - parts.count;
    uint32_t* largest = nullptr;
    double most = 0;
    for (uint32_t i = 0; i < parts.count; ++i) {
      const BspCell& cell = tree.cells[parts.cells[i]];
      const bool mayOpen = cell.leafCount - 1 <= room || (cell.leafCount > BspNode::kParts && room > 0);
      if (cell.children == kNone || !mayOpen) continue;
      if (largest && !(HalfSurface(cell.box) > most)) continue;  // one opens, whatever the numbers are
      largest = &parts.cells[i];
      most = HalfSurface(cell.box);
    }
    if (!largest) return parts;

    *largest = tree.cells[*largest].children;
    parts.cells[parts.count++] = *largest + 1;
  }
}

void Layout::PlanNode(uint32_t cell) {
  if (!CheckHostCallback()) return;
  const Parts parts = PartsOf(cell);
  plans.Append(parts);
  uint64_t listed = 0;
  for (uint32_t i = 0; i < parts.count; ++i) listed += tree.cells[parts.cells[i]].facets.count;
  tree.cells[cell].line = parts.line;
  lineCount += (sizeof(BspNode) + listed * sizeof(uint32_t) + sizeof(CacheLine) - 1) / sizeof(CacheLine);
  for (uint32_t i = 0; i < parts.count; ++i) {
    if (tree.cells[parts.cells[i]].children != kNone) PlanNode(parts.cells[i]);
  }
}

// ---- Filling ----

// Shapes are numbered leaf by leaf, so that neighbours lie together.
void Layout::FillList(const FacetList& facets, std::span<uint32_t> list) {
  for (uint32_t i = 0; i < facets.count; ++i) {
    uint32_t& place = places[tree.lists[facets.first + i]];
    const bool isNew = place == kNone;
    list[i] = place = isNew ? shapeCount : place;
    shapeCount += isNew;
  }
}

// To make them anew is quicker than to move them.
void Layout::PlaceShapes() {
  uint32_t number = 0;
  ForEachTraceableFacet([&](FacetRec& facet) {
    bsp.shapes[places[number++]] = ShapeOf(facet);
    return CheckHostCallback();
  });
}

// By more than rays may round, in single precision or in double.
float RoundedDown(double value) { return float(value - std::fabs(value) * kBspRounding - 1e-10); }

constexpr SpaceBox kUnreachable{{1e30, 1e30, 1e30}, {-1e30, -1e30, -1e30}};

void Layout::FillNode(const Parts& parts, BspNode& node) {
  uint32_t listed = 0;
  for (uint32_t i = 0; i < BspNode::kParts; ++i) {
    const BspCell* cell = i < parts.count ? &tree.cells[parts.cells[i]] : nullptr;
    const SpaceBox& box = cell ? cell->box : kUnreachable;
    for (int axis = 0; axis < 3; ++axis) {
      node.bounds[axis][i] = RoundedDown(box.minimum.*kCoordinates[axis]);
      node.bounds[axis + 3][i] = -RoundedDown(-(box.maximum.*kCoordinates[axis]));
    }
    const bool isLeaf = cell && cell->children == kNone;
    node.links[i] = isLeaf ? BspLink::ToLeaf(parts.line, i) : BspLink::ToNode(cell ? cell->line : 0);
    if (isLeaf) listed += cell->facets.count;
    node.listEnds[i] = listed;
    if (isLeaf) FillList(cell->facets, node.ListOf(i));
  }
}

// The most nodes per leaf come where seven parts have two leaves each, and the eighth goes on like that.
uint64_t MostNodes(uint64_t leafCount) { return leafCount * 4 / 7 + 1; }

void Layout::Make() {
  SumUpCells();
  if (errors.AbortFlag) return;
  const uint64_t mostNodes = MostNodes(tree.cells[0].leafCount);
  if (!plans.Reserve(mostNodes)) return RaytReportNoMemory(mostNodes * sizeof(Parts));
  PlanNode(0);
  if (lineCount > BspLink::kMostLines) return RaytReportNoMemory(lineCount * sizeof(CacheLine));
  CacheLine* const lines = AllocAligned<CacheLine>(lineCount);
  if (!lines) return;
  const uint32_t facetCount = tree.facetCount;
  if (!places.Reserve(facetCount)) return RaytReportNoMemory(facetCount * sizeof(uint32_t));
  for (uint32_t i = 0; i < facetCount; ++i) places.Append(kNone);
  for (uint32_t i = 0; i < plans.Count() && CheckHostCallback(); ++i) {
    FillNode(plans[i], *new (lines + plans[i].line) BspNode);
  }
  if (errors.AbortFlag) return;
  PlaceShapes();
  if (!errors.AbortFlag) bsp.lines = lines;
}

}  // namespace

void LayOutBsp(CellTree& tree) { Layout(tree).Make(); }

uint64_t LayoutSize(uint64_t leafCount, uint64_t listed) {
  // With its plan, and the rest of the line that its lists end in.
  constexpr uint64_t kNodeSize =
      sizeof(BspNode) + (BspNode::kParts + 2) * sizeof(uint32_t) + sizeof(CacheLine);
  // A facet's place takes as much as one entry of a list.
  return MostNodes(leafCount) * kNodeSize + 2 * listed * sizeof(uint32_t) + 1024;
}

}  // namespace engine
