#include "engine/raytracing/tree/bsp_layout.h"

#include <cmath>
#include <new>

#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/runtime/error_state.h"

namespace engine {
namespace {

class Layout {
 public:
  explicit Layout(CellTree& tree) : tree(tree) {}
  bool Make();

 private:
  struct Parts {
    uint32_t cells[BspNode::kParts];
    uint32_t count;
  };

  Parts PartsOf(uint32_t cell) const;
  uint64_t CountNodes(uint32_t cell) const;
  bool Allocate();
  uint32_t AddNode(uint32_t cell);
  BspLink AddLeaf(const BspCell& cell);

  CellTree& tree;
  uint32_t nodeCount = 0, leafPlace = 0;
};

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
      const bool mayOpen = cell.LeafCount() - 1 <= room || (cell.LeafCount() > BspNode::kParts && room > 0);
      if (cell.kind == BspCell::kLeaf || !mayOpen) continue;
      if (largest && !(cell.bounds.HalfSurface() > most)) continue;  // one opens, whatever the numbers are
      largest = &parts.cells[i];
      most = cell.bounds.HalfSurface();
    }
    if (!largest) return parts;

    *largest = tree.cells[*largest].first;
    parts.cells[parts.count++] = *largest + 1;
  }
}

uint64_t Layout::CountNodes(uint32_t root) const {
  uint64_t count = 1;
  const Parts parts = PartsOf(root);
  for (uint32_t i = 0; i < parts.count; ++i) {
    const bool isParent = tree.cells[parts.cells[i]].kind == BspCell::kParent;
    if (isParent) count += CountNodes(parts.cells[i]);
  }
  return count;
}

bool Layout::Allocate() {
  uint64_t leafSize = BspLeaf::SizeFor(0, 0);
  for (uint32_t i = 0; i < tree.cells.Count(); ++i) {
    const BspCell& cell = tree.cells[i];
    if (cell.kind == BspCell::kLeaf) leafSize += BspLeaf::SizeFor(cell.count, 0);
  }
  const uint64_t nodes = CountNodes(0);
  if (nodes > BspLink::kMostPlaces || leafSize > BspLink::kMostPlaces) return false;
  const uint64_t size = (nodes + 1) * sizeof(BspNode);  // the heap aligns blocks by less than a node
  leafSize *= alignof(BspLeaf);
  if (size + leafSize > HeapFreeBudget()) return false;
  const auto block = uintptr_t(EngineAlloc(size));
  bsp.nodes =
      reinterpret_cast<BspNode*>((block + alignof(BspNode) - 1) / alignof(BspNode) * alignof(BspNode));
  bsp.leaves = static_cast<uint8_t*>(EngineAlloc(leafSize));
  return block && bsp.leaves;
}

LeafSpace SpaceOf(const CellBounds& bounds) {
  LeafSpace space;
  for (int axis = 0; axis < 3; ++axis) {
    const float middle = space.middle[axis] = (bounds.low[axis] + bounds.high[axis]) * 0.5f;
    const float half = std::max(bounds.high[axis] - middle, middle - bounds.low[axis]);
    space.half[axis] = half + (std::fabs(middle) + half) * kBspRounding;  // a sum with the middle is rounded
  }
  space.scale = std::exp2(-1 - std::logb(std::max({space.half[0], space.half[1], space.half[2]})));
  return space;
}

BspLink Layout::AddLeaf(const BspCell& cell) {
  const BspLink link = BspLink::ToLeaf(leafPlace);
  BspLeaf& leaf = *new (&bsp.LeafOf(link)) BspLeaf{SpaceOf(cell.bounds), cell.count, 0, 0};
  for (uint32_t i = 0; i < cell.count; ++i) {
    const FacetRef facet = tree.facets[tree.lists[cell.first + i]];
    leaf.Facets()[i] = facet & ~1u;
    leaf.hasQuadrangles |= facet & 1;
  }
  leafPlace += leaf.Size();
  return link;
}

uint32_t Layout::AddNode(uint32_t root) {
  constexpr CellBounds kUnreachable{{kBspReach, kBspReach, kBspReach}, {-kBspReach, -kBspReach, -kBspReach}};
  if (!CheckHostCallback()) return 0;
  const uint32_t place = nodeCount++;
  BspNode& node = *new (&bsp.nodes[place]) BspNode;
  const Parts parts = PartsOf(root);
  for (uint32_t i = 0; i < BspNode::kParts; ++i) {
    const BspCell* cell = i < parts.count ? &tree.cells[parts.cells[i]] : nullptr;
    const CellBounds& bounds = cell ? cell->bounds : kUnreachable;
    for (int axis = 0; axis < 3; ++axis) {
      node.bounds[axis][i] = bounds.low[axis];
      node.bounds[axis + 3][i] = bounds.high[axis];
    }
    node.links[i] = !cell                          ? BspLink::ToNothing()
                    : cell->kind == BspCell::kLeaf ? AddLeaf(*cell)
                                                   : BspLink::ToNode(AddNode(parts.cells[i]));
  }
  return place;
}

bool Layout::Make() {
  tree.SumUp();
  if (!Allocate()) return false;
  leafPlace = PutEmptyLeaf(bsp.leaves);
  AddNode(0);
  bsp.nodeCount = nodeCount;
  return true;
}

}  // namespace

bool LayOutBsp(CellTree& tree) { return Layout(tree).Make(); }

}  // namespace engine
