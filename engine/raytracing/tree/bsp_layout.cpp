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
  void FillNode(const Parts& parts, BspNode& node);

  CellTree& tree;
  GrowingArray<Parts> plans;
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
      tree.ForEachFacet(cell.facets, [&](const FacetPart& facet, uint32_t) {
        const SpaceBox part = PartOfFacet(*facet.facet, facet.box, cell.box);
        used.Include(part.IsEmpty() ? facet.box : part);  // rounding may have put it into the wrong cell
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

FacetShape ShapeOf(FacetRec& facet) {
  FacetShape shape{{}, &facet, facet.group};
  for (int i = 0; i < 4; ++i) {
    shape.corners[i] = facet.vertex[std::min(i, facet.VertexCount() - 1)]->InSpace();
  }
  return shape;
}

// Shapes are numbered leaf by leaf, so that neighbours lie together.
uint32_t Layout::AddList(const FacetList& facets) {
  const uint32_t start = listLength;
  tree.ForEachFacet(facets, [&](FacetPart& part, uint32_t) {
    if (part.shape == kNone) {
      part.shape = shapeCount++;
      bsp.shapes[part.shape] = ShapeOf(*part.facet);
      bsp.hasQuadrangles |= part.facet->VertexCount() > 3;
    }
    bsp.lists[listLength++] = part.shape;
  });
  return start;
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

// The heap frees it with the frame.
template <class Item>
Item* AllocAligned(uint64_t count) {
  const uint64_t size = count * sizeof(Item) + alignof(Item);
  void* block = size > HeapFreeBudget() ? nullptr : EngineAlloc(size);
  if (!block) {
    RaytReportNoMemory(size);
    return nullptr;
  }
  return reinterpret_cast<Item*>((uintptr_t(block) + alignof(Item) - 1) / alignof(Item) * alignof(Item));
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
  bsp.shapes = nodes ? AllocAligned<FacetShape>(tree.facets.Count()) : nullptr;
  bsp.lists = bsp.shapes ? AllocAligned<uint32_t>(tree.references.Count() + 3) : nullptr;
  if (!bsp.lists) return;
  for (uint32_t i = 0; i < plans.Count() && CheckHostCallback(); ++i) FillNode(plans[i], nodes[i]);
  std::fill_n(bsp.lists + listLength, 3, 0);  // rays read four at a time
  if (!errors.AbortFlag) bsp.nodes = nodes;
}

}  // namespace

void LayOutBsp(CellTree& tree) { Layout(tree).Make(); }

uint64_t LayoutSize(uint64_t facetCount, uint64_t leafCount, uint64_t referenceCount) {
  constexpr uint64_t kNodeSize = sizeof(BspNode) + (BspNode::kParts + 1) * sizeof(uint32_t);  // and its plan
  return MostNodes(leafCount) * kNodeSize + facetCount * sizeof(FacetShape) +
         referenceCount * sizeof(uint32_t) + 1024;
}

}  // namespace engine
