#include <algorithm>
#include <array>
#include <bit>
#include <span>
#include <utility>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_cells.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/raytracing/tree/facet_parts.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {
namespace {

constexpr uint32_t kLeafLimit = 8;  // facets that are not worth a split
constexpr uint64_t kReferencesPerFacet = 10;
constexpr double kMargin = 1e-10;  // by which cells reach beyond their planes

// A leaf that may yet be split.
struct OpenLeaf {
  SpaceBox box;
  FacetList facets;
  uint32_t cell = 0;  // its place in the tree
  uint32_t depth = 0;
  // For the last splits above it, the latest first: the facets on each side where both got as many, else 0.
  std::array<uint32_t, 7> evenCounts = {};
};

// ---- The order of splitting ----

enum class SplitOrder { depthFirst, crowdedFirst };

// Leaves that wait for a split, each with its children right after it or in the order of how crowded they are
// for their depth, roughly.
class SplitQueue {
 public:
  explicit SplitQueue(SplitOrder order) : order(order) { std::fill_n(first, kBuckets, kNone); }

  bool IsEmpty() const { return top < 0; }
  bool MakeRoom(uint32_t added) { return entries.MakeRoom(added); }

  void Push(const OpenLeaf& leaf) {
    const uint32_t place =
        firstFree == kNone ? entries.Append({}) : std::exchange(firstFree, entries[firstFree].next);
    entries[place].leaf = leaf;
    Link(place);
  }

  OpenLeaf Pop() {
    constexpr double kLowestTop = 640.0 / 11;
    if (top < kLowestTop && order == SplitOrder::crowdedFirst) Rebuild();
    const uint32_t place = first[top];
    first[top] = std::exchange(entries[place].next, std::exchange(firstFree, place));
    while (top >= 0 && first[top] == kNone) --top;
    return entries[place].leaf;
  }

 private:
  static constexpr int kBuckets = 128;

  struct Entry {
    OpenLeaf leaf;
    uint32_t next = kNone;  // in its bucket, or among the free ones
  };

  double Crowding(uint32_t place) const {
    const OpenLeaf& leaf = entries[place].leaf;
    return double(leaf.facets.count) / std::max(leaf.depth, 1u);
  }

  void Link(uint32_t place) {
    if (top < 0) scale = 1 / Crowding(place);
    const int key = order == SplitOrder::depthFirst
                        ? 0
                        : int(std::min(kBuckets - 1.0, Crowding(place) * (kBuckets - 1) * scale));
    entries[place].next = std::exchange(first[key], place);
    top = std::max(top, key);
  }

  void Rebuild() {
    uint32_t old[kBuckets];
    std::copy_n(first, kBuckets, old);
    std::fill_n(first, kBuckets, kNone);
    scale = 1 / Crowding(old[top]);
    for (int key = std::exchange(top, 0); key >= 0; --key) {
      for (uint32_t place = old[key]; place != kNone;) Link(std::exchange(place, entries[place].next));
    }
  }

  const SplitOrder order;
  GrowingArray<Entry> entries;
  uint32_t first[kBuckets], firstFree = kNone;
  int top = -1;
  double scale = 1;
};

// ---- Where to split ----

using Facets = std::span<const uint32_t>;
constexpr size_t kBatch = 64;

// Until visit(batch) returns false. The host gets its turn on the way, since the first cells hold all facets
// of the scene.
template <class Visit>
void ForEachBatch(Facets facets, Visit visit) {
  for (size_t first = 0; first < facets.size(); first += kBatch) {
    CheckHostCallback();
    if (!visit(facets.subspan(first, std::min(kBatch, facets.size() - first)))) return;
  }
}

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

// Just beside what is used, where that leaves more than a quarter of the cell empty.
bool CutBeside(const SpaceBox& used, const SpaceBox& cell, Split& split) {
#pragma GCC unroll 3
  for (const auto axis : kCoordinates) {
    const double low = cell.minimum.*axis, high = cell.maximum.*axis;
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

bool CutEmptySpace(Facets facets, const SpaceBox* boxes, const SpaceBox& cell, Split& split) {
  SpaceBox used;
  bool isCut = false;
  ForEachBatch(facets, [&](Facets batch) {
    for (const uint32_t facet : batch) used.Include(boxes[facet]);
    return isCut = CutBeside(used, cell, split);
  });
  return isCut;
}

// The middle, but in long cells the median of the facets' upper ends, or the edge of a dense cluster.
double ChoosePosition(Facets facets, const SpaceBox* boxes, const SpaceBox& cell, double Point::*axis) {
  constexpr uint32_t kBins = 63;
  const Point size = cell.Size();
  const double low = cell.minimum.*axis, middle = (low + cell.maximum.*axis) / 2;
  if (2 * std::min({size.x, size.y, size.z}) > size.*axis) return middle;

  const double width = size.*axis / kBins;
  uint32_t bins[kBins + 1] = {};  // the last one for the facets that end elsewhere
  uint64_t filled = 0;            // a bit for each bin
  ForEachBatch(facets, [&](Facets batch) {
    for (const uint32_t facet : batch) {
      const double place = (boxes[facet].maximum.*axis - low) / width;
      const uint32_t bin = place > 0 ? uint32_t(std::min<double>(place, kBins)) : kBins;
      ++bins[bin];
      filled |= uint64_t{1} << bin;
    }
    return true;
  });
  const size_t counted = facets.size() - bins[kBins];
  if (2 * counted < facets.size()) return middle;

  for (uint32_t before = 0;; filled &= filled - 1) {
    const auto i = uint32_t(std::countr_zero(filled));
    if (i > kBins / 3 && bins[i] > before) return low + (i - 0.001) * width;
    before += bins[i];
    if (before > counted / 2) return low + (i + 0.5) * width;
  }
}

Split ChooseSplit(Facets facets, const SpaceBox* boxes, const SpaceBox& cell) {
  if (Split split; CutEmptySpace(facets, boxes, cell, split)) return split;
  const auto axis = LongestAxis(cell);
  return {axis, ChoosePosition(facets, boxes, cell, axis)};
}

// ---- Splitting ----

class Builder {
 public:
  explicit Builder(CellTree& tree) : tree(tree) {}
  void Build();

 private:
  Facets FacetsOf(const OpenLeaf& leaf) const { return {&lists[leaf.facets.first], leaf.facets.count}; }
  void DivideFacets(const OpenLeaf& leaf, const Split& split, FacetList (&halves)[2]);
  void CloseLeaf(const OpenLeaf& leaf);
  bool HasRoom(uint32_t added);
  bool SplitLeaf(const OpenLeaf& leaf, SplitQueue& queue);
  bool SplitAll(SplitOrder order);
  void CollectFacets();
  void ReserveUsualRoom();

  CellTree& tree;
  GrowingArray<SpaceBox> facetBoxes;  // in the order of the scene, like the shapes until they are laid out
  GrowingArray<uint32_t> lists;       // of the open leaves
  uint64_t listed = 0;                // facets in the lists of all leaves, open or closed
  SpaceBox parts[kBatch];             // of the facets of a batch
  ProgressMeter meter;
};

// Splits that divide nothing are given up after some levels.
bool ShouldSplit(const OpenLeaf& leaf) {
  if (leaf.facets.count <= kLeafLimit || leaf.depth >= kBspDepth) return false;
  return leaf.evenCounts.front() == 0 || leaf.evenCounts.front() != leaf.evenCounts.back();
}

// The half below the plane stays where the list was, the other one goes to the end of all lists. No branch
// depends on a facet, since none could be foreseen.
void Builder::DivideFacets(const OpenLeaf& leaf, const Split& split, FacetList (&halves)[2]) {
  enum Side : uint8_t { kLow = 1, kHigh = 2, kBoth = kLow | kHigh };
  const auto sidesOf = [axis = split.axis, position = split.position](const SpaceBox& box) {
    return Side((box.minimum.*axis <= position) * kLow | (box.maximum.*axis >= position) * kHigh);
  };
  const uint32_t start = leaf.facets.first, highStart = lists.Count();
  uint32_t low = start, high = highStart;
  ForEachBatch(FacetsOf(leaf), [&](Facets batch) {
    // Of those whose box lies on both sides, the part within the cell decides.
    Side sides[kBatch];
    uint32_t places[kBatch], crossing[kBatch], crossingCount = 0;
    for (uint32_t i = 0; i < batch.size(); ++i) {
      sides[i] = sidesOf(facetBoxes[batch[i]]);
      places[crossingCount] = i;
      crossing[crossingCount] = batch[i];
      crossingCount += sides[i] == kBoth;
    }
    PartsOfFacets({crossing, crossingCount}, bsp.shapes, &facetBoxes[0], leaf.box, parts);
    for (uint32_t i = 0; i < crossingCount; ++i)
      sides[places[i]] = parts[i].IsEmpty() ? kBoth : sidesOf(parts[i]);

    for (uint32_t i = 0; i < batch.size(); ++i) {
      lists[low] = lists[high] = batch[i];
      low += sides[i] & kLow;
      high += sides[i] != kLow;
    }
    return true;
  });
  halves[0] = {start, low - start};
  halves[1] = {highStart, high - highStart};
  lists.SetCount(high);
  listed += halves[0].count + halves[1].count - leaf.facets.count;
}

// Puts it into the tree, shrunk to what it holds, while its facets are still in the processor's cache.
void Builder::CloseLeaf(const OpenLeaf& leaf) {
  SpaceBox used;
  const FacetList list{tree.lists.Count(), leaf.facets.count};
  ForEachBatch(FacetsOf(leaf), [&](Facets batch) {
    PartsOfFacets(batch, bsp.shapes, &facetBoxes[0], leaf.box, parts);
    for (uint32_t i = 0; i < batch.size(); ++i) {
      // Rounding may have put a facet into the wrong cell.
      used.Include(parts[i].IsEmpty() ? facetBoxes[batch[i]] : parts[i]);
      tree.lists.Append(batch[i]);
    }
    return true;
  });
  tree.cells[leaf.cell] = {.box = used, .facets = list};
}

// For two children, for all leaves once they are closed, and for the finished tree after them.
bool Builder::HasRoom(uint32_t added) {
  const uint64_t leafCount = tree.cells.Count() / 2 + 1;
  return tree.cells.MakeRoom(2) && lists.MakeRoom(added) &&
         tree.lists.MakeRoom(listed + added - tree.lists.Count()) &&
         LayoutSize(leafCount + 1, listed + added) <= HeapFreeBudget();
}

// A leaf with facets on one side only becomes smaller and keeps its place in the tree.
bool Builder::SplitLeaf(const OpenLeaf& leaf, SplitQueue& queue) {
  if (!queue.MakeRoom(2) || !HasRoom(leaf.facets.count)) return false;
  const Split split = ChooseSplit(FacetsOf(leaf), &facetBoxes[0], leaf.box);
  FacetList halves[2];
  if (split.fullSide < 0)
    DivideFacets(leaf, split, halves);
  else
    halves[split.fullSide] = leaf.facets;

  const bool isParent = halves[0].count > 0 && halves[1].count > 0;
  if (isParent) tree.cells[leaf.cell].children = tree.cells.Count();
  for (int side = 0; side < 2; ++side) {
    if (halves[side].count == 0) continue;
    OpenLeaf child{leaf.box, halves[side], isParent ? tree.cells.Append({}) : leaf.cell, leaf.depth + 1};
    Point& border = side == 0 ? child.box.maximum : child.box.minimum;
    border.*split.axis = split.position;
    child.box.Grow({kMargin, kMargin, kMargin});
    child.evenCounts[0] = halves[0].count == halves[1].count ? halves[0].count : 0;
    std::copy(leaf.evenCounts.begin(), leaf.evenCounts.end() - 1, child.evenCounts.begin() + 1);
    if (child.facets.count > kLeafLimit && child.depth < kBspDepth)
      queue.Push(child);
    else
      CloseLeaf(child);
  }
  return true;
}

// False when references or memory run out before all is split. Only the most crowded first leave a tree then.
bool Builder::SplitAll(SplitOrder order) {
  tree.cells.Clear();
  tree.lists.Clear();
  lists.Clear();
  for (listed = 0; listed < tree.facetCount; ++listed) lists.Append(uint32_t(listed));

  SplitQueue queue(order);
  bool hasRunOut = false;
  for (OpenLeaf leaf{bsp.box, {0, tree.facetCount}, tree.cells.Append({})};; leaf = queue.Pop()) {
    // Depth first, the lists behind this one are those of closed leaves.
    if (order == SplitOrder::depthFirst) lists.SetCount(leaf.facets.first + leaf.facets.count);
    hasRunOut |= listed > kReferencesPerFacet * tree.facetCount;
    const bool isSplit = !hasRunOut && ShouldSplit(leaf);
    hasRunOut |= isSplit && !SplitLeaf(leaf, queue);
    if (hasRunOut && order == SplitOrder::depthFirst) return false;
    if (hasRunOut || !isSplit) CloseLeaf(leaf);
    meter.done = (listed - tree.facetCount) * 100 / tree.facetCount;
    if (!ProgressMeterAdd(meter, 0) || queue.IsEmpty()) return !hasRunOut;
  }
}

// ---- The whole tree ----

void Builder::CollectFacets() {
  const uint32_t step = std::max(tree.facetCount / 100, 1u);
  ForEachTraceableFacet([&](FacetRec& facet) {
    const FacetShape& shape = bsp.shapes[facetBoxes.Count()] = ShapeOf(facet);
    SpaceBox box;
    for (const Point& corner : shape.corners) box.Include(corner);
    facetBoxes.Append(box);
    bsp.hasQuadrangles |= shape.vertexCount > 3;
    return facetBoxes.Count() % step != 0 || ProgressMeterAdd(meter, 1);
  });
}

// To grow step by step takes longer than the splitting itself.
void Builder::ReserveUsualRoom() {
  const uint64_t count = tree.facetCount, open = count * 3, closed = count * 7, cells = count * 2;
  if ((open + closed) * sizeof(uint32_t) + cells * sizeof(BspCell) > HeapFreeBudget() / 2) return;
  lists.Reserve(open);
  tree.lists.Reserve(closed);
  tree.cells.Reserve(cells);
}

// The order of splitting shows only when not all can be split: then the crowded places come first. Until that
// happens the order is one that keeps the data of neighbours in the processor's cache.
void Builder::Build() {
  const uint32_t count = tree.facetCount;
  bsp.shapes = AllocAligned<FacetShape>(count);
  if (!bsp.shapes) return;
  if (facetBoxes.Reserve(count)) ReserveUsualRoom();
  if (!facetBoxes.Reserve(count) || !lists.Reserve(count) || !tree.lists.Reserve(count) ||
      !tree.cells.Reserve(1)) {
    return RaytReportNoMemory(count * (sizeof(SpaceBox) + 2 * sizeof(uint32_t)));
  }
  ProgressMeterBegin(meter, "Building BSP", "", 1000, 1000);
  CollectFacets();
  if (!errors.AbortFlag && !SplitAll(SplitOrder::depthFirst)) SplitAll(SplitOrder::crowdedFirst);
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

  CellTree tree;
  ForEachTraceableFacet([&](FacetRec&) {
    ++tree.facetCount;
    return CheckHostCallback();
  });
  if (tree.facetCount == 0 || errors.AbortFlag) return;
  const auto reserve = int64_t(MemoryOfBands());
  HeapReserve(reserve);
  Builder(tree).Build();
  if (!errors.AbortFlag) LayOutBsp(tree);
  HeapReserve(-reserve);
}

void ForgetBsp() { bsp = BspTree(); }

double MaximumRayLength() { return bsp.rayLength; }

}  // namespace engine
