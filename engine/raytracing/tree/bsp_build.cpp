#include <algorithm>
#include <utility>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_cells.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {
namespace {

constexpr uint32_t kLeafLimit = 8;  // facets that are not worth a split
constexpr uint64_t kReferencesPerFacet = 10;
constexpr double kMargin = 1e-10;  // by which cells reach beyond their planes

// ---- The order of splitting ----

enum class SplitOrder { depthFirst, crowdedFirst };

// Leaves that wait for a split, each with its children right after it or in the order of how crowded they are
// for their depth, roughly.
class SplitQueue {
 public:
  SplitQueue(GrowingArray<BspCell>& cells, SplitOrder order) : cells(cells), order(order) {
    std::fill_n(first, kBuckets, kNone);
  }

  void Push(uint32_t leaf) {
    if (top < 0) scale = 1 / Crowding(leaf);
    const int key = order == SplitOrder::depthFirst
                        ? 0
                        : int(std::min(kBuckets - 1.0, Crowding(leaf) * (kBuckets - 1) * scale));
    cells[leaf].nextQueued = std::exchange(first[key], leaf);
    top = std::max(top, key);
  }

  uint32_t Pop() {
    constexpr double kLowestTop = 640.0 / 11;
    FindTop();
    if (top < 0) return kNone;
    if (top < kLowestTop && order == SplitOrder::crowdedFirst) Rebuild();
    const uint32_t leaf = first[top];
    first[top] = cells[leaf].nextQueued;
    FindTop();
    return leaf;
  }

 private:
  static constexpr int kBuckets = 128;

  double Crowding(uint32_t leaf) const {
    return double(cells[leaf].facets.count) / std::max(cells[leaf].depth, 1u);
  }

  void FindTop() {
    while (top >= 0 && first[top] == kNone) --top;
  }

  void Rebuild() {
    uint32_t old[kBuckets];
    std::copy_n(first, kBuckets, old);
    std::fill_n(first, kBuckets, kNone);
    scale = 1 / Crowding(old[top]);
    for (int key = std::exchange(top, 0); key >= 0; --key) {
      for (uint32_t leaf = old[key]; leaf != kNone;) {
        const uint32_t next = cells[leaf].nextQueued;
        Push(leaf);
        leaf = next;
      }
    }
  }

  GrowingArray<BspCell>& cells;
  const SplitOrder order;
  uint32_t first[kBuckets];
  int top = -1;
  double scale = 1;
};

// ---- Where to split ----

double Point::*LongestAxis(const SpaceBox& box) {
  const Point size = box.Size();
  if (size.x >= size.y && size.x >= size.z) return &Point::x;
  return size.y >= size.z ? &Point::y : &Point::z;
}

struct Split {
  double Point::*axis;
  double position;
  int fullSide = -1;  // that takes all facets, since the other one is empty
};

// Just beside the facets, where they leave more than a quarter of the cell empty.
bool CutEmptySpace(CellTree& tree, const BspCell& leaf, Split& split) {
  SpaceBox used;
  for (uint32_t i = 0; i < leaf.facets.count; ++i) {
    used.Include(tree.facetBoxes[tree.lists[leaf.facets.first + i]]);
    if (i > 0 && used.Holds(leaf.box)) return false;
  }
  for (const auto axis : kCoordinates) {
    const double low = leaf.box.minimum.*axis, high = leaf.box.maximum.*axis;
    const double quarter = (high - low) / 4;
    if (used.minimum.*axis - low > quarter) {
      split = {axis, used.minimum.*axis - kMargin, 1};
      return true;
    }
    if (high - used.maximum.*axis > quarter) {
      split = {axis, used.maximum.*axis + kMargin, 0};
      return true;
    }
  }
  return false;
}

// The middle, but in long cells the median of the facets' upper ends, or the edge of a dense cluster.
double ChoosePosition(CellTree& tree, const BspCell& leaf, double Point::*axis) {
  constexpr uint32_t kBins = 63;
  const Point size = leaf.box.Size();
  const double low = leaf.box.minimum.*axis, middle = (low + leaf.box.maximum.*axis) / 2;
  if (2 * std::min({size.x, size.y, size.z}) > size.*axis) return middle;

  const double width = size.*axis / kBins;
  uint32_t bins[kBins] = {}, counted = 0;
  tree.ForEachFacet(leaf.facets, [&](uint32_t facet) {
    const double bin = (tree.facetBoxes[facet].maximum.*axis - low) / width;
    if (!(bin > 0 && bin < kBins)) return;
    ++bins[uint32_t(bin)];
    ++counted;
  });
  if (counted < leaf.facets.count / 2.0) return middle;

  uint32_t before = 0;
  for (uint32_t i = 0; i < kBins; ++i) {
    if (i > kBins / 3 && bins[i] > before) return low + (i - 0.001) * width;
    before += bins[i];
    if (bins[i] > 0 && before > counted / 2) return low + (i + 0.5) * width;
  }
  return middle;
}

// ---- Splitting ----

class Builder {
 public:
  void Build(uint32_t facetCount);

 private:
  void CollectFacets(uint32_t count);
  void ReserveUsualRoom(uint64_t facetCount);
  bool ShouldSplit(const BspCell& leaf) const;
  bool SplitLeaf(uint32_t number, SplitQueue& queue);
  bool SplitAll(SplitOrder order);
  void DivideFacets(const BspCell& leaf, const Split& split, FacetList (&parts)[2]);
  bool HasRoom(uint32_t added);

  CellTree tree;
  ProgressMeter meter;
};

// Splits that divide nothing are given up after some levels.
bool Builder::ShouldSplit(const BspCell& leaf) const {
  const auto& cells = tree.cells;
  if (leaf.facets.count <= kLeafLimit || leaf.depth >= kBspDepth) return false;
  if (leaf.depth <= 6) return true;
  const auto childCounts = [&](const BspCell& cell) {
    return std::pair(cells[cell.children].facets.count, cells[cell.children + 1].facets.count);
  };
  const auto [low, high] = childCounts(cells[leaf.parent]);
  if (low == 0 || high == 0 || low != high) return true;

  const BspCell* ancestor = &leaf;
  for (int i = 0; i < 7; ++i) ancestor = &cells[ancestor->parent];
  const auto [oldLow, oldHigh] = childCounts(*ancestor);
  return oldLow == 0 || oldHigh == 0 || oldLow != oldHigh || oldLow != low;
}

// The part below the plane stays where the list was, the other one goes to the end of all lists.
void Builder::DivideFacets(const BspCell& leaf, const Split& split, FacetList (&parts)[2]) {
  const uint32_t start = leaf.facets.first, highStart = tree.lists.Count();
  uint32_t low = start, high = highStart;
  tree.ForEachFacet(leaf.facets, [&](uint32_t facet) {
    const SpaceBox& box = tree.facetBoxes[facet];
    bool isLow = box.minimum.*split.axis <= split.position,
         isHigh = box.maximum.*split.axis >= split.position;
    if (isLow && isHigh && !leaf.box.Holds(box)) {
      const SpaceBox part = PartOfFacet(bsp.shapes[facet], box, leaf.box);
      isLow = part.IsEmpty() || part.minimum.*split.axis <= split.position;
      isHigh = part.IsEmpty() || part.maximum.*split.axis >= split.position;
    }
    tree.lists[low] = tree.lists[high] = facet;
    low += isLow;
    high += isHigh || !isLow;
  });
  parts[0] = {start, low - start};
  parts[1] = {highStart, high - highStart};
  tree.lists.SetCount(high);
  tree.listed += parts[0].count + parts[1].count - leaf.facets.count;
}

// For two children, and for the finished tree after them.
bool Builder::HasRoom(uint32_t added) {
  const uint64_t leafCount = tree.cells.Count() / 2 + 1;
  return tree.cells.MakeRoom(2) && tree.lists.MakeRoom(added) &&
         LayoutSize(leafCount + 1, tree.listed + added) <= HeapFreeBudget();
}

bool Builder::SplitLeaf(uint32_t number, SplitQueue& queue) {
  if (!HasRoom(tree.cells[number].facets.count)) return false;
  BspCell& leaf = tree.cells[number];
  Split split;
  if (!CutEmptySpace(tree, leaf, split)) {
    split.axis = LongestAxis(leaf.box);
    split.position = ChoosePosition(tree, leaf, split.axis);
  }

  SpaceBox boxes[2] = {leaf.box, leaf.box};
  boxes[0].maximum.*split.axis = boxes[1].minimum.*split.axis = split.position;
  FacetList lists[2];
  if (split.fullSide < 0)
    DivideFacets(leaf, split, lists);
  else
    lists[split.fullSide] = leaf.facets;

  leaf.children = tree.cells.Count();
  for (int side = 0; side < 2; ++side) {
    BspCell child{.box = boxes[side], .facets = lists[side], .parent = number};
    if (child.facets.count > 0) child.box.Grow({kMargin, kMargin, kMargin});
    child.depth = leaf.depth + 1;
    const uint32_t place = tree.cells.Append(child);
    if (child.facets.count > kLeafLimit && child.depth < kBspDepth) queue.Push(place);
  }
  return true;
}

// False when references or memory run out before all is split.
bool Builder::SplitAll(SplitOrder order) {
  const uint32_t facetCount = tree.facetBoxes.Count();
  tree.Restart();
  SplitQueue queue(tree.cells, order);
  for (uint32_t leaf = 0; leaf != kNone; leaf = queue.Pop()) {
    if (tree.listed > kReferencesPerFacet * facetCount) return false;
    if (ShouldSplit(tree.cells[leaf]) && !SplitLeaf(leaf, queue)) return false;
    meter.done = (tree.listed - facetCount) * 100 / facetCount;
    if (!ProgressMeterAdd(meter, 0) || !CheckHostCallback()) return true;
  }
  return true;
}

// ---- The whole tree ----

template <class Visit>
void ForEachTraceableFacet(Visit visit) {
  for (GroupRec* group = groups.first; group; group = group->next) {
    ForEachRecord<FacetRec>(group->facets,
                            [&](FacetRec& facet) { return facet.VertexCount() < 3 || visit(facet); });
  }
}

FacetShape ShapeOf(FacetRec& facet) {
  const int count = facet.VertexCount();
  FacetShape shape{{}, &facet, facet.group, uint32_t(count)};
  for (int i = 0; i < 4; ++i) shape.corners[i] = facet.vertex[std::min(i, count - 1)]->InSpace();
  return shape;
}

void Builder::CollectFacets(uint32_t count) {
  const uint32_t step = std::max(count / 100, 1u);
  ForEachTraceableFacet([&](FacetRec& facet) {
    const uint32_t number = tree.facetBoxes.Append({});
    bsp.shapes[number] = ShapeOf(facet);
    for (const Point& corner : bsp.shapes[number].corners) tree.facetBoxes[number].Include(corner);
    bsp.hasQuadrangles |= facet.VertexCount() > 3;
    return (number + 1) % step != 0 || ProgressMeterAdd(meter, 1);
  });
}

// To grow step by step takes longer than the splitting itself.
void Builder::ReserveUsualRoom(uint64_t facetCount) {
  const uint64_t listed = facetCount * 20, cells = facetCount * 3;
  if (listed * sizeof(uint32_t) + cells * sizeof(BspCell) > HeapFreeBudget() / 2) return;
  tree.lists.Reserve(listed);
  tree.cells.Reserve(cells);
}

// The order of splitting shows only when not all can be split: then the crowded places come first. Until that
// happens the order is one that keeps the data of neighbours in the processor's cache.
void Builder::Build(uint32_t facetCount) {
  bsp.shapes = AllocAligned<FacetShape>(facetCount);
  if (!bsp.shapes) return;
  if (!tree.facetBoxes.Reserve(facetCount) || !tree.lists.Reserve(facetCount) || !tree.cells.Reserve(1)) {
    return RaytReportNoMemory(facetCount * (sizeof(SpaceBox) + sizeof(uint32_t)));
  }
  ReserveUsualRoom(facetCount);
  ProgressMeterBegin(meter, "Building BSP", "", 1000, 1000);
  CollectFacets(facetCount);
  if (!errors.AbortFlag && !SplitAll(SplitOrder::depthFirst)) SplitAll(SplitOrder::crowdedFirst);
  if (!errors.AbortFlag) LayOutBsp(tree);
}

// What the band loop needs for a few rows of pixels at least.
uint64_t MemoryOfBands() {
  const FrameSettings& settings = frame.settings;
  const uint64_t rows =
      uint64_t(std::min(settings.raster.imageRect.height, 4)) * uint64_t(settings.raster.samplesPerSide);
  const uint64_t arrays = frame.layeredSamples ? 5 : 1;
  return std::min(HeapFreeBudget() / 2,
                  arrays * uint64_t(settings.raster.sampleRect.width + 4) * rows * sizeof(uint32_t) + 262144);
}

}  // namespace

void RaytBuildBsp() {
  ForgetBsp();
  bsp.box = {rayTracedBounds.minimum, rayTracedBounds.maximum};
  if (bsp.box.IsEmpty()) return;
  Point size = bsp.box.Size();
  bsp.rayLength = PointLength(size) * 1.001;
  bsp.box.Grow(PointScale(size, size, 0.001));

  uint32_t facetCount = 0;
  ForEachTraceableFacet([&](FacetRec&) {
    ++facetCount;
    return CheckHostCallback();
  });
  if (facetCount == 0 || errors.AbortFlag) return;
  const auto reserve = int64_t(MemoryOfBands());
  HeapReserve(reserve);
  Builder().Build(facetCount);
  HeapReserve(-reserve);
}

void ForgetBsp() { bsp = BspTree(); }

double MaximumRayLength() { return bsp.rayLength; }

}  // namespace engine
