#include <cmath>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_cells.h"
#include "engine/raytracing/tree/facet_intersection.h"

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
  };

  void ShrinkCells();
  Parts PartsOf(uint32_t cell) const;
  void PlanNode(uint32_t cell);
  uint32_t AddList(const FacetList& facets);
  void MoveShapes();
  void FillNode(const Parts& parts, BspNode& node);

  CellTree& tree;
  GrowingArray<Parts> plans;
  GrowingArray<uint32_t> places;  // of the facets' shapes in the finished tree
  uint32_t shapeCount = 0, listLength = 0;
};

// Leaves the boxes around what the cells hold of their facets, and counts the leaves below each cell.
void Layout::ShrinkCells() {
  for (uint32_t i = tree.cells.Count(); i-- > 0 && CheckHostCallback();) {
    BspCell& cell = tree.cells[i];
    SpaceBox used;
    if (cell.children != kNone) {
      for (const uint32_t child : {cell.children, cell.children + 1}) {
        used.Include(tree.cells[child].box);
        cell.leafCount += tree.cells[child].leafCount;
      }
    } else {
      cell.leafCount = cell.facets.count > 0;
      tree.ForEachFacet(cell.facets, [&](uint32_t facet) {
        const SpaceBox &box = tree.facetBoxes[facet], part = PartOfFacet(bsp.shapes[facet], box, cell.box);
        used.Include(part.IsEmpty() ? box : part);  // rounding may have put it into the wrong cell
      });
    }
    cell.box = used;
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
  Parts parts{{root}, 1};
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

    const uint32_t low = tree.cells[*largest].children, high = low + 1;
    const bool hasLow = tree.cells[low].leafCount > 0, hasHigh = tree.cells[high].leafCount > 0;
    *largest = hasLow ? low : high;
    if (hasLow && hasHigh) parts.cells[parts.count++] = high;
  }
}

void Layout::PlanNode(uint32_t cell) {
  if (!CheckHostCallback()) return;
  const Parts parts = PartsOf(cell);
  tree.cells[cell].node = plans.Append(parts);
  for (uint32_t i = 0; i < parts.count; ++i) {
    if (tree.cells[parts.cells[i]].children != kNone) PlanNode(parts.cells[i]);
  }
}

// ---- Filling ----

// Shapes are numbered leaf by leaf, so that neighbours lie together.
uint32_t Layout::AddList(const FacetList& facets) {
  const uint32_t start = listLength;
  tree.ForEachFacet(facets, [&](uint32_t facet) {
    if (places[facet] == kNone) places[facet] = shapeCount++;
    bsp.lists[listLength++] = places[facet];
  });
  return start;
}

// Each one changes places with the one that is in its way.
void Layout::MoveShapes() {
  for (uint32_t i = 0; i < shapeCount; ++i) {
    while (places[i] != i) {
      const uint32_t place = places[i];
      std::swap(bsp.shapes[i], bsp.shapes[place]);
      std::swap(places[i], places[place]);
    }
  }
}

// By more than rays may round, in single precision or in double.
float RoundedDown(double value) { return float(value - std::fabs(value) * kBspRounding - 1e-10); }

constexpr SpaceBox kUnreachable{{1e30, 1e30, 1e30}, {-1e30, -1e30, -1e30}};

void Layout::FillNode(const Parts& parts, BspNode& node) {
  for (uint32_t i = 0; i < BspNode::kParts; ++i) {
    const BspCell* cell = i < parts.count ? &tree.cells[parts.cells[i]] : nullptr;
    const SpaceBox& box = cell ? cell->box : kUnreachable;
    for (int axis = 0; axis < 3; ++axis) {
      node.bounds[axis][i] = RoundedDown(box.minimum.*kCoordinates[axis]);
      node.bounds[axis + 3][i] = -RoundedDown(-(box.maximum.*kCoordinates[axis]));
    }
    const bool isLeaf = cell && cell->children == kNone;
    node.content[i] = isLeaf ? AddList(cell->facets) : cell ? cell->node : 0;
    node.facetCount[i] = isLeaf ? cell->facets.count : 0;
  }
}

// The most nodes per leaf come where seven parts have two leaves each, and the eighth goes on like that.
uint64_t MostNodes(uint64_t leafCount) { return leafCount * 4 / 7 + 1; }

void Layout::Make() {
  ShrinkCells();
  if (errors.AbortFlag) return;
  const uint64_t mostNodes = MostNodes(tree.cells[0].leafCount);
  if (!plans.Reserve(mostNodes)) return RaytReportNoMemory(mostNodes * sizeof(Parts));
  PlanNode(0);
  BspNode* nodes = AllocAligned<BspNode>(plans.Count());
  bsp.lists = nodes ? AllocAligned<uint32_t>(tree.listed + 3) : nullptr;
  if (!bsp.lists) return;
  const uint32_t facetCount = tree.facetBoxes.Count();
  if (!places.Reserve(facetCount)) return RaytReportNoMemory(facetCount * sizeof(uint32_t));
  for (uint32_t i = 0; i < facetCount; ++i) places.Append(kNone);
  for (uint32_t i = 0; i < plans.Count() && CheckHostCallback(); ++i) FillNode(plans[i], nodes[i]);
  std::fill_n(bsp.lists + listLength, 3, 0);  // rays read four at a time
  if (errors.AbortFlag) return;
  MoveShapes();
  bsp.nodes = nodes;
}

}  // namespace

void LayOutBsp(CellTree& tree) { Layout(tree).Make(); }

uint64_t LayoutSize(uint64_t leafCount, uint64_t listed) {
  constexpr uint64_t kNodeSize = sizeof(BspNode) + (BspNode::kParts + 1) * sizeof(uint32_t);  // and its plan
  // A facet's place takes as much as one entry of a list.
  return MostNodes(leafCount) * kNodeSize + 2 * listed * sizeof(uint32_t) + 1024;
}

}  // namespace engine
